import { homePath, readAppUrl } from './app-paths.ts'

/** Where the maps lead back to: they have no frame with other ways out. */
let exitPath = homePath

export function recordExitPath(pathname: string, address: string): void {
  if (pathname === '/maps' || !address.startsWith('/')) return
  const url = readAppUrl(address)
  // What stands beside the maps by then stays as it is.
  url.searchParams.delete('beside')
  exitPath = url.pathname + url.search + url.hash
}

/** The last screen outside the maps, in this window. */
export function mapExitPath(): string {
  return exitPath
}
