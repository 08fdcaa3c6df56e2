/*
 * Checks the rolls of a room end to end, through the calls that a browser makes, once for each
 * test database. A helper hosts a campaign and seats its players; others then roll, read the log
 * or poll as one of those seats. Two servers share one database, so what one of them writes must
 * hold on the other. Room and seats are made anew in each test, while the servers last for the
 * whole group. Apart from seeded rolls, numbers depend on the clock, so the tests compare those
 * that they got back.
 */
import { randomUUID } from 'node:crypto'
import { setTimeout as pause } from 'node:timers/promises'
import { afterAll, beforeAll, describe, expect, test, vi } from 'vitest'
import type { CharacterRoll, RollLogPage } from '#model/records/characters/character-roll.ts'
import { emptyWorld } from '#model/records/world/world-state.ts'
import { partyLayoutFingerprint } from '#model/rules/party/group-members.ts'
import { campaign, position, purse } from '#model/testing/campaign.ts'
import { connectDatabase } from '../database/connect.ts'
import { readSettings } from '../settings.ts'
import { host, join, read, send, type TestSeat } from '../testing/play.ts'
import { startTestServer, testDatabases, type TestServer } from '../testing/test-server.ts'
import { lockRollCount } from './character-rolls.ts'

/**
 * Its time lies long before the first second that rolls are numbered from, so the room numbers it
 * by counting: max(0 + 1, a negative number) is 1. That equals the seq given here, which is why
 * the log can be compared with this very object.
 */
const earlier: CharacterRoll = {
  id: 'rolled-on-the-device',
  seq: 1,
  at: 1,
  characterId: 'ana',
  character: 'Ana',
  actor: 'Ana',
  label: 'Custom roll',
  formula: '1d20',
  count: 1,
  sides: 20,
  modifier: 0,
  dice: [7],
  mode: 'normal',
  total: 7,
  source: 'device',
}

