import { X509Certificate } from 'node:crypto'
import { createSocket } from 'node:dgram'
import { once } from 'node:events'
import type { AddressInfo } from 'node:net'
import { networkInterfaces } from 'node:os'
import type { Certificate, Settings } from './settings.ts'

/**
 * Where this machine opens the server, which listens at `address`. It stays the same when the server is opened to others:
 * browsers keep campaigns by the address that they were made at.
 */
export function addressToOpen({ publicUrl, tls, host }: Settings, address: AddressInfo): string {
  if (publicUrl) return publicUrl
  const name = listensEverywhere(address.address) ? '127.0.0.1' : certifiedName(tls, host)
  return `${tls && !isLoopback(name) ? 'https' : 'http'}://${name.includes(':') ? `[${name}]` : name}:${address.port}`
}

/**
 * Where others are led who ask for a page over plain http though there is a certificate. This machine stays where its
 * campaigns are.
 */
export function secureAddress({ tls, publicUrl }: Settings, asked: string): string | undefined {
  if (!tls || asked.startsWith('https:')) return undefined
  const url = new URL(asked)
  if (isLoopback(url.hostname)) return undefined
  url.hostname = certifiedName(tls, url.hostname)
  return `${publicUrl?.startsWith('https:') ? publicUrl : `https://${url.host}`}${url.pathname}${url.search}`
}

/**
 * Where others find a page that was opened by a name which only this machine knows: undefined where they use the same,
 * an empty text where the server lets nobody else in.
 */
export async function addressForOthers({ publicUrl, host, tls }: Settings, opened: URL): Promise<string | undefined> {
  if (!isLoopback(opened.hostname) && !listensEverywhere(opened.hostname)) return undefined
  if (publicUrl) return publicUrl
  if (!listensEverywhere(host)) return ''
  const url = new URL(opened)
  url.hostname = certifiedName(tls, await networkAddress())
  if (tls) url.protocol = 'https:'
  return url.origin
}

function isCertified({ cert }: Certificate, name: string): boolean {
  const certificate = new X509Certificate(cert)
  return (certificate.checkHost(name) ?? certificate.checkIP(name.replace(/^\[|\]$/g, ''))) !== undefined
}

/** Browsers let nobody in by a name that the certificate doesn't have: then the first one that it has. */
function certifiedName(tls: Settings['tls'], name: string): string {
  if (!tls || isLoopback(name) || isCertified(tls, name)) return name
  const names = new X509Certificate(tls.cert).subjectAltName?.matchAll(/DNS:([^*,\s]+)/g) ?? []
  return Array.from(names, ([, own = '']) => own).find((own) => !isLoopback(own)) ?? name
}

const day = 86_400_000

/** That the certificate has ended or will within days. A copy that nobody renews ends while the server runs. */
export function endWarning({ cert, files }: Certificate): string | undefined {
  const end = new X509Certificate(cert).validToDate
  if (end.getTime() > Date.now() + 7 * day) return undefined
  return `The certificate in ${files[0]} ${end.getTime() < Date.now() ? 'ended' : 'ends'} on ${end.toISOString().slice(0, 10)}, and browsers let nobody in after that. Renew it: the server takes over the new files by itself.`
}

/** What is wrong with the certificate for those who open this address. */
function certificateWarnings({ tls, publicUrl }: Settings, address: string): (string | undefined)[] {
  if (!tls) return []
  const { hostname } = new URL(address)
  const isOthers = !publicUrl && !isLoopback(hostname) && !isCertified(tls, hostname)
  return [
    endWarning(tls),
    isOthers ? `The certificate isn't for ${hostname}. Set PUBLIC_URL to the address that it is for.` : undefined,
  ]
}

function listensEverywhere(address: string): boolean {
  return ['0.0.0.0', '::', '[::]'].includes(address)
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
    // A network without a way out of it, such as this machine's own hotspot.
    const own = Object.values(networkInterfaces()).flatMap((addresses = []) => addresses)
    return own.find(({ internal, family }) => !internal && family === 'IPv4')?.address ?? 'localhost'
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
  return 'Over plain http, passwords cross the network readable and other devices can\'t work offline. To mend both, set TLS_CERT and TLS_KEY, or put an HTTPS proxy in front and name it in PUBLIC_URL. Campaigns that were never shared stay at the old address: first save them on each device, with "Device backups" in the settings.'
}

/** What whoever starts the server has to know to play with others. */
export async function toldToHost(settings: Settings, opened: string): Promise<string[]> {
  const others = await addressForOthers(settings, new URL(opened))
  const way =
    others === ''
      ? 'Only this machine can open it. To let in phones in your network, set HOST to 0.0.0.0: HOST=0.0.0.0 npm start'
      : others && `Phones and others in your network open ${others}`
  const warnings = [reachWarning(settings), ...certificateWarnings(settings, others || opened)]
  return [`Coinreckoner is open at ${opened}`, way, ...warnings].filter((line) => line !== undefined)
}
