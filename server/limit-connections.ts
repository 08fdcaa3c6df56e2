import type { IncomingMessage, ServerResponse } from 'node:http'
import { type AddressInfo, createServer, type Socket } from 'node:net'
import type { ServerType } from '@hono/node-server'
import { callingNetwork, type TrustedProxies } from './client-address.ts'
import type { Settings } from './settings.ts'

/** A browser has six at most, and keeps one of them between its questions. */
const mostFromOne = 1000

/**
 * So long may a connection be quiet: a quiet table asks every half a minute. For a new connection a phone sends twice
 * before it asks anything, and waits behind all others that are opened at that moment.
 */
export const quietTime = 65_000

/** Whoever neither sends nor takes anything for so long is gone. No answer takes longer. */
const longestSilence = 10 * 60_000

/** Browsers and proxies send thirty. Of more than these, each that is as short as can be takes ten times its text. */
const mostHeaders = 100

/** Browsers and proxies ask the next question when the last one is answered. */
const mostUnanswered = 10

/**
 * So many may open a connection while the server does something else. Whoever finds this queue full hears nothing, and
 * tries again only after a second, then three: Node's own length is half of what one network may have.
 */
const mostOpening = 4096

/**
 * Node takes one new connection from each queue between two of its tasks, so with one queue a flood of them leaves a table
 * waiting for seconds. Linux spreads whoever comes over all queues of a port.
 */
const queues = process.platform === 'linux' ? 16 : 1

/** Listens where the settings say, and tells at which address that is. Gives what ends it once all is answered. */
export function listen(
  server: ServerType,
  { host, port, trustedProxies }: Pick<Settings, 'host' | 'port' | 'trustedProxies'>,
  tell: (address: AddressInfo) => void,
): () => Promise<unknown> {
  limitConnections(server, trustedProxies)
  const shared = { host, backlog: mostOpening, reusePort: queues > 1 }
  const others = Array.from({ length: queues - 1 }, () =>
    createServer({ allowHalfOpen: true, noDelay: true }, (socket) => server.emit('connection', socket)),
  )
  for (const other of others) other.on('error', (error) => server.emit('error', error))
  server.listen({ ...shared, port }, () => {
    const address = server.address() as AddressInfo
    for (const other of others) other.listen({ ...shared, port: address.port })
    tell(address)
  })
  let unanswered = 0
  let isEnding = false
  // Browsers open connections ahead of their questions. The server would wait for these.
  const endOthers = () => {
    if (isEnding && unanswered === 0 && 'closeAllConnections' in server) server.closeAllConnections()
  }
  server.on('request', (_: IncomingMessage, response: ServerResponse) => {
    unanswered += 1
    response.once('close', () => {
      unanswered -= 1
      endOthers()
    })
  })
  return () => {
    isEnding = true
    const ended = [server, ...others].map((each) => new Promise((end) => each.close(end)))
    endOthers()
    return Promise.all(ended)
  }
}

/**
 * A connection costs its sender nothing, and a server that has no more to give is closed to everybody. So each network has
 * its share. For what it opens beyond that it loses the oldest: others behind the same address still get in.
 */
export function limitConnections(server: ServerType, trustedProxies: TrustedProxies, most = mostFromOne): void {
  // A slow phone may need an hour for a campaign of many evenings.
  Object.assign(server, {
    requestTimeout: 0,
    keepAliveTimeout: quietTime,
    timeout: longestSilence,
    maxHeadersCount: mostHeaders,
  })
  const connections = new Map<string, Set<Socket>>()
  server.on('connection', (socket: Socket) => {
    const network = callingNetwork(socket, trustedProxies)
    if (network === undefined) return
    const own = connections.get(network) ?? new Set()
    connections.set(network, own.add(socket))
    socket.once('close', () => {
      if (own.delete(socket) && own.size === 0) connections.delete(network)
    })
    const [oldest] = own
    if (!oldest || own.size <= most) return
    own.delete(oldest)
    oldest.destroy()
  })
  const unanswered = new WeakMap<Socket, number>()
  server.on('request', ({ socket }: IncomingMessage, response: ServerResponse) => {
    const count = (unanswered.get(socket) ?? 0) + 1
    unanswered.set(socket, count)
    if (count > mostUnanswered) socket.destroy()
    response.once('close', () => unanswered.set(socket, (unanswered.get(socket) ?? 0) - 1))
  })
}
