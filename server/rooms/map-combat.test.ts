/*
 * Sets up a fight that the DM keeps as an encounter of the account and binds to a map of the room,
 * then checks what each seat learns of it and may do. `fight` does the set-up in a fixed order, as
 * the tokens and the binding need the id of the encounter. The tests then change the encounter
 * through the account and look at the room through its seats, so they cover the link between the
 * two. The last one uses the same table for pings, with a second server beside the first.
 */
import { describe, expect, onTestFinished, test, vi } from 'vitest'
import type { SentPath, SentTo } from '#contract/accounts/account-operations.ts'
import { canonicalJson } from '#model/base/canonical-json.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { type Combatant, newCustomEnemy } from '#model/records/encounters/combatant.ts'
import { type Encounter, newEncounter } from '#model/records/encounters/encounter.ts'
import { combatPresentationSchema } from '#model/records/world/combat-presentation.ts'
import { mapCombatHudSchema, mapCombatOrderSchema } from '#model/records/world/map-combat.ts'
import { mapGridSchema } from '#model/records/world/map-grid.ts'
import type { MapRecord } from '#model/records/world/map-record.ts'
import { type MapToken, mapTokenSchema } from '#model/records/world/map-token.ts'
import { tabletopSettingsSchema } from '#model/records/world/tabletop-settings.ts'
import { emptyWorld } from '#model/records/world/world-state.ts'
import { partyLayoutFingerprint } from '#model/rules/party/group-members.ts'
import { campaign, purse } from '#model/testing/campaign.ts'
import { Chance } from '#model/testing/random/chance.ts'
import { host, join, read, send, signUp, type TestSeat } from '../testing/play.ts'
import { runTestServer } from '../testing/run-test-server.ts'
import { startTestServer, testDatabases } from '../testing/test-server.ts'

const grid = mapGridSchema.parse({ columns: 10, rows: 10 })
/**
 * Corners are fractions of the map, so on ten columns this uncovers columns 0 to 4. A token in
 * column 3 is in the open, and one in column 8 is under the fog.
 */
const explored = { id: 'left', kind: 'rectangle', reveal: true, a: { x: 0, y: 0 }, b: { x: 0.5, y: 1 } }

/** Players know its left half. */
const field: MapRecord = {
  id: 'field',
  name: 'Field',
  image: '/art/map.webp',
  locationId: null,
  visible: true,
  anchors: [],
  markers: [],
  grid,
  tabletop: tabletopSettingsSchema.parse({ playerMovement: true, fog: { enabled: true, shapes: [explored] } }),
}
/**
 * Players can't open this one, which serves to check that asking about it gives nothing away.
 */
const lair: MapRecord = { ...field, id: 'lair', name: 'Lair', visible: false }

/**
 * The label equals the id of the character, so tests can expect the same word as a name in the
 * order and in refusals.
 */
const hero = (entityId: string, row: number) =>
  mapTokenSchema.parse({
    id: `${entityId}-token`,
    label: entityId,
    kind: 'character',
    entityId,
    column: 1,
    row,
    visibility: 'party',
  })

