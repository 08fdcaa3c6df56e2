/*
 * Checks what the server's answers carry and what they leave out: traces of secrets, fields that a
 * page doesn't know, parts of a view that belong to another seat, and nearly everything when
 * nothing has changed. The tests share a server, but each hosts its own rooms. Two of them move
 * the clock, which the server reads as well, and set it right at the end for those that follow.
 */
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { createDraft, finishDraft } from '#model/base/draft.ts'
import type { CampaignTable, TableDraft } from '#model/records/campaign-table.ts'
import { fieldsKnown } from '#model/records/later-field.ts'
import { mapTabletopSettings } from '#model/records/world/tabletop-settings.ts'
import { readWorld } from '#model/records/world/world-state.ts'
import { stockLine } from '#model/testing/campaign.ts'
import { randomCampaign } from '#model/testing/random/random-campaign.ts'
import { secrets } from '#model/testing/secrets/secrets.ts'
import { HeldSections, host, join, read, send, type TestSeat } from '../testing/play.ts'
import { startTestServer, type TestServer } from '../testing/test-server.ts'

let server: TestServer
beforeAll(async () => {
  server = await startTestServer()
})
afterAll(() => server.close())

/**
 * `ids` holds what differs between two rooms by chance. Its order must be the same for both, as an
 * id is replaced by its index.
 */
interface Table {
  dm: TestSeat
  ana: TestSeat
  ids: string[]
}

/**
 * The rooms can be compared only because `randomCampaign()` gives the same campaign at each call;
 * `truth` is then all that differs.
 */
async function tableWith(truth: { text: string; copper: number; extra: boolean }): Promise<Table> {
  const draft = createDraft(randomCampaign()) as TableDraft
  for (const secret of secrets) secret(draft, truth)
  const dm = await host(server, finishDraft(draft) as CampaignTable)
  const ana = await join(server, dm, 'ana', { name: 'Kim' })
  const { playSession = '' } = await read(server, ana)
  return { dm, ana, ids: [dm.code, dm.seatId, ana.seatId, dm.sessionId, playSession] }
}

test('two rooms that differ only in secrets send a player the same bytes', async () => {
  // Without fake timers this sets no more than the date, so requests still run, and times in the
  // answers are equal in both rooms.
  vi.setSystemTime(1_800_000_000_000)
  // The truths differ in length, too (15 characters and 14, three digits and five), so that even a
  // size that gets through would show.
  const tables = [
    await tableWith({ text: 'The first truth', copper: 111, extra: false }),
    await tableWith({ text: 'Another secret', copper: 99_999, extra: true }),
  ]
  /** What both players are sent, but for the names of their rooms and seats. */
  const compare = async (ask: (table: Table) => Promise<object | null>) => {
    const heard = []
    for (const table of tables) {
      // A refusal is compared by its message: it must not tell a secret either, nor may one room
      // refuse what the other allows.
      const text = await ask(table).then(JSON.stringify, (error: Error) => error.message)
      // The code of either room becomes `id-0`, the DM's seat `id-1`, and so on.
      heard.push(table.ids.reduce((told, id, index) => told.replaceAll(id, `id-${index}`), text))
    }
    expect(heard[0]).toBe(heard[1])
    return heard[0] ?? ''
  }
  const buy = { id: 'a', kind: 'buy', stockId: 'lantern', purseId: 'ana', quantity: 1 }
  // Two equal errors would pass the comparison, so the text must also have something of the
  // campaign in it.
  expect(await compare(({ ana }) => server.call('readCloudRoom', ana))).toContain('Ana')
  await compare(({ ana }) => send(server, ana, [buy]))
  await compare(({ ana }) => send(server, ana, [{ id: 'b', kind: 'give', fromId: 'fund', toId: 'ana', copper: 1 }]))
  // The DM may be told secrets, so this answer is dropped. What the purchase shows to the player
  // is compared in the next step.
  await compare(({ dm }) => send(server, dm, [{ ...buy, id: 'c', purseId: 'ben' }]).then(() => null))
  await compare(({ ana }) => read(server, ana))
  vi.useRealTimers()
})

