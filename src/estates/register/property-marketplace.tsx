/** Where the DM posts houses and land, and the party looks around and buys. */
export function PropertyMarketplace() {
  return <section id="property-listings" className="property-marketplace" aria-label="Property listings" />
}
