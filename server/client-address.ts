import { BlockList, isIP, isIPv6, type Socket } from 'node:net'
import type { HttpBindings } from '@hono/node-server'
import type { Context } from 'hono'
import { expandIPv6 } from 'hono/utils/ipaddr'

/** The proxies whose word about a caller's address counts. */
export type TrustedProxies = BlockList

/** Reads addresses and networks such as `10.0.0.0/8`; undefined when one of them can't be read. */
export function readTrustedProxies(list = ''): TrustedProxies | undefined {
  const proxies = new BlockList()
  if (!list) return proxies
  for (const entry of list.split(',').map((text) => text.trim())) {
    const [address = '', length] = entry.split('/')
    const family = isIPv6(address) ? 'ipv6' : 'ipv4'
    const longest = family === 'ipv6' ? 128 : 32
    const bits = length === undefined ? longest : Number(length || NaN)
    if (!isIP(address) || !Number.isInteger(bits) || bits < 0 || bits > longest) return undefined
    proxies.addSubnet(address, bits, family)
  }
  return proxies
}

/**
 * The address that a request comes from. What a caller says of itself counts for nothing: a forwarded address is
 * believed only from a trusted proxy, and only the last one that no trusted proxy added.
 */
export function clientAddress(context: Context, trusted: TrustedProxies): string {
  const { incoming } = (context.env ?? {}) as Partial<HttpBindings>
  const direct = plainAddress(incoming?.socket.remoteAddress ?? '')
  const forwarded = (context.req.header('x-forwarded-for') ?? '').split(',').map((text) => plainAddress(text.trim()))
  let address = direct
  while (isTrusted(address, trusted)) {
    const before = forwarded.pop()
    if (!before || !isIP(before)) break
    address = before
  }
  return address
}

/** The network that a request comes from: whoever has proven nothing counts with all others there. */
export function networkAt(context: Context, trusted: TrustedProxies): string {
  return networkOf(clientAddress(context, trusted))
}

/** Whose connection it is, or nothing when it is a trusted proxy's: that one speaks for many. */
export function callingNetwork(socket: Pick<Socket, 'remoteAddress'>, trusted: TrustedProxies): string | undefined {
  const address = plainAddress(socket.remoteAddress ?? '')
  return isTrusted(address, trusted) ? undefined : networkOf(address)
}

function isTrusted(address: string, trusted: TrustedProxies): boolean {
  return isIP(address) > 0 && trusted.check(address, isIPv6(address) ? 'ipv6' : 'ipv4')
}

/** An IPv4 address arrives in IPv6 clothes when the server listens on both. */
function plainAddress(address: string): string {
  return address.replace(/^::ffff:(?=\d+\.)/i, '')
}

/** Whoever has one IPv6 address usually has the 2⁷² beside it, too: a line at home gets 56 bits. So these count as one. */
export function networkOf(address: string): string {
  if (!isIPv6(address)) return address
  return expandIPv6(address).slice(0, 17)
}
