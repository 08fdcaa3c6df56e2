/*
 * Fills campaigns up to their limits through a running server, once for each test database, and
 * checks who is refused and what still works then. `sit` gives a test its own room with a DM and
 * two players, `fill` has the DM take up nearly all the free space, and the floods send one
 * player's commands until a refusal ends them. `readCloudRoomSize` shows how much is used and by
 * whom. The last test turns to pictures, and opens the stored room through `OpenRooms` objects
 * beside the server's own, as other servers would.
 */
import { describe, expect, test } from 'vitest'
import { canonicalJson } from '#model/base/canonical-json.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { diffToPatch } from '#model/rules/patch/diff-to-patch.ts'
import { randomCampaign } from '#model/testing/random/random-campaign.ts'
import { host, join, read, readWhole, send, type TestSeat } from '../testing/play.ts'
import { runTestServer } from '../testing/run-test-server.ts'
import { testDatabases } from '../testing/test-server.ts'
import { OpenRooms } from './store/open-rooms.ts'

/**
 * 12,000 letters. Twenty such pages a round make 240,000 bytes, so the 100 rounds below would come
 * to 24 MB if nothing stopped them.
 */
const words = 'Rain. '.repeat(2000)
const privateNote = { kind: 'journal-note', title: 'Mine', text: words, visibility: 'player', purseId: 'ana' }
const wish = { kind: 'loan', purseId: 'ana', copper: 1, note: 'x'.repeat(1000) }
const give = { kind: 'give', fromId: 'ben', toId: 'ana', copper: 1, holdingId: null, quantity: 1 }
const tooFast = 'You wrote as much as this campaign takes from one player in an hour'
const tooMuch = 'have filled your share of this campaign'

