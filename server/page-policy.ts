import { createHash } from 'node:crypto'
import { framingHosts, type HostingPlatform } from '#contract/framing-hosts.ts'
import { humanCheckOrigin } from './accounts/human-check.ts'

/**
 * What browsers let a page do, by the host it is served from. It runs the application's own scripts and no others, so
 * that a text which found its way into the page as code does nothing; and only those who may steer it show it in a
 * frame, so that nobody is led to press its buttons unseen. What it knows, it tells only the origins that it needs.
 */
export function pagePolicy(shell: string, platform: HostingPlatform): (hostname: string) => string {
  const written = Array.from(shell.matchAll(/<script>(.*?)<\/script>/gs), ([, code = '']) => {
    return `'sha256-${createHash('sha256').update(code).digest('base64')}'`
  })
  const scripts = ["'self'", humanCheckOrigin, ...written]
  // The build leaves this mark (`tools/site-settings.ts`).
  const [, connectsTo = ''] = /<meta name="connects-to" content="([^";,]*)">/.exec(shell) ?? []
  // Pictures, sounds and files that the user chose have addresses of their own.
  const sources = `'self' data: blob: ${connectsTo}`.trim()
  return (hostname) => {
    // A policy has no way to name an IPv6 address.
    const hosts = framingHosts(hostname, platform).filter((host) => !host.startsWith('['))
    return [
      // Text recognition and pictures in books are compiled code, in workers that may be made on the spot.
      `script-src ${scripts.join(' ')} 'wasm-unsafe-eval'`,
      "worker-src 'self' blob:",
      `default-src ${sources}`,
      `connect-src ${sources} ${humanCheckOrigin}`,
      `frame-src ${humanCheckOrigin}`,
      // Parts of the page are placed and coloured by what the user has in the campaign.
      "style-src 'self' 'unsafe-inline'",
      "object-src 'none'",
      "base-uri 'none'",
      "form-action 'self'",
      `frame-ancestors 'self' ${hosts.map((host) => `http://${host}:*`).join(' ')}`,
    ].join('; ')
  }
}
