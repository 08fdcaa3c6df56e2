/*
 * Checks how a seat's signed token decides whose allowance a request uses and how its refusal
 * reads. Some tests call a running server and play through hosted rooms; others put `provenSeat`
 * or `admitRequests` into a bare Hono app with a keyed hash of their own, so no database takes
 * part. In both, the seat travels as code and token, in the seat header or in the body. Tokens
 * made with `seatToken` stand for seats no room has given out, which lets a test pick any code, id
 * and version.
 */
import { randomUUID } from 'node:crypto'
import { Hono } from 'hono'
import { expect, test, vi } from 'vitest'
import { seatHeader, serverFunctionPath } from '#contract/call-server.ts'
import { campaign } from '#model/testing/campaign.ts'
import { type KeyedHash, keyedHash } from '../keyed-hash.ts'
import { readServerSecret } from '../secret.ts'
import { readSettings } from '../settings.ts'
import { host, join, read, send } from '../testing/play.ts'
import { runTestServer } from '../testing/run-test-server.ts'
import { admitRequests } from './admit-request.ts'
import { seatToken } from './credentials.ts'
import { provenSeat } from './proven-seats.ts'

const running = runTestServer()

test('whoever knows a seat’s id, but not its secret, uses up nothing of what it may ask', async () => {
  const { server } = running
  const dm = await host(server, campaign())
  // The seat's id stands where its token belongs, so the guess names a real seat without any
  // signature.
  const guess = { ...dm, token: dm.seatId, knownRevision: 0, knownSeatId: dm.seatId }
  const asked = Array.from({ length: 400 }, () => server.call('pollCloudRoom', guess, { from: '203.0.113.1' }))
  // Every guess has to fail, and `allSettled` waits for all 400, where `Promise.all` would throw
  // at the first. Only then does the DM's own read show that nothing was used up.
  for (const { status } of await Promise.allSettled(asked)) expect(status).toBe('rejected')
  expect((await read(server, dm)).seatId).toBe(dm.seatId)
})

test('a page from before an update may name its seat after much else', async () => {
  const { server } = running
  const { code, token, tabletopProtocol } = await host(server, campaign())
  const note = { id: randomUUID(), kind: 'message', to: 'party', purseId: 'ana', text: 'Here we are.' }
  // `JSON.stringify` keeps this order, so token and code come after 70,000 characters of padding.
  // No seat header is sent either: the seat can only be found by reading that far into the body.
  const data = { commands: [{ ...note, more: 'x'.repeat(70_000) }], batchId: 'a', tabletopProtocol, token, code }
  const body = JSON.stringify({ data })
  const answer = await server.app.request(serverFunctionPath('submitCloudBatch'), { method: 'POST', body })
  expect(await answer.json()).toMatchObject({ code, acknowledged: [note.id] })
})

test('what counts for one room is asked of that room, whatever else the request names', async () => {
  const { server } = running
  const [own, other] = [await host(server, campaign()), await host(server, campaign())]
  const headers = { [seatHeader]: `${own.code} ${own.token}` }
  // The body names the other room twice, at its top level and nested in `campaign`, while the
  // header names the first. Answering with the other code would let one room's requests count for
  // another.
  const body = JSON.stringify({ data: { ...other, unsectioned: true, campaign: other } })
  const answer = await server.app.request(serverFunctionPath('readCloudRoom'), { method: 'POST', headers, body })
  expect(await answer.json()).toMatchObject({ code: own.code })
})

test('whoever acts out of turn, or after the session, doesn’t hear what those hear who have lost their seat', async () => {
  const { server } = running
  const dm = await host(server, campaign(), { turns: true })
  const ana = await join(server, dm, 'ana')
  const pay = () => send(server, ana, [{ kind: 'buy', stockId: 'lantern', purseId: 'ana', quantity: 1 }])
  await expect(pay()).rejects.toMatchObject({ status: 400, message: "It is the DM's turn." })
  await server.call('closeCloudRoom', { ...dm, keepOnline: true })
  await expect(pay()).rejects.toMatchObject({ status: 400, message: expect.stringContaining('view-only') })
  await server.call('actOnCloudSeat', { ...dm, action: 'kick', seatId: ana.seatId })
  await expect(pay()).rejects.toMatchObject({ status: 403 })
})

