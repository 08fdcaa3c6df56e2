/** The hosting platform whose editor may frame a preview of this application: settings of the build. */
export interface HostingPlatform {
  /** Its own domain. */
  domain: string
  /** Where it serves applications while they are being made. */
  sandboxDomain: string
  /** What stands in front of a site's domain where its editor lives. */
  hostLabel: string
}

interface Framing {
  isTop: boolean
  referrer: string
  ancestorOrigin?: string
  hostname: string
}

function belongsTo(hostname: string, domain: string): boolean {
  return domain !== '' && (hostname === domain || hostname.endsWith(`.${domain}`))
}

function readOrigin(candidate: string): URL | null {
  const url = URL.parse(candidate.includes('://') ? candidate : `https://${candidate}`)
  return url && /^https?:$/.test(url.protocol) ? url : null
}

/** The framing page that may steer this one, or undefined. */
export function pickBridgeParentOrigin(
  { isTop, referrer, ancestorOrigin, hostname }: Framing,
  { domain, sandboxDomain, hostLabel }: HostingPlatform,
): string | undefined {
  if (isTop) return undefined
  const page = hostname.toLowerCase()
  const [, site] = /^[^.]+?\.preview\.(.+\..+)$/.exec(page) ?? []
  const isAllowed = ({ hostname: host }: URL) =>
    belongsTo(host, domain) ||
    ['localhost', '127.0.0.1', '[::1]'].includes(host) ||
    belongsTo(page, sandboxDomain) ||
    (site !== undefined && (host === site || host === `${hostLabel}.${site}`))
  return [referrer, ancestorOrigin]
    .filter((candidate) => !!candidate)
    .map((candidate) => readOrigin(candidate ?? ''))
    .find((url) => url && isAllowed(url))?.origin
}
