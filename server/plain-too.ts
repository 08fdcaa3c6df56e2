import type { Socket } from 'node:net'
import type { ServerType } from '@hono/node-server'
import { quietTime } from './limit-connections.ts'

/** What every connection for https begins with. */
const handshake = 22

/** Has a server for https answer plain http at the same port: browsers keep campaigns by address, and some are there. */
export function answerPlainToo(server: ServerType): void {
  const [secure] = server.listeners('connection')
  server.removeAllListeners('connection')
  server.on('connection', (socket: Socket) => {
    const giveUp = () => socket.destroy()
    socket.once('error', giveUp).setTimeout(quietTime, giveUp)
    socket.once('readable', () => {
      const begin = socket.read() as Buffer | null
      socket.off('error', giveUp).off('timeout', giveUp).setTimeout(0)
      if (!begin) return giveUp()
      socket.unshift(begin)
      if (begin[0] === handshake) secure?.call(server, socket)
      // As if it were deciphered already.
      else server.emit('secureConnection', socket)
    })
  })
}
