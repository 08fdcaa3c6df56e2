import type { Socket } from 'node:net'
import type { ServerType } from '@hono/node-server'
import { callingNetwork, type TrustedProxies } from './client-address.ts'

/** A browser has six at most, and keeps one of them between its questions. */
const mostFromOne = 1000

/**
 * Closes what one network opens beyond its share. A connection costs its sender nothing, and a server that has no more
 * to give is closed to everybody.
 */
export function limitConnections(server: ServerType, trustedProxies: TrustedProxies, most = mostFromOne): void {
  const counts = new Map<string, number>()
  server.on('connection', (socket: Socket) => {
    const network = callingNetwork(socket, trustedProxies)
    if (network === undefined) return
    const count = (counts.get(network) ?? 0) + 1
    if (count > most) {
      socket.destroy()
      return
    }
    counts.set(network, count)
    socket.once('close', () => {
      const left = (counts.get(network) ?? 0) - 1
      if (left > 0) counts.set(network, left)
      else counts.delete(network)
    })
  })
}
