/** What a text means as an address. The oldest browsers that we serve lack `URL.parse`. */
export function parseUrl(address: string, base?: string): URL | undefined {
  return URL.canParse(address, base) ? new URL(address, base) : undefined
}
