/*
 * Opens real connections to a server on the local address and looks at which of them survive.
 * `start` sets a limit of two for each network and gives a function that opens one more line, and
 * `isOpen` asks on a line to learn whether it is answered or closed. The last two tests hold
 * answers back by hand, to see what happens to a line with open questions, and to a server that
 * ends while one is open.
 */
import { once } from 'node:events'
import { type AddressInfo, BlockList, connect } from 'node:net'
import { createAdaptorServer, serve } from '@hono/node-server'
import { afterEach, expect, test } from 'vitest'
import { readTrustedProxies, type TrustedProxies } from './client-address.ts'
import { limitConnections, listen } from './limit-connections.ts'

let server: ReturnType<typeof serve>
afterEach(() => void server.close())

async function start(trusted: TrustedProxies): Promise<() => Promise<ReturnType<typeof connect>>> {
  server = serve({ fetch: () => new Response('here'), port: 0, hostname: '127.0.0.1' })
  // This has to come before anybody connects: a connection made earlier would not be counted.
  limitConnections(server, trusted, 2)
  await once(server, 'listening')
  const { port } = server.address() as AddressInfo
  return async () => {
    const line = connect(port, '127.0.0.1').resume()
    await once(line, 'connect')
    return line
  }
}

/** Whether the server answers on it. */
async function isOpen(line: ReturnType<typeof connect>): Promise<boolean> {
  line.on('error', () => {})
  line.write('GET / HTTP/1.1\r\nhost: a\r\n\r\n')
  return Promise.race([once(line, 'data').then(() => true), once(line, 'close').then(() => false)])
}

test('one network has a share of the connections, and loses the oldest for what it opens beyond that', async () => {
  const open = await start(new BlockList())
  const [first, second, third] = [await open(), await open(), await open()]
  expect(await Promise.all([first, second, third].map(isOpen))).toEqual([false, true, true])
  // Whether the server notices this end before or after the fourth line opens, the third one
  // stays: the second is older, and would be the one to go.
  second.destroy()
  const fourth = await open()
  expect(await Promise.all([third, fourth].map(isOpen))).toEqual([true, true])
  third.destroy()
  fourth.destroy()
})

test('a trusted proxy opens as many as it needs', async () => {
  const open = await start(readTrustedProxies('127.0.0.1') ?? new BlockList())
  const lines = [await open(), await open(), await open()]
  expect(await Promise.all(lines.map(isOpen))).toEqual([true, true, true])
  for (const line of lines) line.destroy()
})

test('a line that asks many questions without waiting for an answer is closed', async () => {
  let answerAll = () => {}
  const answered = new Promise<Response>((answer) => (answerAll = () => answer(new Response('here'))))
  // The body of a response can be read once, so each question gets a copy.
  server = serve({ fetch: async () => (await answered).clone(), port: 0, hostname: '127.0.0.1' })
  limitConnections(server, new BlockList())
  await once(server, 'listening')
  const line = connect((server.address() as AddressInfo).port, '127.0.0.1').resume()
  line.on('error', () => {})
  // None of the twenty is answered yet, so the eleventh goes beyond the ten allowed and the line
  // is closed.
  line.write('GET / HTTP/1.1\r\nhost: a\r\n\r\n'.repeat(20))
  await once(line, 'close')
  answerAll()
})

test('a server that ends answers what was asked, and waits for no line that a browser opened ahead', async () => {
  let answer = (_: Response) => {}
  const answering = new Promise<Response>((resolve) => (answer = resolve))
  const asked = Promise.withResolvers<void>()
  server = createAdaptorServer({ fetch: () => (asked.resolve(), answering) })
  const started = Promise.withResolvers<AddressInfo>()
  const stopListening = listen(server, { host: '127.0.0.1', port: 0, trustedProxies: new BlockList() }, started.resolve)
  const { port } = await started.promise
  const ahead = connect(port, '127.0.0.1').resume()
  await once(ahead, 'connect')
  const page = fetch(`http://127.0.0.1:${port}/`)
  // Ending begins only when the question has reached the server. Otherwise nothing would be
  // unanswered, and all lines would be closed at once, that of the page included.
  await asked.promise
  const ended = stopListening()
  answer(new Response('here'))
  expect(await (await page).text()).toBe('here')
  // This settles when no connection is left. The line opened ahead never asks anything, so it has
  // to be closed from the server's side once the page is answered.
  await ended
})
