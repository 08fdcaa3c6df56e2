/*
 * Plays encounters through the HTTP operations, on each test database, with two servers that share
 * the same settings and so the same data. `sit` sets up a campaign with a DM, a seated player and
 * an outsider; the tests then send requests as these people, some of them twice or from both
 * servers at once. What they check most closely are the revisions of room and encounter, who is
 * refused, and that a repeated request has one effect.
 */
import { randomUUID } from 'node:crypto'
import { afterAll, beforeAll, describe, expect, test } from 'vitest'
import type { SentPath, SentTo } from '#contract/accounts/account-operations.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { blankCharacterSheet } from '#model/records/characters/blank-sheet.ts'
import { newCustomEnemy } from '#model/records/encounters/combatant.ts'
import type { EncounterXpRequest } from '#model/records/encounters/encounter-xp-request.ts'
import { newLootRow } from '#model/records/encounters/encounter-loot.ts'
import { type Encounter, newEncounter } from '#model/records/encounters/encounter.ts'
import { planCoinSplit } from '#model/rules/splits/plan-coin-split.ts'
import { campaign, purse } from '#model/testing/campaign.ts'
import { host, join, read, send, signUp, type TestSeat } from '../../testing/play.ts'
import { startTestServer, testDatabases, type TestServer } from '../../testing/test-server.ts'

const ambush: Encounter = { ...newEncounter(), name: 'Ambush' }
/**
 * This and the next two are parts of refusals: `toThrow` with a string looks for it anywhere in
 * the message.
 */
const nobodys = 'neither in your account nor in your campaigns'
const closed = 'Reopen this campaign before changing its encounters.'
const changedElsewhere = 'Encounter changed in another tab.'