describe.each(testDatabases)('a fight on a map on %s', (database) => {
  const running = runTestServer(database)

  /** A DM and two players around a field, with an encounter that is played there. */
  async function fight(
    others: (encounterId: string) => MapToken[],
    body: Partial<Encounter>,
    { showPlayers = true } = {},
  ) {
    // This token belongs to the DM's account and is used for encounters. The seats that `host` and
    // `join` return have tokens of their own for the room.
    const { server } = running
    const token = await signUp(server)
    const purses = [purse(), purse({ id: 'ben', name: 'Ben' })]
    const world = { ...emptyWorld(), maps: [field, lair] }
    const dm = await host(server, campaign({ purses, journal: { world } }), { token })
    // Turns an answer other than 200 into an error with the server's message, so that a failed
    // step of the set-up stops the test at once.
    const ask = async <Path extends SentPath>(path: Path, sent: SentTo<Path>) => {
      const { status, answer } = await server.ask(path, { token, body: sent })
      if (status !== 200) throw new Error((answer as { error: string }).error)
      return answer
    }
    const encounter = { ...newEncounter(), ...body }
    const { id } = await ask('encounters/create', { code: dm.code, encounter })
    // Creating leaves the encounter at revision 0, and starting it makes that 1. This is why the
    // tests go on with revision 1.
    await ask('encounters/start', { id, revision: 0 })
    const binding = combatPresentationSchema.parse({
      id: 'fight',
      encounterId: id,
      encounterRevision: 0,
      mapId: 'field',
      mode: 'grid',
      phase: 'active',
      gridFingerprint: canonicalJson(grid),
      scaleConfirmed: true,
      showPlayers,
      returnMapId: 'field',
      returnCamera: { x: 0, y: 0, zoom: 1 },
    })
    // Both commands go in one turn, tokens first. `before: null` and `beforeSession: null` state
    // that no fight and no session were on the tabletop until now.
    await send(server, dm, [
      {
        kind: 'map-save',
        mapId: 'field',
        before: field,
        map: { ...field, tokens: [hero('ana', 1), hero('ben', 2), ...others(id)] },
      },
      { kind: 'map-combat-transition', before: null, binding, beforeSession: null },
    ])
    const ana = await join(server, dm, 'ana')
    const ben = await join(server, dm, 'ben')
    // A save has to name the encounter that it replaces, so this keeps the last one saved. Each
    // pass must also be given the current revision, which goes up by one with every save.
    let before = encounter
    const pass = async (activeId: string, revision: number) => {
      const next = { ...encounter, activeId }
      await ask('encounters/save', { id, revision, encounter: next, before })
      before = next
    }
    return { dm, ana, ben, ask, id, binding, pass }
  }
  const about = async ({ code, token }: TestSeat, mapId = 'field') => ({
    order: await running.server.call('readMapCombatOrder', { code, token, mapId }),
    hud: await running.server.call('readMapCombatPresentation', { code, token, mapId }),
  })
  /** Whether a player's books are closed for a fight. */
  const isFighting = async (seat: TestSeat) => {
    // The poll names the revision just read, so it answers "unchanged" without the room. It must
    // still carry the same flag, because an encounter can start or end without a new revision of
    // the room.
    const { revision, encounterActive } = await read(running.server, seat)
    const poll = { ...seat, knownRevision: revision, knownSeatId: seat.seatId }
    expect(await running.server.call('pollCloudRoom', poll)).toMatchObject({ unchanged: true, encounterActive })
    return encounterActive
  }
  // `row` and `column` are where the token stands now, and it goes one column to the right. The
  // place before has to be right: after a step from column 1, the next one starts at 2.
  const step = (seat: TestSeat, tokenId: string, row: number, column: number) =>
    send(running.server, seat, [
      {
        kind: 'map-token-move',
        mapId: 'field',
        moves: [{ tokenId, before: { column, row }, after: { column: column + 1, row } }],
      },
    ])

  test('players hear only of whom they see, by the token’s name, and how they themselves fare', async () => {
    // Each seed gives the same fight again, so a failure can be repeated.
    for (let seed = 1; seed <= 6; seed += 1) {
      const chance = new Chance(seed)
      const creatures = Array.from({ length: 12 }, (_, index) => {
        // A third of the creatures are hidden by the DM and, independently, a third stand under
        // the fog. Either is enough to make one "lurking", so about four in nine are seen.
        const [isHidden, isCovered] = [chance.below(3) === 0, chance.below(3) === 0]
        const name = `${isHidden || isCovered ? 'lurking' : 'seen'}-${index}`
        const place = { column: isCovered ? 8 : 3, row: index % 10, visibility: isHidden ? 'dm' : 'party' }
        return { combatantId: `c-${index}`, name, place }
      })
      // The combatants' own names and the numbers from 7000 on appear nowhere else, so a leak is
      // easy to find in the text. Ana has index 12, and thus 7012 of 7512 hit points. "nowhere"
      // fights without a token.
      const combatants = [...creatures.map(({ combatantId }) => combatantId), 'ana', 'ben', 'nowhere'].map(
        (id, index): Combatant => ({
          ...newCustomEnemy(id),
          name: `Doppelganger ${index}`,
          initiative: 20 - index,
          hp: 7000 + index,
          maxHp: 7500 + index,
        }),
      )
      // The comparison ignores its arguments and draws -1, 0 or 1, which mixes the list. The order
      // told to players must be that of the list, not one worked out again from initiative.
      const ordered = combatants.toSorted(() => chance.below(3) - 1)
      // The one who acts may be lurking. Then no entry that Ana gets is active, and nothing hints
      // at who it is.
      const active = chance.pick(ordered)?.id ?? ''
      const { ana, dm } = await fight(
        (encounterId) =>
          creatures.map(({ name, place, combatantId }) =>
            mapTokenSchema.parse({
              id: `token-${name}`,
              label: name,
              kind: 'creature',
              encounterId,
              combatantId,
              ...place,
            }),
          ),
        { combatants: ordered, activeId: active },
      )
      const { order, hud } = await about(ana)
      const { entries } = mapCombatOrderSchema.parse(order)
      mapCombatHudSchema.parse(hud)
      // Goes through the list as the DM has it and leaves out whoever Ana can't see. Ana and Ben
      // aren't among the creatures, so their ids stand for their labels.
      const seen = ordered.flatMap(({ id }) => {
        const name = creatures.find(({ combatantId }) => combatantId === id)?.name ?? id
        return name.startsWith('lurking') || name === 'nowhere' ? [] : { name, active: id === active }
      })
      expect(entries.map(({ label, active: acts }) => ({ name: label, active: acts }))).toEqual(seen)
      const own = combatants.find(({ id }) => id === 'ana')
      const told = JSON.stringify({ order, hud })
      expect(told).not.toMatch(/lurking|Doppelganger|nowhere/)
      // Exactly two such numbers may appear, her current and her highest hit points in this order.
      // Ben's 7013 would already be one too many.
      expect(told.match(/7\d{3}/g)).toEqual([`${own?.hp}`, `${own?.maxHp}`])
      // The room itself must keep quiet, too: tokens that she sees don't say that they are
      // creatures or which combatant they stand for.
      expect(JSON.stringify(await read(running.server, ana))).not.toMatch(/lurking|Doppelganger|combatantId|creature/)
      expect((await about(dm)).order).toMatchObject({ status: 'active' })
    }
  })

  test('players hear nothing of a fight that isn’t shown to them, nor of maps that they can’t open', async () => {
    const { ana, dm, ask, id } = await fight(() => [], { combatants: [newCustomEnemy('ana')] }, { showPlayers: false })
    expect(await about(ana)).toEqual({ order: null, hud: null })
    // A hidden fight and a closed map give the same answer, so the answer doesn't tell one from
    // the other.
    expect(await about(ana, 'lair')).toEqual({ order: null, hud: null })
    expect(await isFighting(ana)).toBe(false)
    expect((await about(dm)).hud).toMatchObject({ mapId: 'field', round: 1 })
    // A refusal would tell them.
    await step(ana, 'ana-token', 1, 1)

    // Any other one is theirs, also once this one is over.
    const next = await ask('encounters/create', { code: dm.code, encounter: newEncounter() })
    // This encounter isn't bound to a map, so no setting hides it, and it closes the books
    // although the first one didn't.
    await ask('encounters/start', { id: next.id, revision: 0 })
    expect(await isFighting(ana)).toBe(true)
    await ask('encounters/conclude', { id, revision: 1 })
    expect(await isFighting(ana)).toBe(true)
    await ask('encounters/conclude', { id: next.id, revision: 1 })
    expect(await isFighting(ana)).toBe(false)
  })

  test('a page from before an update gets an order that it can read', async () => {
    const dead = (encounterId: string) =>
      mapTokenSchema.parse({ ...hero('orc', 3), kind: 'creature', encounterId, combatantId: 'orc' })
    // With no hit points left the orc counts as fallen.
    const combatants = [newCustomEnemy('ana'), { ...newCustomEnemy('orc'), hp: 0 }]
    const { ana } = await fight((encounterId) => [dead(encounterId)], { combatants })
    // The field is left out unless the request asks for it, since an older page may not accept a
    // field that it doesn't know.
    expect((await about(ana)).order).not.toHaveProperty('fallen')
    const { code, token } = ana
    const asked = { code, token, mapId: 'field', fallen: true } as const
    expect((await running.server.call('readMapCombatOrder', asked))?.fallen).toEqual(['orc-token'])
  })

  test('once it is over, players may look things up again, though the map still shows it', async () => {
    const { ana, ask, id } = await fight(() => [], { combatants: [newCustomEnemy('ana')] })
    expect(await isFighting(ana)).toBe(true)
    // The binding stays on the map. The flag therefore has to follow the encounter, not the map.
    await ask('encounters/conclude', { id, revision: 1 })
    expect(await isFighting(ana)).toBe(false)
  })

  test('who acts moves, and nobody else', async () => {
    // The assassin has a turn but no token, for the case in which the one who acts can't be named.
    const { ana, ben, dm, pass, ask, id, binding } = await fight(() => [], {
      combatants: ['ana', 'ben', 'assassin'].map(newCustomEnemy),
      activeId: 'ana',
    })
    const { server } = running
    await step(ana, 'ana-token', 1, 1)
    await expect(step(ben, 'ben-token', 2, 1)).rejects.toThrow('Not your turn — ana is acting.')
    await pass('assassin', 1)
    // Ana is at column 2 after her first step. The refusal says that somebody acts, but not who,
    // as nothing on the map shows the assassin.
    await expect(step(ana, 'ana-token', 1, 2)).rejects.toThrow('Not your turn — another combatant is acting.')
    // The DM isn't bound to the order, and takes Ana's token from column 2 to 3 during the
    // assassin's turn.
    await step(dm, 'ana-token', 1, 2)
    await pass('ben', 2)
    await step(ben, 'ben-token', 2, 1)
    // Starting made the revision 1 and the two passes made it 3. Once the encounter is concluded,
    // Ben may move again while the binding is still there.
    await ask('encounters/conclude', { id, revision: 3 })
    expect((await about(ben)).order?.status).toBe('concluded')
    await step(ben, 'ben-token', 2, 2)

    // What the DM keeps elsewhere, this room can't follow.
    const { journal } = (await read(server, dm)).table
    const end = {
      kind: 'map-combat-transition',
      before: binding,
      binding: null,
      beforeSession: journal?.world?.tabletop,
    }
    await send(server, dm, [end])
    // Ending the fight changed the session on the tabletop, so it is read again. The next
    // transition has to name the session as it is now.
    const after = (await read(server, dm)).table.journal?.world?.tabletop
    // No encounter in the database has this id. Players are then refused, because nobody can tell
    // whose turn it is; letting them all move would be the wrong guess.
    const elsewhere = { ...binding, id: 'next', encounterId: 'local-1' }
    await send(server, dm, [{ ...end, before: null, binding: elsewhere, beforeSession: after }])
    await expect(step(ana, 'ana-token', 1, 3)).rejects.toThrow('The turn order is unavailable — ask the DM.')
  })

  test('a ping is told for five seconds to whoever may open its map, on every server', async () => {
    const { server } = running
    // Ben asks this second server throughout, and the others ask the first. A ping kept in the
    // memory of one server would fail to reach the other.
    const other = await startTestServer(database, server.settings)
    onTestFinished(() => other.close())
    const { ana, ben, dm } = await fight(() => [], {})
    const signals = ({ code, token }: TestSeat, mapId: string, id?: string) => {
      // Without an id the request only reads, and leaves no ping behind.
      const ping = id === undefined ? undefined : ({ id, mapId, x: 0.25, y: 1, color: 'violet' } as const)
      const asked = token === ben.token ? other : server
      return asked.call('requestCloudMapSignals', { code, token, mapId, ping })
    }
    const ids = async (seat: TestSeat, mapId = 'field') => (await signals(seat, mapId)).pings.map(({ id }) => id)
    const { pings, serverNow } = await signals(ana, 'field', 'here')
    const times = { createdAt: serverNow, expiresAt: serverNow + 5000 }
    const here = { id: 'here', mapId: 'field', x: 0.25, y: 1, color: 'violet', seatId: ana.seatId, ...times }
    expect(pings).toEqual([here])
    // Under an id that is taken, nobody's place is shown instead.
    expect((await signals(ben, 'field', 'here')).pings).toEqual([here])

    await signals(dm, 'lair', 'secret')
    // Reading a closed map gives Ben an empty list, while placing a ping there is refused
    // outright. The DM's ping in the lair doesn't turn up on the field, either.
    expect([await ids(dm, 'lair'), await ids(ben, 'lair'), await ids(dm)]).toEqual([['secret'], [], ['here']])
    await expect(signals(ana, 'lair', 'guess')).rejects.toThrow('This map is unavailable.')

    // A group that keeps its ways to itself shows things to those who stand there, too.
    const shore = { ...field, id: 'shore', tokens: [hero('ben', 2)] }
    // Ben alone forms a hidden group. His ping on the shore reaches him and the DM but not Ana,
    // whereas his ping on the field, where her token stands, does reach her.
    const watch = { id: 'watch', name: 'Watch', colour: 'blue', locationId: null, memberIds: ['ben'], hidden: true }
    const layout = partyLayoutFingerprint((await read(server, dm)).table as CampaignTable)
    await send(server, dm, [
      { kind: 'map-save', mapId: 'shore', before: null, map: shore },
      { kind: 'party-split', before: layout, groups: [watch] },
    ])
    await signals(ben, 'shore', 'hush')
    await signals(ben, 'field', 'look')
    expect([await ids(ben, 'shore'), await ids(dm, 'shore'), await ids(ana, 'shore')]).toEqual([['hush'], ['hush'], []])
    expect(await ids(ana)).toEqual(['here', 'look'])

    onTestFinished(() => void vi.useRealTimers())
    for (let count = 0; count < 21; count += 1) {
      // One millisecond between the pings gives them a clear order. The whole loop takes 21 of
      // them, so Ana's ping isn't over yet.
      vi.setSystemTime(Date.now() + 1)
      await signals(ben, 'field', `ben-${count}`)
    }
    // A seat keeps its 20 latest pings: "look" and "ben-0" made room for later ones. Ana's own
    // isn't counted among Ben's.
    expect(await ids(ana)).toEqual(['here', ...Array.from({ length: 20 }, (_, index) => `ben-${index + 1}`)])
    // Five seconds after the last ping even the newest has run out, with no request needed to
    // remove it.
    vi.setSystemTime(Date.now() + 5000)
    expect(await ids(ana)).toEqual([])

    // The room stays readable after this, but a ping counts as play and is refused.
    await server.call('closeCloudRoom', { ...dm, keepOnline: true })
    await expect(signals(ana, 'field', 'late')).rejects.toThrow('view-only')
  })
})
