/*
 * Checks that a sender who reads nothing until its whole body is written still receives the
 * refusal. One server with connection limits is shared by all cases, which run at the same time.
 * Each case writes raw HTTP over a socket of its own and looks for the error sentence in whatever
 * came back.
 */
import { once } from 'node:events'
import { type AddressInfo, BlockList, connect } from 'node:net'
import { text } from 'node:stream/consumers'
import { setTimeout as pause } from 'node:timers/promises'
import { serve } from '@hono/node-server'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { limitConnections } from './limit-connections.ts'
import { signUp } from './testing/play.ts'
import { startTestServer, type TestServer } from './testing/test-server.ts'

let tested: TestServer
let server: ReturnType<typeof serve>
let token = ''
beforeAll(async () => {
  tested = await startTestServer()
  token = await signUp(tested)
  server = serve({ fetch: tested.app.fetch, port: 0, hostname: '127.0.0.1' })
  limitConnections(server, new BlockList())
  await once(server, 'listening')
})
afterAll(async () => {
  server.close()
  await tested.close()
})

/** Sends a body within a second and listens only then, as browsers do. */
async function post(path: string, body: string, headers = ''): Promise<string> {
  const { port } = server.address() as AddressInfo
  const line = connect(port, '127.0.0.1').pause()
  // Without a listener, a connection reset during the writes would be thrown as an uncaught error
  // and end the run.
  line.on('error', () => {})
  // The length counts characters, which equals bytes only while the bodies are plain ASCII.
  // Closing the connection is what lets the reading below come to an end.
  const length = `content-length: ${body.length}\r\nconnection: close`
  line.write(`POST /api/account/${path} HTTP/1.1\r\nhost: a\r\n${headers}${length}\r\n\r\n`)
  const pieces = 10
  for (let piece = 0; piece < pieces; piece += 1) {
    // The bounds may be fractions, which slice cuts down alike on both sides: 3,000,003 characters
    // split at 300,000 with nothing lost or doubled.
    line.write(body.slice((piece * body.length) / pieces, ((piece + 1) * body.length) / pieces))
    await pause(100)
  }
  return text(line).catch(() => 'The line broke.')
}

const tooLong = 'That is too much to send at once.'

test.concurrent.each([
  ['is too long', 'encounters/save', ' '.repeat(5_000_000), true, tooLong],
  ['has too many values', 'encounters/save', `[${'0,'.repeat(1_500_000)}0]`, true, 'That is too much to read at once.'],
  ['is long and a stranger’s', 'recover', ' '.repeat(900_000), false, tooLong],
  ['comes when the session is over', 'backup', ' '.repeat(3_000_000), false, 'Sign in to your account first.'],
])('a body that %s is refused with a sentence that its sender hears', async (_, path, body, isKnown, sentence) => {
  expect(await post(path, body, isKnown ? `authorization: Bearer ${token}\r\n` : '')).toContain(`{"error":"${sentence}`)
})
