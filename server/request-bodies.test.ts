/*
 * Checks how uploads are received when they break off, when memory for them runs out, and when
 * their JSON is counted. The first two use a real server whose middleware holds request bytes and
 * notes the status of each answer. The last feeds the counter directly.
 */
import { once } from 'node:events'
import { type IncomingMessage, request } from 'node:http'
import { BlockList, type Socket } from 'node:net'
import { serve } from '@hono/node-server'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { serverFunctionPath } from '#contract/call-server.ts'
import { takes } from '#contract/operation.ts'
import { z } from '#model/base/schema.ts'
import { HeldBytes, holdRequests } from './held-bytes.ts'
import type { RoomService } from './rooms/room-service.ts'
import { answerServerFunctions } from './server-functions.ts'
import { ValueCount } from './value-count.ts'

const heard = vi.fn<(status: number) => void>()
const operations = { save: takes(z.object({ text: z.string() }), 2_000_000).answers<number>() }
const holding = holdRequests(new HeldBytes(1_000_000, 0), new BlockList())
const app = answerServerFunctions(
  operations,
  { save: async ({ text }) => text.length },
  {
    rooms: {} as RoomService,
    async before(context, next) {
      await holding(context, next)
      // A client that has hung up can't see its answer, so the status is noted here on the
      // server's side.
      heard(context.res.status)
    },
  },
)
let server: ReturnType<typeof serve>
let port = 0
beforeAll(
  () =>
    new Promise<void>((ready) => {
      server = serve({ fetch: app.fetch, port: 0, hostname: '127.0.0.1' }, (address) => {
        ;({ port } = address)
        ready()
      })
    }),
)
afterAll(() => void server.close())

function begin(headers = {}) {
  const sent = request({ port, method: 'POST', path: serverFunctionPath('save'), headers })
  sent.on('error', () => {})
  // The JSON stays open after 5,017 bytes, short of every length announced below. A test completes
  // it by sending the closing quote and braces.
  sent.write(`{"data":{"text":"${'x'.repeat(5000)}`)
  return sent
}

test.each([
  ['a short one', { 'content-length': 9000 }],
  ['a long one', { 'content-length': 1_900_000 }],
  ['one of unknown length', {}],
])('an upload that breaks off is no fault of the server: %s', async (_, headers) => {
  heard.mockClear()
  const log = vi.spyOn(console, 'error').mockReturnValue()
  const arrived = once(server, 'request')
  const sent = begin(headers)
  // Breaking off sooner could mean that the server never saw a request at all.
  await arrived
  sent.destroy()
  await expect.poll(() => heard.mock.calls).toContainEqual([400])
  expect(log).not.toHaveBeenCalled()
  log.mockRestore()
})

test('where there is no more room, what lay there for longest goes, and the rest arrives', async () => {
  const connected = once(server, 'connection') as Promise<[Socket]>
  const still = begin({ 'content-length': 1_500_000 })
  const closed = new Promise((close) => still.once('close', close))
  still.write('x'.repeat(600_000))
  const [socket] = await connected
  // The first upload must have arrived before the second begins. Its roughly 605,000 bytes and the
  // other's 505,000 then exceed the 1,000,000 that may be held, though either would fit alone.
  await expect.poll(() => socket.bytesRead).toBeGreaterThan(600_000)
  const alive = begin()
  alive.end(`${'x'.repeat(500_000)}"}}`)
  const [{ statusCode }] = (await once(alive, 'response')) as [IncomingMessage]
  expect(statusCode).toBe(200)
  await closed
})

test('values are counted as they arrive, but not what texts say', () => {
  const text = Buffer.from(JSON.stringify({ name: 'a,[{"b\\', lines: [[1, 2], [], {}], end: '\\",,' }))
  const isWithin = (most: number, cut: number) => {
    const values = new ValueCount(most)
    values.add(text.subarray(0, cut))
    values.add(text.subarray(cut))
  }
  // Each cut splits the text at another byte, even inside an escape such as \\", so the counter
  // has to remember its state between pieces. Outside its strings the text has five opening
  // brackets and five commas, ten together.
  for (let cut = 0; cut <= text.length; cut += 1) {
    expect(() => isWithin(10, cut)).not.toThrow()
    expect(() => isWithin(9, cut)).toThrow('That is too much to read at once.')
  }
})
