/** The hosting platform whose editor may frame a preview of this application. */
export interface HostingPlatform {
  /** Its own domain. */
  domain: string
  /** Where it serves applications while they are being made. */
  sandboxDomain: string
  /** What stands in front of a site's domain where its editor lives. */
  hostLabel: string
}

function belongsTo(hostname: string, domain: string): boolean {
  return domain !== '' && (hostname === domain || hostname.endsWith(`.${domain}`))
}

/** The hosts whose pages may frame the page of a host and steer it; an asterisk stands for any name. */
export function framingHosts(hostname: string, { domain, sandboxDomain, hostLabel }: HostingPlatform): string[] {
  if (belongsTo(hostname, sandboxDomain)) return ['*']
  const [, site] = /^[^.]+?\.preview\.([\w-]+(?:\.[\w-]+)+)$/.exec(hostname) ?? []
  return [
    'localhost',
    '127.0.0.1',
    '[::1]',
    ...(domain ? [domain, `*.${domain}`] : []),
    ...(site === undefined ? [] : [site, `${hostLabel}.${site}`]),
  ]
}
