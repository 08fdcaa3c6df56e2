/*
 * Plays campaigns through a running test server and checks what becomes of the table, the turns
 * and the money. Each test hosts its own campaign, seats players by the id of a character, sends
 * batches of actions and reads the room again, often through the DM's seat. The sums start from
 * the 1234 copper that ana has in the random campaign, so a wrong amount gives away an action that
 * was lost or done twice. The tests on one database share one server, so none may count on a room
 * that another left behind.
 */
import { randomUUID } from 'node:crypto'
import { afterAll, beforeAll, describe, expect, test } from 'vitest'
import { canonicalJson } from '#model/base/canonical-json.ts'
import { answerTo } from '#model/base/derived-id.ts'
import { deepFreeze } from '#model/base/frozen.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { emptyWorld } from '#model/records/world/world-state.ts'
import { coachFareLineId } from '#model/rules/travel/coach-fare.ts'
import { favourTotals } from '#model/rules/treasure/favour-totals.ts'
import { resolutionExpect } from '#model/rules/treasure/resolution/resolution-request.ts'
import { diffToPatch } from '#model/rules/patch/diff-to-patch.ts'
import { holding, money } from '#model/testing/campaign.ts'
import { estate, inMill } from '#model/testing/estate.ts'
import { randomCampaign } from '#model/testing/random/random-campaign.ts'
import { host, join, read, readWhole, send, signUp, signUpOwner, type TestSeat } from '../testing/play.ts'
import { startTestServer, testDatabases, type TestServer } from '../testing/test-server.ts'

/**
 * Each call draws a new id. Sending one result twice therefore repeats an action, while two calls
 * make two actions even for the same amount.
 */
const give = (copper: number) => ({
  kind: 'give',
  id: randomUUID(),
  fromId: 'ana',
  toId: 'ben',
  copper,
  holdingId: null,
  quantity: 1,
})
/** Players move their tokens on any turn, the DM only on the own one. */
const step = (tokenId: string, column: number) => {
  const moves = [{ tokenId, before: { column, row: 3 }, after: { column, row: 4 } }]
  return { kind: 'map-token-move', mapId: 'field', moves }
}
const say = (text: string) => ({ kind: 'message', to: 'party', purseId: 'ana', text })