test('a page that was open before its server was updated gets no field that it doesn’t know', async () => {
  const dm = await host(server, randomCampaign())
  const fog = mapTabletopSettings({}).fog
  await send(server, dm, [{ kind: 'map-fog', mapId: 'field', before: fog, action: 'conceal-all' }])
  const coveredRevision = async (page: object) => {
    const { table } = await server.call('readCloudRoom', { ...dm, ...page, unsectioned: true })
    return readWorld(table.journal?.world).maps.find(({ id }) => id === 'field')?.tabletop?.coveredRevision
  }
  // One `conceal-all` has made the number 1. A page that doesn't send `fieldsKnown` must not find
  // the field at all.
  expect([await coveredRevision({ fieldsKnown }), await coveredRevision({})]).toEqual([1, undefined])
  const held = new HeldSections()
  const answer = await server.call('readCloudRoom', dm)
  expect(JSON.stringify(await held.assemble(server, dm, answer))).not.toContain('coveredRevision')
})

test('a view travels in parts, each once, and no seat gets the parts of another', async () => {
  const { stock, ...campaign } = randomCampaign()
  const goods = Array.from({ length: 1000 }, (_, index) => stockLine({ id: `good-${index}`, name: `Good ${index}` }))
  const dm = await host(server, { ...campaign, stock: [...stock, ...goods] })
  const ana = await join(server, dm, 'ana')
  const [ours, theirs] = [new HeldSections(), new HeldSections()]
  // Sends the hashes that the seat holds, puts the view together from old and new parts, and
  // compares it with the table read whole.
  const see = async (seat: TestSeat, held: HeldSections) => {
    const answer = await server.call('readCloudRoom', { ...seat, viewSections: held.hashes })
    expect(await held.assemble(server, seat, answer)).toEqual((await read(server, seat)).table)
    return answer.viewSections
  }
  await see(ana, ours)
  await see(dm, theirs)
  const before = ours.hashes
  await send(server, dm, [{ kind: 'buy', stockId: 'good-7', purseId: 'ben', quantity: 1 }])
  const { entries = [], data = {} } = (await see(ana, ours)) ?? {}
  // The stock is still listed in more than three parts, but fewer than four texts came along: one
  // purchase must not send the thousand goods again.
  expect(entries.filter(({ p }) => p[0] === 'stock').length).toBeGreaterThan(3)
  expect(Object.keys(data).length).toBeLessThan(4)

  // The DM's parts that the player doesn't hold are answered as missing, just as hashes that never
  // existed would be.
  const secret = theirs.hashes.filter((hash) => !ours.texts.has(hash))
  expect(await server.call('readCloudRoomSections', { ...ana, hashes: secret })).toEqual({
    sections: {},
    missing: secret,
  })
  // A large campaign takes a while to fetch, and the others play on.
  expect((await server.call('readCloudRoomSections', { ...ana, hashes: before })).missing).toEqual([])
  // Parts are kept for 120 seconds, so this is one second too late. They are dropped when the
  // seat's next view is served, hence the read before asking again. Parts that haven't changed are
  // served anew by it, so not all are missing.
  vi.setSystemTime(Date.now() + 121_000)
  await server.call('readCloudRoom', ana)
  expect((await server.call('readCloudRoomSections', { ...ana, hashes: before })).missing.length).toBeGreaterThan(0)
  vi.useRealTimers()
})

test('an unchanged room costs a short answer with nothing more in it', async () => {
  const dm = await host(server, randomCampaign())
  const { seatId, revision, userId, sessionId } = await read(server, dm)
  const known = { knownRevision: revision, knownSeatId: seatId }
  const protocol = 'coinreckon.room.unchanged.v1'
  const answer = {
    unchanged: true,
    protocol,
    code: dm.code,
    seatId,
    userId,
    sessionId,
    revision,
    encounterActive: false,
  }
  // `toEqual` also fails on a field too many, which keeps the answer short.
  expect(await server.call('pollCloudRoom', { ...dm, ...known })).toEqual(answer)
  await join(server, dm, 'ana')
  expect(await server.call('pollCloudRoom', { ...dm, ...known })).toHaveProperty('seats.length', 2)
  // A revision that the room hasn't reached, known to another seat, must bring the whole answer,
  // too.
  const other = { knownRevision: revision + 1, knownSeatId: 'another' }
  expect(await server.call('pollCloudRoom', { ...dm, ...other })).toHaveProperty('seats.length', 2)
})