describe.each(testDatabases)('encounters on %s', (database) => {
  let server: TestServer
  let other: TestServer
  beforeAll(async () => {
    server = await startTestServer(database)
    // Started with the first server's settings, so it reads what the first one wrote.
    other = await startTestServer(database, server.settings)
  })
  afterAll(async () => {
    await other.close()
    await server.close()
  })

  /** Asks for somebody; a refusal throws its sentence. */
  const asker = (token: string, at = server) =>
    async function ask<Path extends SentPath>(path: Path, body: SentTo<Path>) {
      const { status, answer } = await at.ask(path, { token, body })
      // Turns a refusal into a rejected promise, so the tests can match its sentence with
      // `rejects.toThrow`.
      if (status !== 200) throw new Error((answer as { error: string }).error)
      return answer
    }
  const listOf = async (token: string) => (await server.ask('encounters', { token })).answer

  /** A DM with a campaign, a player at the table, and somebody else. */
  const sit = async ({ turns = false } = {}) => {
    const tokens = { dm: await signUp(server), kim: await signUp(server, 'Kim'), eve: await signUp(server, 'Eve') }
    const sheet = { ...blankCharacterSheet(), hp: 22, maxHp: 24 }
    // Both purses start without coins, so what Ana holds after an award comes from the loot alone.
    const purses = [purse({ copper: 0, sheet }), purse({ id: 'ben', name: 'Ben', copper: 0 })]
    const seat = await host(server, campaign({ purses }), { token: tokens.dm, turns })
    // Kim takes the seat of Ana's purse. Eve signs up but never joins, which makes her the
    // outsider.
    const player = await join(server, seat, 'ana', {}, tokens.kim)
    return { tokens, seat, player, code: seat.code, dm: asker(tokens.dm) }
  }
  /** An encounter whose loot waits to be handed out. */
  const review = async (dm: ReturnType<typeof asker>, code: string, body: Partial<Encounter>) => {
    // Creating gives revision 0 and concluding makes it 1, which is why the awards below name
    // revision 1.
    const { id } = await dm('encounters/create', { code, encounter: { ...ambush, ...body } })
    return (await dm('encounters/conclude', { id, revision: 0 })).id
  }
  const fighting = async (seat: TestSeat) => {
    const { revision, encounterActive } = await read(server, seat)
    // Polls with the revision just read, so the room must answer that it is unchanged and still
    // tell whether a fight is on. A player's device would otherwise miss a fight that starts
    // without a new room revision.
    const poll = { ...seat, knownRevision: revision, knownSeatId: seat.seatId }
    expect(await server.call('pollCloudRoom', poll)).toMatchObject({ unchanged: true, encounterActive })
    return encounterActive
  }

  test('a campaign’s encounters are its DM’s alone, an account’s own nobody else’s', async () => {
    const { tokens, code, dm } = await sit()
    for (const place of ['personal', code]) {
      const create = { code: place, id: randomUUID(), encounter: ambush }
      const { id } = await dm('encounters/create', create)
      // The same request again finds the encounter that the first one made, rather than making a
      // second.
      expect(await dm('encounters/create', create)).toEqual({ id })
      // From a device that took it home.
      expect(await dm('encounters/create', { ...create, id })).toEqual({ id })
      // The same id with another body is no repeat, and is refused instead of answered with the id
      // of the old one.
      await expect(dm('encounters/create', { ...create, encounter: newEncounter() })).rejects.toThrow(
        'Another encounter',
      )
      expect(await dm('encounters/detail', { id })).toMatchObject({ code: place, body: ambush, revision: 0 })
      // Kim has a seat in the campaign and Eve has none, yet both get the same answer: a player
      // learns no more about the DM's encounters than a stranger does.
      for (const token of [tokens.kim, tokens.eve]) {
        const stranger = asker(token)
        await expect(stranger('encounters/detail', { id })).rejects.toThrow(nobodys)
        await expect(stranger('encounters/log', { id })).rejects.toThrow(nobodys)
        await expect(stranger('encounters/save', { id, revision: 0, encounter: ambush })).rejects.toThrow(nobodys)
        await expect(stranger('encounters/remove', { id })).rejects.toThrow(nobodys)
        // Always aimed at the campaign, even in the round for the personal place, since anybody
        // may create encounters in their own account.
        await expect(stranger('encounters/create', { ...create, code })).rejects.toThrow('no seat in this campaign')
      }
    }
    const { campaigns, encounters } = await listOf(tokens.dm)
    expect(campaigns.map((place) => place.code)).toEqual(['personal', code])
    // Last changed comes first, so the campaign's encounter, created in the second round, leads
    // the list.
    expect(encounters.map((row) => [row.code, row.name])).toEqual([
      [code, 'Ambush'],
      ['personal', 'Ambush'],
    ])
    // A seat as a player does not make the campaign a place where Kim can keep encounters.
    expect(await listOf(tokens.kim)).toMatchObject({ campaigns: [{ code: 'personal' }], encounters: [] })
    await dm('encounters/remove', { id: encounters[0]?.id ?? '' })
    expect((await listOf(tokens.dm)).encounters).toHaveLength(1)
  })

  test('it is played from two servers, and the table hears that a fight is on', async () => {
    const { seat, player, tokens, code, dm } = await sit()
    // Two servers in one process can't write the embedded database at once: each would wait for the other.
    const atOnce = asker(tokens.dm, database === 'postgres' ? other : server)
    const elsewhere = asker(tokens.dm, other)
    // A combatant for the character at the table; its hit points are expected to come from the
    // sheet once the fight starts.
    const ana = { ...newCustomEnemy('ana'), joinedAs: 'New character' }
    const { id } = await dm('encounters/create', { code, encounter: { ...ambush, combatants: [ana] } })
    expect(await fighting(player)).toBe(false)
    // Kept to show further down that starting a fight leaves the room's own revision alone.
    const { revision } = await read(server, seat)
    await dm('encounters/start', { id, revision: 0 })
    expect(await fighting(player)).toBe(true)
    expect((await read(server, seat)).revision).toBe(revision)
    // The 22 of 24 hit points are those that `sit` wrote on Ana's sheet.
    expect((await dm('encounters/detail', { id })).body.combatants).toMatchObject([{ hp: 22, maxHp: 24 }])

    // Both began from the same revision: one is merged, and the other has nothing to merge by.
    await elsewhere('encounters/save', { id, revision: 1, encounter: { ...ambush, round: 2 } })
    const mine = { ...ambush, notes: 'At the ford' }
    // The encounter is at revision 2 by now: 0 when created, 1 when started, 2 after the save from
    // the other server. This save names 1 and brings no `before`, so it is refused.
    await expect(dm('encounters/save', { id, revision: 1, encounter: mine })).rejects.toThrow(changedElsewhere)
    // With `before` the server can tell what this save changed: the notes, but not the round. The
    // merged body therefore keeps round 2 from the other save along with the new notes.
    const save = { id, revision: 1, encounter: mine, before: ambush, requestKey: randomUUID() }
    // The second sending has the same key and changes nothing, so the encounter ends at revision 3
    // and not at 4.
    for (const ask of [dm, elsewhere]) await ask('encounters/save', save)
    expect((await dm('encounters/detail', { id })).body).toMatchObject({ round: 2, notes: 'At the ford' })

    const roll = { id, revision: 3, requestKey: randomUUID() }
    // One key sent twice at once must give one roll, down to its number and time.
    const rolls = await Promise.all([dm('encounters/roll', roll), atOnce('encounters/roll', roll)])
    expect(rolls[0]).toEqual(rolls[1])
    // A new key is a new roll, which gets number 2; the log lists it first.
    await dm('encounters/roll', { ...roll, requestKey: randomUUID() })
    expect((await dm('encounters/log', { id })).rolls.map(({ seq }) => seq)).toEqual([2, 1])
    // `before` leaves out the number it names: 2 gives just roll 1.
    expect((await dm('encounters/log', { id, before: 2 })).rolls).toEqual([rolls[0]])
    // Still revision 3, as rolling does not make a new one.
    await dm('encounters/conclude', { id, revision: 3 })
    expect(await fighting(player)).toBe(false)
  })

  test('a closed campaign’s encounters can be read, and nothing more', async () => {
    const { seat, tokens, code, dm } = await sit()
    const { id } = await dm('encounters/create', { code, encounter: ambush })
    await server.call('closeCloudRoom', seat)
    expect(await dm('encounters/detail', { id })).toMatchObject({ readOnly: true, body: ambush })
    expect((await listOf(tokens.dm)).campaigns).toMatchObject([{ code: 'personal' }, { code, closed: true }])
    // Kept as functions, so each request starts in the loop when its refusal is awaited; promises
    // made here would reject with nobody listening.
    const changes = [
      () => dm('encounters/create', { code }),
      () => dm('encounters/save', { id, revision: 0, encounter: ambush }),
      () => dm('encounters/roll', { id, revision: 0, requestKey: randomUUID() }),
      () => dm('encounters/remove', { id }),
    ]
    for (const change of changes) await expect(change()).rejects.toThrow(closed)
  })

  test('a year of fights leaves room for the next one', async () => {
    const { code, dm } = await sit()
    const create = () => dm('encounters/create', { code, encounter: ambush })
    // Makes 201 encounters in one campaign; the next one must still be accepted.
    for (let fight = 0; fight < 201; fight += 1) await create()
    expect(await create()).toEqual({ id: expect.any(String) })
  })

  test('two DMs who transfer the loot at once hand it out once, and both read the same receipt', async () => {
    const { seat, player, tokens, code, dm } = await sit()
    const atOnce = asker(tokens.dm, database === 'postgres' ? other : server)
    // The DM knows the wand by its real name, the players as a stick. The real name must not turn
    // up in what Ana's player reads.
    const loot = [{ ...newLootRow('wand'), name: 'Wand of Doom', purseId: 'ben', unidentified: { name: 'Stick' } }]
    const id = await review(dm, code, { coins: { ...newEncounter().coins, gp: 3 }, coinPurseId: 'ana', loot })
    await read(server, seat)
    const before = await read(server, player)
    // A device that plays another campaign at the moment plans the split from what comes along.
    const { splitTable, xpMode } = await dm('encounters/detail', { id })
    // 301 copper between two makes 150 each, and the one left over goes to Ana.
    const shared = { copper: 301, recipientIds: ['ana', 'ben'], sourceId: null, rule: 'rotate' } as const
    const plan = planCoinSplit({ ...campaign({}), ...splitTable }, shared, { actor: 'dm' })
    expect([plan.share, plan.remainderTo, xpMode]).toEqual([150, 'ana', 'xp'])
    const award = { id, revision: 1 }
    const answers = await Promise.all([dm('encounters/award', award), atOnce('encounters/award', award)])
    // Either request may win, so the answers are sorted: exactly one of them did the work.
    expect(answers.map(({ duplicate }) => duplicate).toSorted()).toEqual([false, true])
    expect(answers[0].award).toEqual(answers[1].award)
    const after = await read(server, player)
    // Two requests moved the room on by a single revision, so the loot was handed out once.
    expect(after.revision).toBe(before.revision + 1)
    // Read as the DM from the other server, to show that the award reached the database.
    const { purses, holdings } = (await read(other, seat)).table as CampaignTable
    expect(purses.find((owner) => owner.id === 'ana')?.coins.gp).toBe(3)
    expect(holdings.map(({ purseId, name }) => [purseId, name])).toEqual([['ben', 'Wand of Doom']])
    expect(JSON.stringify(after)).not.toContain('Doom')

    const xp: EncounterXpRequest = { unit: 'xp', purseIds: ['ana', 'ben'], total: 100 }
    const given = await Promise.all([dm('encounters/award-xp', { id, xp }), atOnce('encounters/award-xp', { id, xp })])
    expect(given.map(({ duplicate }) => duplicate).toSorted()).toEqual([false, true])
    // The loot took the encounter from revision 1 to 2, and the experience left it there. The room
    // counts both awards, hence the + 2 below.
    expect(await dm('encounters/detail', { id })).toMatchObject({
      status: 'awarded',
      revision: 2,
      award: given[0].award,
    })
    expect((await read(server, player)).revision).toBe(before.revision + 2)
  })

  test('nothing is handed out amid somebody’s turn, to nobody, or from outside of a campaign', async () => {
    const { seat, player, code, dm } = await sit({ turns: true })
    const coins = { ...newEncounter().coins, gp: 3 }
    const id = await review(dm, code, { coins, coinPurseId: 'ana' })
    // A function, as the same award is tried at several stages: with a staged draft, during the
    // player's turn, and once the turn is back.
    const award = () => dm('encounters/award', { id, revision: 1 })
    await send(server, seat, [{ kind: 'portrait', purseId: 'ana', portrait: '/art/hero.webp' }], { stage: true })
    await expect(award()).rejects.toThrow('Submit or discard pending campaign turns before transferring loot.')
    await server.call('actOnCloudSeat', { ...seat, action: 'discard', seatId: seat.seatId })
    await send(server, seat, [], { endTurn: true })
    await expect(award()).rejects.toThrow('Return the campaign turn to the DM before transferring loot.')
    // The turn is still with the player here, but the unknown purse is refused first, because the
    // award is worked out before the turn is checked.
    const lost = await review(dm, code, { coins, coinPurseId: 'gone' })
    await expect(dm('encounters/award', { id: lost, revision: 1 })).rejects.toThrow('Choose an existing recipient')
    const own = await review(dm, 'personal', { coins, coinPurseId: 'ana' })
    await expect(dm('encounters/award', { id: own, revision: 1 })).rejects.toThrow('Account-only drafts')
    // None of the refusals left a trace: the same status and revision, and no receipt.
    expect(await dm('encounters/detail', { id })).toMatchObject({ status: 'review', award: null, revision: 1 })
    // Hands the turn back to the DM, after which the award that was refused twice goes through.
    await send(server, player, [], { endTurn: true })
    expect(await award()).toMatchObject({ duplicate: false })
  })
})
