/*
 * Checks over real connections that one listening port tells https from plain http. The handler
 * answers with the protocol it sees on its socket, and three requests sent together compare that
 * with how each was made.
 */
import { once } from 'node:events'
import { get as getPlain, type IncomingMessage } from 'node:http'
import { createServer, get as getSecure, type RequestOptions } from 'node:https'
import type { AddressInfo } from 'node:net'
import { text } from 'node:stream/consumers'
import type { ConnectionOptions, TLSSocket } from 'node:tls'
import { expect, onTestFinished, test } from 'vitest'
import { answerPlainToo } from './plain-too.ts'

test('one port answers https and plain http', async () => {
  // A common key needs no certificate.
  const psk = Buffer.alloc(16)
  // A plain socket has no encrypted property, so it falls to http.
  const server = createServer({ ciphers: 'PSK', pskCallback: () => psk }, ({ socket }, response) =>
    response.end((socket as TLSSocket).encrypted ? 'https' : 'http'),
  )
  answerPlainToo(server)
  server.listen(0, '127.0.0.1')
  await once(server, 'listening')
  onTestFinished(() => void server.close())
  const { port } = server.address() as AddressInfo
  const where: RequestOptions & ConnectionOptions = {
    port,
    host: '127.0.0.1',
    agent: false,
    ciphers: 'PSK',
    pskCallback: () => ({ psk, identity: 'test' }),
    // With a shared key the server shows no certificate, and the usual check of its host name
    // would fail.
    checkServerIdentity: () => undefined,
  }
  // Promise.all keeps the order of the requests, whichever answer comes first.
  const answers = [getSecure, getPlain, getSecure].map(async (get) => {
    const [answer] = (await once(get(where), 'response')) as [IncomingMessage]
    return text(answer)
  })
  expect(await Promise.all(answers)).toEqual(['https', 'http', 'https'])
})
