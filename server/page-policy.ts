import { createHash } from 'node:crypto'
import { framingHosts, type HostingPlatform } from '#contract/framing-hosts.ts'
import { humanCheckOrigin } from './accounts/human-check.ts'

/**
 * What browsers let a page do, by the host it is served from. It runs the application's own scripts and no others, so
 * that a text which found its way into the page as code does nothing; and only those who may steer it show it in a
 * frame, so that nobody is led to press its buttons unseen.
 */
export function pagePolicy(shell: string, platform: HostingPlatform): (hostname: string) => string {
  const written = Array.from(shell.matchAll(/<script>(.*?)<\/script>/gs), ([, code = '']) => {
    return `'sha256-${createHash('sha256').update(code).digest('base64')}'`
  })
  const scripts = ["'self'", humanCheckOrigin, ...written]
  return (hostname) => {
    // A policy has no way to name an IPv6 address.
    const hosts = framingHosts(hostname, platform).filter((host) => !host.startsWith('['))
    return [
      // Text recognition and pictures in books are compiled code, in workers that may be made on the spot.
      `script-src ${scripts.join(' ')} 'wasm-unsafe-eval'`,
      "worker-src 'self' blob:",
      "object-src 'none'",
      "base-uri 'none'",
      `frame-ancestors 'self' ${hosts.map((host) => `http://${host}:*`).join(' ')}`,
    ].join('; ')
  }
}