describe.each(testDatabases)('playing on %s', (database) => {
  let server: TestServer
  beforeAll(async () => {
    server = await startTestServer(database)
  })
  afterAll(() => server.close())

  // Seats Kim as ana beside the DM. With turns the DM has the first one; without them ana can act
  // at once.
  const sit = async (turns = false) => {
    const dm = await host(server, randomCampaign(), { turns })
    return { dm, ana: await join(server, dm, 'ana', { name: 'Kim' }) }
  }
  const tableOf = async (seat: TestSeat) => (await read(server, seat)).table as CampaignTable
  const anasMoney = async (dm: TestSeat) => money(await tableOf(dm), 'ana')

  // The offer goes to ben, who is seated at first, so asksDm is unset. It becomes true when his
  // player leaves, and goes away when somebody takes ben again, without a new action on the trade
  // itself.
  test('what waits for a player who leaves, the DM answers until somebody plays on', async () => {
    const { dm, ana } = await sit()
    const ben = await join(server, dm, 'ben')
    const [left, right] = ['ana', 'ben'].map((purseId) => ({ purseId, copper: 1, items: [] }))
    const offer = { kind: 'trade-offer', tradeId: 'deal', revision: null, actorId: 'ana', left, right, note: '' }
    await send(server, ana, [{ ...offer, id: randomUUID() }])
    const isAsked = async () => (await tableOf(dm)).journal.world?.trades.find(({ id }) => id === 'deal')?.asksDm
    expect(await isAsked()).toBeUndefined()
    await server.call('actOnCloudSeat', { ...ben, action: 'leave' })
    expect(await isAsked()).toBe(true)
    await join(server, dm, 'ben')
    expect(await isAsked()).toBeUndefined()
  })

  test.each([
    ['a character', 'ana'],
    ['the party’s fund', 'fund'],
  ])('what %s may have out of a storage, whoever plays next collects, in the next room as well', async (_, purseId) => {
    const rope = holding({ id: 'rope', quantity: 2, weight: 1, custody: inMill })
    // Not a constant, because the campaign moves to a second room below. The local sit reads this
    // variable when it is called, so Lou joins the new room and not the old one.
    let dm = await host(server, estate({ goods: [rope], site: { withdrawalApproval: true } }))
    const take = {
      kind: 'estate-storage',
      propertyId: 'mill',
      purseId,
      direction: 'withdraw',
      holdingId: 'rope',
    }
    const sit = async (fields: object = {}) => {
      const seat = await join(server, dm, 'ana', fields)
      // A player needs this permission to act for the fund. It belongs to the seat, so whoever
      // takes ana in the next room has to be given it again.
      await server.call('actOnCloudSeat', { ...dm, action: 'permission', seatId: seat.seatId, allowParty: true })
      return seat
    }
    await send(server, await sit(), [{ ...take, id: 'ask', quantity: 2 }])
    const requests = async (seat: TestSeat) => (await tableOf(seat)).journal.propertyOperations?.withdrawals ?? []
    const answer = { kind: 'estate-withdrawal-review', requestId: 'ask', status: 'approved', reason: '' }
    // The answer quotes the request in canonical form, just as the DM read it, so that it is tied
    // to what was asked and not to the id alone.
    await send(server, dm, [{ ...answer, before: canonicalJson((await requests(dm))[0]) }])
    // The whole table goes into a new room, with the approved request in it but without the seats.
    dm = await host(server, await readWhole(server, dm))
    // Ben has no part in the request, so his view of the table leaves it out.
    expect(await requests(await join(server, dm, 'ben'))).toEqual([])
    const next = await sit({ name: 'Lou' })
    // This time approvalId names the approved request. Lou never asked for the rope, so the
    // approval must hang on the purse and not on the player or the seat.
    await send(server, next, [{ ...take, quantity: 2, approvalId: 'ask' }])
    expect(await requests(next)).toMatchObject([{ id: 'ask', status: 'fulfilled' }])
  })

  test('what a device sends again is done once, and an id means one action', async () => {
    const { dm, ana } = await sit()
    const [first, second] = [give(34), give(200)]
    const batch = { batchId: randomUUID() }
    const done = await send(server, ana, [first, second], batch)
    const again = await send(server, ana, [first, second], batch)
    // The repeated batch gets the answer of the first one: the revision stays where it was, and
    // the same actions are acknowledged.
    expect([again.revision, again.acknowledged]).toEqual([done.revision, done.acknowledged])
    // The batch ID stands for its exact content, so leaving out one of the two gifts is refused
    // even though the remaining one is already done.
    await expect(send(server, ana, [first], batch)).rejects.toThrow('This batch ID was already used')

    // This batch mixes a gift that is already done with a new one that stands in it twice. All
    // three ids are acknowledged, the first one through seenAlike.
    const third = give(1000)
    // Its window may have seen by now that somebody did the same.
    const mixed = await send(server, ana, [{ ...second, seenAlike: first.id }, third, third])
    expect(new Set(mixed.acknowledged)).toEqual(new Set([first.id, second.id, third.id]))
    const reused = 'This action ID was already used for a different action.'
    await expect(send(server, ana, [{ ...first, copper: 1 }])).rejects.toThrow(reused)
    // The action is the same to the letter, but it comes from another seat, and that makes it a
    // different one.
    await expect(send(server, dm, [first])).rejects.toThrow(reused)
    // What the DM does about a player's request has an id that follows from it, and so has what an order costs.
    const answers = ['asked', 'asked'.repeat(30)].map((id) => answerTo(id, { approve: false }).id)
    // These ids are refused although no answer and no fare has been recorded under them here. The
    // second source id has 150 characters, so a long one is covered too.
    for (const id of [...answers, coachFareLineId(first.id)])
      await expect(send(server, ana, [{ ...give(1), id }])).rejects.toThrow(reused)
    // 1234 - 34 - 200 - 1000 leaves 0, so each gift counted once although all of them were sent
    // more than once.
    expect(await anasMoney(dm)).toBe(0)
  })

  test('what waited on a device has the date on which it was done, in the order in which it was', async () => {
    const { dm, ana } = await sit()
    const hour = 3_600_000
    const [summer, years] = [150 * 24 * hour, 900 * 24 * hour]
    const gifts = [give(1), give(2), give(3), give(4), give(5)]
    // An age tells how many milliseconds a gift has waited, in the order of the gifts. The ages
    // needn't fall steadily: the fourth claims 50 hours, more than the 48 of the third before it.
    const batch = { batchId: randomUUID(), ages: [years, summer, 48 * hour, 50 * hour, 0] }
    await send(server, ana, gifts, batch)
    // Sent again after a lost answer, it is older by then.
    await send(server, ana, gifts, { ...batch, ages: [years, summer + hour, 49 * hour, 51 * hour, hour] })
    const now = Date.now()
    const { ledger } = await tableOf(dm)
    // The id of a ledger line begins with the id of its action, which is how a gift finds its own
    // lines.
    const hours = gifts.map(({ id }) => ledger.filter((line) => line.id.startsWith(id)))
    // The 900 days are cut to 365. The fourth gift can't come before the third, so its 50 hours
    // become 48. The second sending, with an hour more on most of them, changes none of this.
    // Rounding to hours swallows the time that the test itself takes.
    expect(hours.map(([line]) => Math.round((now - (line?.at ?? 0)) / hour))).toEqual([365 * 24, 150 * 24, 48, 48, 0])
  })

  test.each([
    ['that waited only for a player who leaves lets the others go', 'ben', 'applied'],
    ['ends when the one who asked for it leaves', 'ana', 'cancelled'],
  ])('a vote %s', async (_, leaver, status) => {
    const campaign = randomCampaign()
    // The campaign may come without a world, so the empty one supplies what is missing before the
    // rule is set.
    const world = { ...emptyWorld(), ...campaign.journal.world }
    const splitRule = { rule: 'vote', majority: 'majority', minutes: 0 } as const
    const journal = { ...campaign.journal, world: { ...world, splitRule } }
    const dm = await host(server, { ...campaign, journal })
    const [ana, ben] = [await join(server, dm, 'ana'), await join(server, dm, 'ben')]
    const move = { requestId: 'go', purseId: 'ana', fromMapId: 'field', toMapId: 'cave', grid: '' }
    // Asking alone moves nobody: with a vote as the rule, the request stays open as long as ben
    // hasn't answered.
    await send(server, ana, [{ kind: 'zone-request', ...move, at: { column: 3, row: 4 } }])
    const statuses = async () => (await tableOf(dm)).journal.world?.zoneRequests?.map(({ status }) => status)
    expect(await statuses()).toEqual(['open'])
    // Nobody votes in either case; the leaving alone settles the request. Without ben there is no
    // one left to wait for, and without ana there is no one who wants to go.
    await server.call('actOnCloudSeat', { ...(leaver === 'ben' ? ben : ana), action: 'leave' })
    expect(await statuses()).toEqual([status])
  })

  test('nobody is told that notices could reach a closed page', async () => {
    const { ana } = await sit()
    expect(await server.call('readCloudPushConfig', ana)).toEqual({ available: false, publicKey: '' })
    const subscription = { ...ana, endpoint: 'https://push.example/1', enabled: true }
    // Switching notices on is answered with null and not with an error, so a page that asks
    // regardless doesn't break.
    expect(await server.call('setCloudPushSubscription', subscription)).toBeNull()
    // Even the answer that nothing is available takes a valid seat.
    await expect(server.call('readCloudPushConfig', { ...ana, token: 'none' })).rejects.toThrow('not seated')
  })

  test('a batch is done as a whole or not at all', async () => {
    const { dm, ana } = await sit()
    const { revision } = await read(server, ana)
    // The first gift would pass by itself, but the second asks for 9999 of the 1200 that would be
    // left. Both the revision and the money must then stand as before, so the first is undone too.
    await expect(send(server, ana, [give(34), give(9999)])).rejects.toThrow('Insufficient funds')
    expect((await read(server, ana)).revision).toBe(revision)
    expect(await anasMoney(dm)).toBe(1234)
  })

  test('dice that fell badly can’t be taken back by what goes along with them', async () => {
    const { ana } = await sit()
    const [mine, asked] = ['ana', 'mira'].map((purseId) => ({ purseId, copper: 1, items: [] }))
    const offer = { kind: 'npc-barter-offer', npcId: 'mira', purseId: 'ana', give: mine, ask: asked, reply: 'persuade' }
    // A batch that fails is undone as a whole, so an action that fails after the offer could wipe
    // out a bad roll. The offer is therefore refused together with anything else, even a harmless
    // gift of 1, and staging it makes no difference.
    for (const how of [{}, { stage: true }])
      await expect(send(server, ana, [offer, give(1)], how)).rejects.toThrow('before bartering')
  })

  test('a flood of changes keeps to its room, and what gets through is done once', async () => {
    const [{ dm, ana }, other] = [await sit(), await sit()]
    // Not awaited yet, so that the gift in the other room is sent while these 120 are still under
    // way. allSettled keeps the refusals as results instead of throwing at the first.
    const flood = Promise.allSettled(Array.from({ length: 120 }, () => send(server, ana, [give(1)])))
    await send(server, other.ana, [give(1)])
    const answers = await flood
    const refused = answers.flatMap((one) => (one.status === 'rejected' ? [(one.reason as Error).message] : []))
    expect(refused.length).toBeGreaterThan(0)
    expect(new Set(refused)).toEqual(new Set(['The campaign is busy. Try again in a moment.']))
    // A refused gift must leave no trace and an accepted one must count once. If 20 of the 120
    // were refused, 1234 - 100 = 1134 would remain.
    expect(await anasMoney(dm)).toBe(1234 - (answers.length - refused.length))
  })

  test('whoever is behind is favoured by what earlier evenings brought, as the DM was shown', async () => {
    const { dm, ana } = await sit(true)
    const resolve = async (holdingId: string, favours: boolean) => {
      // Frozen, so that working out the totals and the expected result throws if it changes the
      // table by accident.
      const table = deepFreeze(await readWhole(server, dm))
      const quantity = table.holdings.find(({ id }) => id === holdingId)?.quantity ?? 0
      const request = { method: 'round-robin', lots: [{ holdingId, quantity }] } as const
      const favour = { basis: 'campaign' } as const
      const totals = favours ? { ...favour, totals: favourTotals(table, 'campaign', { presented: true }) } : undefined
      // The result is worked out from the table that the DM read and goes along with the request,
      // so the server can compare it with its own. The totals have to be the same on both sides
      // for that.
      const expected = resolutionExpect(table, request, totals)
      await send(server, dm, [{ kind: 'loot-resolve', ...request, ...(favours && { favour }), expect: expected }])
    }
    const want = (holdingId: string, purseId: string) => {
      return { kind: 'loot-claim', holdingId, purseId, choice: 'need', before: null }
    }
    const pool = ['ring', 'rope'].map((holdingId) => ({ kind: 'loot-pool-set', holdingId, pooled: true }))
    await send(server, dm, [{ kind: 'session', name: 'One', end: false }, ...pool])
    // Claims need no turn.
    await send(server, ana, [want('ring', 'ana')])
    // Only ana claims the ring, so it goes to her without any favour. It is what puts her ahead in
    // the next evening's totals.
    await resolve('ring', false)
    await send(server, dm, [{ kind: 'session', name: 'One', end: true }, want('rope', 'ana'), want('rope', 'ben')])
    // Both need the rope equally, so only the totals of the campaign can decide. Ana already has
    // the ring, ben is behind, and all 20 go to him.
    await resolve('rope', true)
    const ropes = (await tableOf(dm)).holdings.filter(({ name }) => name === 'Rope')
    expect(ropes.map(({ purseId, quantity }) => [purseId, quantity])).toContainEqual(['ben', 20])
  })

  test('turns go round; what waits for the end of one is kept, and done when it comes', async () => {
    const { dm, ana } = await sit(true)
    await expect(send(server, ana, [give(34)])).rejects.toThrow("It is the DM's turn.")
    // It is still the DM's turn, yet a message and a step of the own token go through, unlike the
    // gift before them.
    await send(server, ana, [say('Hurry'), step('ana-token', 2)])
    // An empty batch is enough to end a turn. The count goes from 0 to 1, and Kim follows the DM.
    const handed = await send(server, dm, [], { endTurn: true })
    expect([handed.who, handed.mine, handed.turn]).toEqual(['Kim', false, 1])
    await expect(send(server, dm, [step('ben-token', 5)])).rejects.toThrow("It is Kim's turn.")
    // A message needs no turn, so it is done at once even when staged, and the draft stays empty.
    expect((await send(server, dm, [say('Please')], { stage: true })).draft).toBe('[]')

    const stage = { stage: true }
    const staged = await send(server, ana, [give(34)], stage)
    // The second gift joins the first in the draft. The answer acknowledges both, since the server
    // now keeps them.
    const both = await send(server, ana, [give(200)], stage)
    expect([JSON.parse(staged.draft).length, JSON.parse(both.draft).length, both.acknowledged.length]).toEqual([
      1, 2, 2,
    ])
    // Staged gifts are reckoned with although the table doesn't show them yet: 1234 - 34 - 200
    // leaves 1000, one less than this asks for.
    await expect(send(server, ana, [give(1001)], stage)).rejects.toThrow('Insufficient funds')
    // The DM's seat comes first with nothing pending, then ana's with two. The others see how many
    // there are while the money on the table is still untouched.
    expect((await read(server, dm)).seats.map(({ pending }) => pending)).toEqual([0, 2])
    expect(await anasMoney(dm)).toBe(1234)

    const { seatId } = ana
    const pending = 'Kim has changes that wait for the end of the turn.'
    // Each of these calls would end the turn or the seat under the draft, so all are refused while
    // it holds something, whether they come from the DM or from ana herself.
    await expect(server.call('setCloudRoomMode', { ...dm, live: true })).rejects.toThrow(pending)
    await expect(server.call('closeCloudRoom', dm)).rejects.toThrow(pending)
    for (const action of ['kick', 'release'] as const)
      await expect(server.call('actOnCloudSeat', { ...dm, action, seatId })).rejects.toThrow(pending)
    await expect(server.call('actOnCloudSeat', { ...ana, action: 'leave' })).rejects.toThrow(pending)

    // A device that hasn't heard of the second one yet leaves nothing behind.
    const early = send(server, ana, JSON.parse(staged.draft), { endTurn: true })
    await expect(early).rejects.toThrow('The campaign is busy.')
    // The end of a turn sends the draft as the device knows it, and it has to match what the
    // server keeps. With both gifts in it the turn passes back to the DM as number 2, and 1234 -
    // 234 = 1000 is left.
    const ended = await send(server, ana, JSON.parse(both.draft), { endTurn: true })
    expect([ended.who, ended.draft, ended.turn]).toEqual(['Dungeon master', '[]', 2])
    expect(await anasMoney(dm)).toBe(1000)
  })

  test('of two players who share a name, the character tells whose turn it is', async () => {
    const { dm } = await sit(true)
    await join(server, dm, 'ben', { name: 'Kim' })
    // The name alone would fit both seats, so the name of the character is added.
    expect((await send(server, dm, [], { endTurn: true })).who).toBe('Kim (Ana)')
  })

  test('whoever has nobody to play any more gets no turn, and spends nothing of the party’s', async () => {
    const { dm, ana } = await sit(true)
    await join(server, dm, 'ben', { name: 'Lou' })
    // Gives ana's player the fund to spend from, so that losing it again further down can be seen.
    await server.call('actOnCloudSeat', { ...dm, action: 'permission', seatId: ana.seatId, allowParty: true })
    expect((await read(server, ana)).purseIds).toEqual(['ana', 'fund'])
    const before = await tableOf(dm)
    const purses = before.purses.map((purse) => (purse.id === 'ana' ? { ...purse, control: 'npc' as const } : purse))
    await send(server, dm, [diffToPatch(before, { ...before, purses })])
    // The permission from above was not taken back, yet the fund is gone: it counts only for a
    // player who has a character to play.
    expect((await read(server, ana)).purseIds).toEqual(['ana'])
    expect((await send(server, dm, [], { endTurn: true })).who).toBe('Lou')
  })

  test('a player who vanished blocks nobody, and loses nothing', async () => {
    const dm = await host(server, randomCampaign(), { turns: true })
    const token = await signUp(server, 'Kim')
    // Joins with an account, because what is recovered later is listed in the library of that
    // account.
    const ana = await join(server, dm, 'ana', {}, token)
    const ben = await join(server, dm, 'ben', { name: 'Lou' })
    await send(server, dm, [], { endTurn: true })
    await send(server, ana, [give(34)], { stage: true })
    // Pressed on two devices at once, it is the same turn.
    for (const device of [dm, dm]) expect((await server.call('skipCloudTurn', { ...device, turn: 1 })).who).toBe('Lou')
    // The skipped turn takes the staged gift out of the draft; it isn't done, but kept for
    // recovery, as the library shows below.
    expect((await read(server, ana)).draft).toBe('[]')
    // The DM steps in, and gives the turn back to whom it was taken from.
    await server.call('actOnCloudSeat', { ...dm, action: 'start', seatId: dm.seatId })
    // Lou was interrupted by the DM, so the turn returns to Lou instead of passing on to Kim.
    expect((await send(server, dm, [], { endTurn: true })).who).toBe('Lou')
    const { members } = (await server.ask('library', { token })).answer
    expect(members[0]?.has_recovery).toBe(true)
    const left = await server.call('actOnCloudSeat', { ...dm, action: 'ban', seatId: ben.seatId })
    // The turns were 0 for the DM, 1 for Kim, 2 for Lou, 3 for the DM who stepped in and 4 for Lou
    // again. Banning Lou in the middle of that one starts number 5. The second press of skip added
    // none.
    expect([left?.who, left?.turn]).toEqual(['Dungeon master', 5])
  })

  test('where a player leaves while the DM has their turn, the next one follows, and not the DM again', async () => {
    const dm = await host(server, randomCampaign(), { turns: true })
    await join(server, dm, 'ana', { name: 'Kim' })
    const leaving = [await join(server, dm, 'ben', { name: 'Lou' }), await join(server, dm, 'cleo', { name: 'Max' })]
    const act = (action: 'start' | 'release', { seatId }: TestSeat) =>
      server.call('actOnCloudSeat', { ...dm, action, seatId })
    const followers: unknown[] = []
    for (const player of leaving) {
      // The player gets the turn and the DM takes it away at once, so the DM would owe it to
      // someone who is then released.
      await act('start', player)
      await act('start', dm)
      await act('release', player)
      followers.push((await send(server, dm, [], { endTurn: true })).who)
    }
    // The round is Kim, Lou, Max. After Lou comes Max; after Max it starts over with Kim. The
    // place of the one who left has to be remembered for that.
    expect(followers).toEqual(['Max', 'Kim'])
  })

  test('turns pass over an account that the staff has restricted', async () => {
    const staff = await signUpOwner(server)
    const dm = await host(server, randomCampaign(), { turns: true })
    const { userId = '' } = await join(server, dm, 'ana', { name: 'Kim' }, await signUp(server, 'Kim'))
    await join(server, dm, 'ben', { name: 'Lou' })
    // The revision must fit the account's state: the ban is decided on 0 and moves it on, so the
    // restoring names 1.
    const decide = (action: 'ban' | 'restore', revision: number) => {
      const body = { id: userId, revision, action, reason: 'Because.', role: 'member', until: null }
      return server.ask('staff/action', { token: staff, body })
    }
    await decide('ban', 0)
    expect((await send(server, dm, [], { endTurn: true })).who).toBe('Lou')
    // Skipping Lou ends the round, as Kim is still banned, and the DM is next. Once restored, Kim
    // is back in the old place before Lou.
    expect((await server.call('skipCloudTurn', dm)).who).toBe('Dungeon master')
    await decide('restore', 1)
    expect((await send(server, dm, [], { endTurn: true })).who).toBe('Kim')
  })

  test('what was meant for the end of a turn is done at once when the DM has just ended all turns', async () => {
    const { dm, ana } = await sit()
    // The room has no turns, so there is no end to wait for. The gift is acknowledged and done in
    // one go, and 1234 - 34 = 1200 shows on the table.
    expect((await send(server, ana, [give(34)], { stage: true })).acknowledged).toHaveLength(1)
    expect(await anasMoney(dm)).toBe(1200)
  })

  test('a character whose sheet is open for editing can be changed by hand all the same', async () => {
    const { dm } = await sit()
    await send(server, dm, [{ kind: 'character-editing', purseId: 'ana', allowed: true }])
    // Read only after the switch was set, so that the patch starts from the table as it is now and
    // holds nothing but the new name.
    const before = await tableOf(dm)
    const purses = before.purses.map((purse) => (purse.id === 'ana' ? { ...purse, name: 'Anabel' } : purse))
    await send(server, dm, [diffToPatch(before, { ...before, purses })])
    expect((await tableOf(dm)).purses.find(({ id }) => id === 'ana')?.name).toBe('Anabel')
  })

  test('a campaign that is full only takes what makes it smaller', async () => {
    const { dm } = await sit()
    const before = await tableOf(dm)
    // Two of these articles make 3,000,000 characters and fit into the 4 MB; a third would make
    // 4,500,000.
    const article = (id: string) => ({ id, title: id, text: 'x'.repeat(1_500_000) })
    const full = { ...before, handouts: ['a', 'b'].map(article) }
    await send(server, dm, [diffToPatch(before, full)])
    const more = diffToPatch(full, { ...full, handouts: ['a', 'b', 'c'].map(article) })
    await expect(send(server, dm, [more])).rejects.toThrow('A shared campaign has space for 4 MB')
    // Passes by not being refused: the way back to the small table stays open.
    await send(server, dm, [diffToPatch(full, before)])
  })

  test('between sessions players look and the DM prepares', async () => {
    const { dm, ana } = await sit()
    // With keepOnline the room isn't gone but view-only: it can still be read, and the DM can
    // still change it.
    await server.call('closeCloudRoom', { ...dm, keepOnline: true })
    const ended = 'The session has ended. This room is view-only until the DM resumes play.'
    await expect(send(server, ana, [give(34)])).rejects.toThrow(ended)
    await expect(send(server, ana, [say('Hello?')])).rejects.toThrow(ended)
    // The same kind of gift that ana was just refused goes through for the DM, and ana can read
    // the result: 1234 - 34 = 1200.
    await send(server, dm, [give(34)])
    expect(money(await tableOf(ana), 'ana')).toBe(1200)
    const resumed = await server.call('setCloudRoomMode', { ...dm, live: true })
    // Resuming lifts view-only, names a play session and gives the room a new session id,
    // different from the one the DM joined with.
    expect([resumed.viewOnly, resumed.playSession === '', resumed.sessionId === dm.sessionId]).toEqual([
      false,
      false,
      false,
    ])
    // Ana plays on with the seat from before the break and doesn't have to join again.
    await send(server, ana, [give(34)])
  })
})
