import { homePath } from './app-paths.ts'

/** Where the maps lead back to: they have no frame with other ways out. */
let exitPath = homePath

export function recordExitPath(pathname: string, address: string): void {
  if (pathname !== '/maps' && address.startsWith('/')) exitPath = address
}

/** The last screen outside the maps, in this window. */
export function mapExitPath(): string {
  return exitPath
}