test('a request counts for the room whose seat it proves', async () => {
  const hash = keyedHash('secret')
  const app = new Hono().get('/', (context) => context.text(provenSeat(hash, context)?.code ?? ''))
  const ask = async (token: string, code = 'TABLE') =>
    (await app.request('/', { headers: { [seatHeader]: `${code} ${token}` } })).text()
  // Versions 1 and 4 of one seat are both proven: the signature alone can't tell which of them the
  // room still accepts.
  const [first = '', later = ''] = [1, 4].map((version) => seatToken(hash, { code: 'TABLE', id: 'dm', version }))
  expect([await ask(first), await ask(later)]).toEqual(['TABLE', 'TABLE'])
  // A token signed for TABLE proves nothing under OTHER, nor does an id without a signature or
  // with a made-up one.
  expect([await ask(first, 'OTHER'), await ask('dm'), await ask('dm.guess')]).toEqual(['', '', ''])
})

test('neither strangers, a banned player nor other tables keep one from playing that is behind the same address', async () => {
  const hash = keyedHash('secret')
  const admit = admitRequests(readSettings({}), hash)
  const app = new Hono().get('/', admit, (context) => context.text('in'))
  app.onError((error, context) => context.text(error.message, 429))
  const ask = async (token: string, from = '192.0.2.1', code = 'TABLE') => {
    // Passed as Hono's environment, this stands in for the Node request, whose socket tells the
    // address.
    const incoming = { socket: { remoteAddress: from } }
    return (await app.request('/', { headers: { [seatHeader]: `${code} ${token}` } }, { incoming })).ok
  }
  const seatAt = (code: string, id: string) => seatToken(hash, { code, id, version: 1 })
  // No ban is set up here: `banned` is just another id whose token carries a good signature.
  const [ana, banned] = [seatAt('TABLE', 'ana'), seatAt('TABLE', 'banned')]
  const others = ['eve', 'mallory', 'oscar'].map((id) => seatAt('OTHER', id))
  // Each round sends five requests from one address, 7,500 in all: 1,500 for the guess and for
  // each of the four signed seats.
  for (let asked = 0; asked < 1500; asked += 1)
    await Promise.all([ask('ana.guess'), ask(banned), ...others.map((each) => ask(each, undefined, 'OTHER'))])
  expect([await ask('ana.guess'), await ask(banned), await ask(ana)]).toEqual([false, false, true])
  // Its count is its own, however many networks a seat asks from.
  expect([await ask('ana.guess', '192.0.2.2'), await ask(banned, '192.0.2.2')]).toEqual([true, false])
})

test('what is too long for a seat is refused before anything is worked out from it', async () => {
  // The error handler answers 400 to whatever is thrown, so the status alone proves little; the
  // untouched mock shows that the refusal came before any hashing.
  const hash = vi.fn<KeyedHash>(() => '')
  const app = new Hono().get('/', (context) => context.json(provenSeat(hash, context)))
  app.onError((error, context) => context.text(error.message, 400))
  for (const seat of [`TABLE ${'a'.repeat(8000)}.b`, `${'A'.repeat(8000)} a.b`])
    expect((await app.request('/', { headers: { [seatHeader]: seat } })).status).toBe(400)
  expect(hash).not.toHaveBeenCalled()
})

test('a server that was set back to older data ends no seat that it gave since', async () => {
  const { server, db } = running
  // Signing with the secret from the server's own data folder makes the tokens below pass as ones
  // it gave.
  const hash = keyedHash(await readServerSecret(readSettings(server.settings).dataFolder))
  const room = await host(server, campaign())
  // Version 9 is ahead of what the database holds for this seat, as after a restored backup; the
  // next token is for a room that the database lacks altogether.
  const renewed = { ...room, token: seatToken(hash, { code: room.code, id: room.seatId, version: 9 }) }
  const later = { ...room, code: 'LATER', token: seatToken(hash, { code: 'LATER', id: 'dm', version: 1 }) }
  for (const seat of [renewed, later]) await expect(read(server, seat)).rejects.toThrow('This server was set back')

  // One that was taken away is gone, though, and nobody learns of a room by guessing.
  await db.updateTable('seat').set({ version: 5 }).where('id', '=', room.seatId).execute()
  for (const seat of [room, { ...later, token: 'dm.guess' }])
    await expect(read(server, seat)).rejects.toThrow('not seated')
})