describe.each(testDatabases)('rolls in a room on %s', (database) => {
  let server: TestServer
  let other: TestServer
  beforeAll(async () => {
    server = await startTestServer(database)
    // Started with the first server's settings, so that both work on the same rooms.
    other = await startTestServer(database, server.settings)
  })
  afterAll(async () => {
    await other.close()
    await server.close()
  })

  const sit = async () => {
    const purses = [purse({ rolls: [earlier] }), purse({ id: 'ben', name: 'Ben' })]
    const dm = await host(server, campaign({ purses }))
    return { dm, ana: await join(server, dm, 'ana', { name: 'Kim' }), ben: await join(server, dm, 'ben') }
  }
  const roll = async (
    seat: TestSeat,
    requestKey: string = randomUUID(),
    { purseId = 'ana', at = server, revision = 0 } = {},
  ) => {
    // Forty dice of a thousand sides hardly ever fall the same way twice, so equal answers mean
    // one stored roll and not two lucky ones.
    const request = { purseId, requestKey, revision, kind: 'custom', formula: '40d1000' } as const
    return (await at.call('rollCampaignCharacter', { ...seat, ...request })) as CharacterRoll
  }
  const log = async (seat: TestSeat, purseId?: string, before?: number) =>
    (await server.call('rollCampaignCharacter', { ...seat, purseId, log: true, before })) as RollLogPage

  test('one request gets one roll, from whichever server it asks', async () => {
    const { dm, ana, ben } = await sit()
    for (const seat of [dm, ana]) await read(server, seat)
    const { revision } = await read(server, ben)
    const key = randomUUID()
    // Neither of the two may find a stored roll at its first look. The lock on the room's count
    // lets them write one after the other, and the second look under that lock finds what the
    // first one wrote.
    const answers = await Promise.all([roll(ana, key), roll(ana, key)])
    answers.push(await roll(ana, key, { at: other }))
    expect(answers[0]).toMatchObject({ id: key, actor: 'Kim', character: 'Ana', source: 'server' })
    for (const answer of answers) expect(answer).toEqual(answers[0])
    // These take numbers between Ana's rolls, and her log below must leave them out.
    for (const at of [other, server]) await roll(ben, undefined, { at, purseId: 'ben' })
    const last = await roll(dm)
    expect(last).toMatchObject({ actor: 'Dungeon master' })
    expect(await log(dm, 'ana')).toEqual({ rolls: [last, answers[0], earlier], more: false })
    // The bound itself is excluded: asked for what came before her first roll here, the log gives
    // only the one from the device.
    expect((await log(ana, 'ana', answers[0]?.seq)).rolls).toEqual([earlier])
    // A roll is no news of the campaign, which nobody has to read again.
    expect((await read(server, ana)).revision).toBe(revision)
    // Hosting moves the device's rolls into the room's log and strips them from the characters, so
    // not even the DM's table carries them.
    expect(JSON.stringify((await read(server, dm)).table)).not.toContain(earlier.id)
  })

  test('a retry gets its roll when the sheet has changed, and a new request must know the change', async () => {
    const { dm, ana } = await sit()
    const key = randomUUID()
    const first = await roll(ana, key)
    await send(server, dm, [{ kind: 'portrait', purseId: 'ana', portrait: '/art/hero.webp' }])
    // A stored roll is looked up by its key before the sheet is compared, so the outdated revision
    // 0 does no harm here. With a new key, the same revision is refused.
    expect(await roll(ana, key)).toEqual(first)
    await expect(roll(ana)).rejects.toThrow('Reload your character before rolling.')
  })

  test('every seat hears of the rolls that it may see, and of no others', async () => {
    // Later than the other device roll by its time, so it becomes number 2 in the room, and secret
    // because an NPC rolled it.
    const behindTheScreen = { ...earlier, id: 'for-an-npc', at: 2 }
    const purses = [
      purse({ rolls: [earlier] }),
      purse({ id: 'ben', name: 'Ben' }),
      purse({ id: 'spy', name: 'Spy' }),
      purse({ id: 'mira', name: 'Mira', control: 'npc', rolls: [behindTheScreen] }),
    ]
    const hidden = position({ purseId: 'spy', visible: false })
    const dm = await host(
      server,
      campaign({ purses, journal: { world: { ...emptyWorld(), characterPositions: [hidden] } } }),
    )
    const ana = await join(server, dm, 'ana')
    await read(server, dm)
    const { revision } = await read(server, ana)
    const poll = (seat: TestSeat, knownRevision: number, at = server) =>
      at.call('pollCloudRoom', { ...seat, knownRevision, knownSeatId: seat.seatId, watchRolls: true })
    const news = async (seat: TestSeat, after: number) => {
      const answer = await server.call('readCloudRolls', { ...seat, tabletopProtocol: 32, after })
      return [answer.rollSeq, answer.rolls.map((entry) => entry.roll.seq)]
    }
    // Number 2 exists already, but Ana's count stops at 1: a higher one would give away that
    // something was rolled out of her sight.
    expect(await poll(ana, revision)).toMatchObject({ unchanged: true, rollSeq: 1 })
    const { seq: second } = await roll(dm, undefined, { purseId: 'ben' })
    const { seq: third } = await roll(dm, undefined, { purseId: 'spy' })
    for (const at of [server, other]) {
      expect(await poll(ana, revision, at)).toMatchObject({ unchanged: true, rollSeq: second })
      // Knowing only revision 0, the DM gets the room itself instead of “unchanged”, and the
      // newest number has to come with that answer too.
      expect(await poll(dm, 0, at)).toMatchObject({ seatId: dm.seatId, rollSeq: third })
    }
    expect(await news(ana, 0)).toEqual([second, [1, second]])
    expect(await news(ana, second)).toEqual([second, []])
    expect(await news(dm, 1)).toEqual([third, [2, second, third]])
    // The campaign's log keeps the same secret, also once players know the character.
    const seqs = async (seat: TestSeat) => (await log(seat)).rolls.map(({ seq }) => seq)
    expect([await seqs(ana), await seqs(dm)]).toEqual([
      [second, 1],
      [third, second, 2, 1],
    ])
    await send(server, dm, [{ kind: 'character-position', before: hidden, ...hidden, visible: true }])
    // Whether a roll is secret is stored with it when it is made. Showing the character later
    // therefore doesn't uncover the third roll; only the fourth, made afterwards, reaches Ana.
    expect(await poll(ana, revision)).toMatchObject({ rollSeq: second })
    const { seq: fourth } = await roll(dm, undefined, { purseId: 'spy' })
    expect(await news(ana, second)).toEqual([fourth, [fourth]])
    expect(await seqs(ana)).toEqual([fourth, second, 1])
  })

  test('what somebody of a hidden group rolls stays with who was there, also once the group shows', async () => {
    const purses = ['ana', 'ben', 'cleo'].map((id) => purse({ id, name: id }))
    const scouts = { name: 'Scouts', colour: 'blue', hidden: true } as const
    const groups = [{ ...scouts, id: 'scouts', locationId: null, status: 'active' as const, createdAt: 1 }]
    // Cleo is left out of the group, so she is the one who must hear nothing.
    const characterPositions = ['ana', 'ben'].map((purseId) => position({ purseId, groupId: 'scouts' }))
    const table = campaign({ purses, journal: { world: { ...emptyWorld(), characterPositions, groups } } })
    const dm = await host(server, table)
    const players = [await join(server, dm, 'ana'), await join(server, dm, 'ben'), await join(server, dm, 'cleo')]
    const { seq } = await roll(dm)
    const heard = async () => {
      const ask = (seat: TestSeat) => server.call('readCloudRolls', { ...seat, tabletopProtocol: 32, after: 0 })
      const answers = await Promise.all([dm, ...players].map(ask))
      return answers.map(({ rollSeq, rolls }) => [rollSeq, rolls.length])
    }
    // The DM, Ana and Ben each know of the one roll; Cleo's newest number stays 0, as if nobody
    // had rolled.
    const known = [...Array.from({ length: 3 }, () => [seq, 1]), [0, 0]]
    expect(await heard()).toEqual(known)
    const before = partyLayoutFingerprint(table)
    await send(server, dm, [{ kind: 'party-group-edit', before, groupId: 'scouts', ...scouts, hidden: false }])
    expect(await heard()).toEqual(known)
    expect(await Promise.all(players.map(async (seat) => (await log(seat)).rolls.length))).toEqual([1, 1, 0])
  })

  test('no number of a roll tells how many others there were before', async () => {
    const now = Date.now()
    const seqAfterHidden = async (rolls: number) => {
      const { dm, ana } = await sit()
      // Without fake timers this changes only the date, so the timers that requests may need go on
      // running.
      vi.setSystemTime(now)
      for (let rolled = 0; rolled < rolls; rolled += 1) await roll(dm, undefined, { purseId: 'ben' })
      // With n as the number for the frozen second, three hidden rolls get n, n + 1 and n + 2. A
      // minute later the clock gives n + 60, which is above n + 3, so Ana's number is the same as
      // with no rolls before it. Less time than rolls would let the count show through.
      vi.setSystemTime(now + 60_000)
      return (await roll(ana)).seq
    }
    expect(await seqAfterHidden(3)).toBe(await seqAfterHidden(0))
    vi.useRealTimers()
  })

  test('players roll and read for their own characters only', async () => {
    const { ana } = await sit()
    await expect(roll(ana, undefined, { purseId: 'ben' })).rejects.toThrow('You do not control this character.')
    await expect(log(ana, 'ben')).rejects.toThrow('You do not control this character.')
  })

  test('a room that closes while a roll waits doesn’t get it any more', async () => {
    const { dm } = await sit()
    await read(server, dm)
    const { code } = dm
    const { db } = await connectDatabase(readSettings(server.settings).databaseUrl)
    const late = await db.transaction().execute(async (transaction) => {
      await lockRollCount(transaction, code)
      // Rejection becomes text as well, so that a refusal coming before anybody awaits it isn't an
      // unhandled one.
      const waiting = roll(dm).then(String, String)
      // Gives the request time to be admitted while the room is still open and to reach the lock
      // held here.
      await pause(200)
      await transaction.updateTable('room').set({ closed: 1 }).where('code', '=', code).execute()
      // Wrapped in an object, because a bare promise would be awaited before the transaction ends,
      // while the roll itself waits for that end.
      return { waiting }
    })
    expect(await late.waiting).toContain('This room is closed.')
    await db.destroy()
  })
})
