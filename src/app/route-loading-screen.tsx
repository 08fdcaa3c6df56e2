export function RouteLoadingScreen() {
  return (
    // Marked, since the page's own title says enough to whoever can't see it: `sayNewStatus` leaves it out.
    <div className="opening" role="status" aria-live="polite" aria-label="Loading Coinreckoner">
      Coinreckoner
    </div>
  )
}
