/*
 * Decides which origin, if any, a framed page may talk to, by holding what the browser tells of
 * the framing page against the hosts allowed for this hostname.
 */
import { framingHosts, type HostingPlatform } from '#contract/framing-hosts.ts'
import { parseUrl } from '#contract/parse-url.ts'

interface Framing {
  isTop: boolean
  referrer: string
  ancestorOrigin?: string
  hostname: string
}

function readOrigin(candidate: string): URL | null {
  const url = parseUrl(candidate.includes('://') ? candidate : `https://${candidate}`)
  return url && /^https?:$/.test(url.protocol) ? url : null
}

/** The framing page that may steer this one, or undefined. */
export function pickBridgeParentOrigin(
  { isTop, referrer, ancestorOrigin, hostname }: Framing,
  platform: HostingPlatform,
): string | undefined {
  if (isTop) return undefined
  const hosts = framingHosts(hostname.toLowerCase(), platform)
  // A pattern such as `*.host.example` keeps its dot after `slice(1)`, so `evilhost.example`
  // doesn't match.
  const isAllowed = (url: URL) =>
    hosts.some((host) => (host.startsWith('*') ? url.hostname.endsWith(host.slice(1)) : url.hostname === host))
  // The referrer goes first; when it is missing or refused, the ancestor still gets its turn.
  return [referrer, ancestorOrigin]
    .filter((candidate) => !!candidate)
    .map((candidate) => readOrigin(candidate ?? ''))
    .find((url) => url && isAllowed(url))?.origin
}
