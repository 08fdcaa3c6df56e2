import { type AddressInfo, connect, createServer, type Socket } from 'node:net'
import { onTestFinished } from 'vitest'

/** A way to the server that can be cut: not every browser can be told to be without a connection. */
export async function openLine(site: string) {
  let end: string | undefined = site
  const sockets = new Set<Socket>()
  const keep = (socket: Socket) => {
    sockets.add(socket)
    // Whoever hangs up in the middle is no fault.
    return socket.on('error', () => undefined).on('close', () => sockets.delete(socket))
  }
  const server = createServer((caller) => {
    if (end === undefined) return void keep(caller).resume()
    const callee = keep(connect(Number(new URL(end).port), '127.0.0.1'))
    keep(caller).pipe(callee).pipe(caller)
    // A connection that broke on one side alone would leave its request without an answer for good.
    callee.on('close', () => caller.destroySoon())
    caller.on('close', () => callee.destroySoon())
  })
  const listen = (port: number) => new Promise<void>((done) => server.listen(port, '127.0.0.1', done))
  await listen(0)
  const { port } = server.address() as AddressInfo
  const hangUp = () => {
    for (const socket of sockets) socket.destroy()
  }
  const cut = () => {
    server.close()
    hangUp()
  }
  onTestFinished(cut)
  /** To another server, or to nobody: then it takes every request, and never answers. */
  const leadTo = (other?: string) => {
    end = other
    hangUp()
  }
  return { site: `http://127.0.0.1:${port}`, cut, mend: () => listen(port), leadTo }
}
