import { must, refuse } from '#model/base/refusal.ts'

const localNames = ['localhost', '127.0.0.1', '[::1]']

/**
 * Gives back an origin that is written exactly as browsers write it. Anything else (a path, a name with a password, an
 * unprotected connection) would send requests, or the people who were invited, to a wrong place.
 */
export function assertExactOrigin(value: unknown, allowLocalHttp = false): string {
  if (typeof value !== 'string') refuse('An explicit origin is required.')
  const { origin, protocol, hostname, username, password } = new URL(value)
  const isLocal = localNames.includes(hostname)
  const isProtected = protocol === 'https:' || (allowLocalHttp && isLocal && protocol === 'http:')
  must(
    value === origin &&
      !username &&
      !password &&
      isProtected &&
      !hostname.includes('*') &&
      (!isLocal || allowLocalHttp),
    'Use an exact HTTPS origin without credentials, path, query or fragment.',
  )
  return origin
}

/** A build that names no origin is served, API and all, by the origin that its page comes from. */
function configured(origin: string | undefined, served = globalThis.location?.origin ?? ''): string {
  return origin ? assertExactOrigin(origin) : served
}

/**
 * On the machine that runs the server, a page may stand at an address which leads nobody else there. Then this is the one
 * for others, or empty where the server lets none in.
 */
const invitesTo = globalThis.document?.querySelector<HTMLMetaElement>('meta[name="invites-to"]')?.content

const { VITE_WEBSITE_ORIGIN, VITE_API_ORIGIN, VITE_LEGACY_ORIGINS = '' } = import.meta.env

export const appOrigins = Object.freeze({
  /** Where links lead that people send each other. */
  website: configured(VITE_WEBSITE_ORIGIN, invitesTo || undefined),
  /** Accounts, server functions and shared pictures. */
  nativeApi: configured(VITE_API_ORIGIN),
  /** Older addresses that still serve the application. */
  legacy: Object.freeze(
    String(VITE_LEGACY_ORIGINS)
      .split(/[\s,]+/)
      .filter(Boolean)
      .map((origin) => assertExactOrigin(origin)),
  ),
})

/** A link to this site leads there from no other machine. A server behind a proxy can't tell: the page's address does. */
export const isForThisMachineOnly =
  invitesTo === '' && !VITE_WEBSITE_ORIGIN && localNames.includes(globalThis.location.hostname)

export const nativeApiOrigin = appOrigins.nativeApi
