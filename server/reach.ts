import { createSocket } from 'node:dgram'
import { once } from 'node:events'
import type { AddressInfo } from 'node:net'
import type { Settings } from './settings.ts'

/** Where people open this server, which listens at `address`. */
export async function addressToOpen({ publicUrl, tls, host }: Settings, address: AddressInfo): Promise<string> {
  if (publicUrl) return publicUrl
  const name = listensEverywhere(address.address) ? await networkAddress() : host
  return `${tls ? 'https' : 'http'}://${name.includes(':') ? `[${name}]` : name}:${address.port}`
}

/** Where others find a page that was opened by a name which only this machine knows; undefined where they use the same. */
export async function addressForOthers({ publicUrl, host }: Settings, opened: URL): Promise<string | undefined> {
  if (!isLoopback(opened.hostname)) return undefined
  if (publicUrl) return publicUrl
  if (!listensEverywhere(host)) return undefined
  const url = new URL(opened)
  url.hostname = await networkAddress()
  return url.origin
}

function listensEverywhere(address: string): boolean {
  return address === '0.0.0.0' || address === '::'
}

function isLoopback(name: string): boolean {
  return ['localhost', '::1', '[::1]'].includes(name) || name.startsWith('127.')
}

/**
 * This machine's own address, as phones beside it can open it. A machine may have several; the one that it would reach
 * others from is the network's, not a virtual machine's. Connecting a datagram socket finds it and sends nothing.
 */
async function networkAddress(): Promise<string> {
  const socket = createSocket('udp4')
  try {
    socket.connect(9, '203.0.113.1')
    await once(socket, 'connect')
    return socket.address().address
  } catch {
    return 'localhost'
  } finally {
    socket.close()
  }
}

/** Whether browsers take the pages for secure: from this machine itself, or over https. */
export function isSecure({ publicUrl, tls, host }: Settings): boolean {
  return isLoopback(host) || tls !== undefined || publicUrl?.startsWith('https:') === true
}

/** What people on other devices miss without a secure address, and how they get it. */
export function reachWarning(settings: Settings): string | undefined {
  if (isSecure(settings)) return undefined
  return "Over plain http, passwords cross the network readable and other devices can't work offline. To mend both, set TLS_CERT and TLS_KEY, or put an HTTPS proxy in front and name it in PUBLIC_URL."
}
