import { request } from 'node:http'
import { serve } from '@hono/node-server'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { serverFunctionPath } from '#contract/call-server.ts'
import { takes } from '#contract/operation.ts'
import { z } from '#model/base/schema.ts'
import { RequestBodies } from './request-bodies.ts'
import type { RoomService } from './rooms/room-service.ts'
import { answerServerFunctions } from './server-functions.ts'
import { ValueCount } from './value-count.ts'

const heard = vi.fn<(status: number) => void>()
const operations = { save: takes(z.object({ text: z.string() }), 2_000_000).answers<number>() }
const app = answerServerFunctions(
  operations,
  { save: async ({ text }) => text.length },
  {
    rooms: {} as RoomService,
    bodies: new RequestBodies(undefined, undefined, 200),
    async before(context, next) {
      await next()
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
  const sent = begin(headers)
  setTimeout(() => sent.destroy(), 50)
  await expect.poll(() => heard.mock.calls).toContainEqual([400])
  expect(log).not.toHaveBeenCalled()
  log.mockRestore()
})

test('an upload that goes on arrives, and one that dawdles ends', async () => {
  const answerTo = (sent: ReturnType<typeof begin>) =>
    new Promise<number | undefined>((done) => void sent.once('response', ({ statusCode }) => done(statusCode)))
  const [slow, drip] = [begin(), begin()]
  const pieces = setInterval(() => {
    slow.write('more'.repeat(100))
    drip.write('m')
  }, 50)
  setTimeout(() => slow.end('"}}'), 500)
  const shortOne = begin({ 'content-length': 6000 })
  expect(await Promise.all([slow, drip, begin(), shortOne].map(answerTo))).toEqual([200, 400, 400, 400])
  clearInterval(pieces)
})

test('values are counted as they arrive, but not what texts say', () => {
  const text = Buffer.from(JSON.stringify({ name: 'a,[{"b\\', lines: [[1, 2], [], {}], end: '\\",,' }))
  const isWithin = (most: number, cut: number) => {
    const values = new ValueCount(most)
    values.add(text.subarray(0, cut))
    values.add(text.subarray(cut))
  }
  for (let cut = 0; cut <= text.length; cut += 1) {
    expect(() => isWithin(10, cut)).not.toThrow()
    expect(() => isWithin(9, cut)).toThrow('That is too much to read at once.')
  }
})