describe.each(testDatabases)('a full campaign on %s', (database) => {
  const running = runTestServer(database)

  const sit = async () => {
    const dm = await host(running.server, randomCampaign())
    const ana = await join(running.server, dm, 'ana')
    return { dm, ana, ben: await join(running.server, dm, 'ben') }
  }
  const tableOf = async (seat: TestSeat) => (await read(running.server, seat)).table as CampaignTable

  /** Fills the campaign to the last kB, as years of play do. */
  const fill = async (dm: TestSeat) => {
    const article = (id: string, length: number) => ({ id, title: id, text: 'x'.repeat(length) })
    const before = await tableOf(dm)
    const { bytes, limit } = await running.server.call('readCloudRoomSize', dm)
    // With 1,000,000 bytes free, each text gets 499,400 letters, which leaves 1,200 bytes for the
    // ids, the titles and what else surrounds them. `repeat` drops a fraction but throws on a
    // negative count, so about that much has to be free.
    const handouts = ['a', 'b'].map((id) => article(id, (limit - bytes) / 2 - 600))
    await send(running.server, dm, [diffToPatch(before, { ...before, handouts })])
  }

  test('isn’t made by one player, whose own words and wishes have a share', async () => {
    const { server } = running
    const { dm, ana, ben } = await sit()
    const flood = async (command: object) => {
      // The rounds wait for each other, so the first refusal ends the flood and becomes its error.
      for (let round = 0; round < 100; round += 1)
        await send(
          server,
          ana,
          Array.from({ length: 20 }, () => command),
        )
    }
    await expect(flood(privateNote)).rejects.toThrow(tooMuch)
    await expect(flood({ ...wish })).rejects.toThrow(tooMuch)
    // Another player's payment and page still pass: the limit is on ana's share, not on the table.
    await send(server, ben, [give, { ...privateNote, purseId: 'ben' }])
    const { bytes, shares } = await server.call('readCloudRoomSize', dm)
    // After two floods the whole campaign is still below a quarter of its 4 MB.
    expect(bytes).toBeLessThan(1_000_000)
    expect(shares[0]).toMatchObject({ purseId: 'ana', part: 'private' })
    await expect(server.call('readCloudRoomSize', ana)).rejects.toThrow('Only the DM')

    await send(server, dm, [{ kind: 'share-clear', purseId: 'ana', part: 'private' }])
    await send(server, ana, [privateNote])
    // A single entry: clearing removed all her earlier pages and gave her the share back.
    expect((await tableOf(ana)).journal.entries).toHaveLength(1)
  })

  test('isn’t made by one player’s messages either', async () => {
    const { server } = running
    const { ana, ben } = await sit()
    // 200,000 letters a round, 1.8 MB in nine. That much would still fit into the campaign, so it
    // is the pace that is refused here and not the size.
    const chatter = Array.from({ length: 400 }, () => ({
      kind: 'message',
      to: 'party',
      purseId: 'ana',
      text: 'x'.repeat(500),
    }))
    const flood = async () => {
      for (let round = 0; round < 9; round += 1) await send(server, ana, chatter)
    }
    await expect(flood()).rejects.toThrow(tooFast)
    await send(server, ben, [give, { ...chatter[0], purseId: 'ben' }])
  })

  test('can be ended, played on, made smaller and closed', async () => {
    const { server } = running
    const { dm, ben, ...others } = await sit()
    let { ana } = others
    await send(server, dm, [{ kind: 'session', name: 'One', end: false }])
    await send(
      server,
      ana,
      Array.from({ length: 40 }, () => ({ kind: 'message', to: 'dm', purseId: 'ana', text: 'Psst!' })),
    )
    await send(server, ana, [privateNote])
    await fill(dm)
    await expect(send(server, ana, [privateNote])).rejects.toThrow('has space for 4 MB')
    const message = { kind: 'message', to: 'party', purseId: 'ben', text: 'x'.repeat(500) }
    // Far shorter than the page, and refused with other words. The steps that follow have to work
    // all the same, or a full campaign could not be ended or made smaller.
    await expect(send(server, ben, [message])).rejects.toThrow('This campaign is nearly full. Ask the DM')
    await server.call('actOnCloudSeat', { ...dm, action: 'release', seatId: ana.seatId })
    ana = await join(server, dm, 'ana')
    expect((await read(server, dm)).nearlyFull?.bytes).toBeGreaterThan(3_990_000)
    expect((await read(server, ana)).nearlyFull).toBeUndefined()

    await server.call('closeCloudRoom', { ...dm, keepOnline: true })
    expect((await readWhole(server, dm)).journal.reports?.map(({ name }) => name)).toEqual(['One'])
    await server.call('setCloudRoomMode', { ...dm, live: true })
    await send(server, dm, [{ kind: 'share-clear', purseId: 'ana', part: 'private' }])
    await send(server, ben, [give])
    await fill(dm)
    await server.call('closeCloudRoom', dm)
  })

  test('takes an offer of things with pictures, which count for nobody', async () => {
    const { server } = running
    const { dm, ana, ben } = await sit()
    const before = await tableOf(dm)
    const [item] = before.holdings.filter(({ purseId, kind, deed }) => purseId === 'ana' && kind === 'item' && !deed)
    const image = `data:image/png;base64,${'A'.repeat(900_000)}`
    const holdings = before.holdings.map((each) => (each === item ? { ...each, image } : each))
    await send(server, dm, [diffToPatch(before, { ...before, holdings })])
    // The offer carries the record as ana sees it now, picture included; `item` is from before the
    // picture.
    const offered = (await tableOf(ana)).holdings.find(({ id }) => id === item?.id)
    const left = {
      purseId: 'ana',
      copper: 0,
      items: [{ holdingId: item?.id, quantity: 1, before: canonicalJson(offered) }],
    }
    const right = { purseId: 'ben', copper: 1, items: [] }
    const offer = { kind: 'trade-offer', tradeId: 't', revision: null, actorId: 'ana', left, right, note: '' }
    await send(server, ana, [offer])
    // The picture alone has 900,000 letters and the offer quotes the record that shows it, yet
    // less than 500,000 bytes count.
    expect((await server.call('readCloudRoomSize', dm)).bytes).toBeLessThan(500_000)
    await send(server, ben, [
      { kind: 'trade-decision', tradeId: 't', revision: 0, actorId: 'ben', decision: 'accepted' },
    ])
  })

  test('loses what a removed character still asked for, and what it wrote for itself once the DM makes room', async () => {
    const { server } = running
    const { dm, ana } = await sit()
    await send(server, ana, [privateNote, wish, { ...privateNote, visibility: 'party' }])
    await server.call('actOnCloudSeat', { ...dm, action: 'ban', seatId: ana.seatId })
    const before = await tableOf(dm)
    const without = <T extends { purseId: string }>(list: readonly T[]) =>
      list.filter(({ purseId }) => purseId !== 'ana')
    // The patch takes out the character and its things but doesn't name the wish. That this goes
    // too is the server's work.
    const after = {
      ...before,
      purses: before.purses.filter(({ id }) => id !== 'ana'),
      holdings: without(before.holdings),
      sheets: without(before.sheets),
    }
    await send(server, dm, [diffToPatch(before, after)])
    const left = async () => {
      const { shares } = await server.call('readCloudRoomSize', dm)
      return shares.filter(({ purseId }) => purseId === 'ana').map(({ part }) => part)
    }
    // The private page and the one for the party outlive the character; the wish has no part left
    // here.
    expect(await left()).toEqual(['private', 'shared'])
    await send(server, dm, [{ kind: 'share-clear', purseId: 'ana', part: 'private' }])
    expect(await left()).toEqual(['shared'])
  })

  test('keeps a picture only as long as something shows it, wherever it is remembered', async () => {
    const { server, db } = running
    const { dm } = await sit()
    const picture = (letter: string, length = 60_000) => `data:image/png;base64,${letter.repeat(length)}`
    // Two memories of the same database, neither of them the running server's. What one changes,
    // the other learns only from what is stored.
    const [writer, other] = [new OpenRooms(db), new OpenRooms(db)]
    const show = async (portrait: string) => {
      const before = await tableOf(dm)
      const purses = before.purses.map((purse) => (purse.id === 'ana' ? { ...purse, portrait } : purse))
      await send(server, dm, [diffToPatch(before, { ...before, purses })])
      const { revision } = await read(server, dm)
      const [one, two] = [await writer.read(dm.code, revision), await other.read(dm.code, revision)]
      const stored = await db.selectFrom('longText').select('hash').where('code', '=', dm.code).execute()
      // Pictures remembered by each of the two, then pictures stored. Were an old portrait kept
      // anywhere, the second call would give a 2 in that place.
      return [one.texts.size, two.texts.size, stored.length]
    }
    expect(await show(picture('A'))).toEqual([1, 1, 1])
    expect(await show(picture('B'))).toEqual([1, 1, 1])
    // The change before deleted this picture, so it has to be stored a second time.
    expect(await show(picture('A'))).toEqual([1, 1, 1])
    // What another server wrote, this one has forgotten too: the picture is stored anew.
    const portrait = picture('B')
    const { revision } = await writer.change(dm.code, (room) => ({
      ...room,
      table: {
        ...room.table,
        purses: room.table.purses.map((purse) => (purse.id === 'ana' ? { ...purse, portrait } : purse)),
      },
    }))
    // A third `OpenRooms` that has seen nothing can show the picture only if its text is in the
    // database.
    expect(
      (await new OpenRooms(db).read(dm.code, revision)).table.purses.some((each) => each.portrait === portrait),
    ).toBe(true)
    await expect(show(picture('C', 7_000_000))).rejects.toThrow('This picture is too large')
    const image = picture('D', 999_000)
    const hoard = writer.change(dm.code, (room) => {
      const [cloak] = room.table.holdings
      // Each copy is well below the 7,000,000 letters refused above, but 70 of 999,000 come to
      // nearly 70 MB. The refusal shows that they count one by one, although they share the same
      // text.
      const copies = cloak ? Array.from({ length: 70 }, (_, index) => ({ ...cloak, id: `copy-${index}`, image })) : []
      return { ...room, table: { ...room.table, holdings: [...room.table.holdings, ...copies] } }
    })
    await expect(hoard).rejects.toThrow('The pictures of this campaign are too large together')
  })
})
