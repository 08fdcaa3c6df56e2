/*
 * Plays fights on a map called Bridge with the device's storage, a router and the rendered
 * components, and checks what the DM and players read and what is stored. openBridge writes a
 * campaign whose combat names the given encounter and draws the status, the panel and the notifier
 * together; the DM's tests create that encounter first, as they need its id. Tests for players go
 * through playAna, which answers for the room by a stubbed fetch. Storage, seat, room link and
 * toasts are shared, and are therefore reset around each test.
 */
import { createMemoryHistory, createRootRoute, createRouter, RouterProvider } from '@tanstack/react-router'
import { act, createEvent, fireEvent, render, screen, waitFor, within } from '@testing-library/react'
import { toast } from '#platform/toasts.ts'
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { serverFunctionPath } from '#contract/call-server.ts'
import { createEncounter } from '#ledger/encounters/create-encounter.ts'
import { encounterRequest } from '#ledger/encounters/encounter-request.ts'
import { followCampaign, showNewest } from '#ledger/snapshot.ts'
import { useSeat, useTable } from '#ledger/use-ledger.ts'
import { canonicalJson } from '#model/base/canonical-json.ts'
import { refuse } from '#model/base/refusal.ts'
import { newCustomEnemy } from '#model/records/encounters/combatant.ts'
import { newEncounter } from '#model/records/encounters/encounter.ts'
import type { MapToken } from '#model/records/world/map-token.ts'
import { tabletopSessionSchema } from '#model/records/world/tabletop-session.ts'
import { readWorld, type WorldState } from '#model/records/world/world-state.ts'
import { campaign, combatOn, mapRecord, purse } from '#model/testing/campaign.ts'
import { unhurried } from '#platform/testing/unhurried.ts'
import { PreferencesProvider } from '#platform/preferences/preferences-provider.tsx'
import { changeCampaign, readCampaign } from '#storage/db/change-table.ts'
import { saveRoomSeat } from '#storage/device/room/room-seat.ts'
import { defaultSeat, setSeat } from '#storage/device/seat.ts'
import { ensureDeviceCampaignReady } from '#storage/ops/seed-campaign.ts'
import { setRoomLink } from '#storage/state/room-link.ts'
import { emptyDevice } from '#storage/testing/empty-device.ts'
import { MapCombatStatus, TurnStrip } from './combat-status.tsx'
import { addTokensToInitiative, changeSides, removeTokensFromCombat } from './initiative-changes.ts'
import { InitiativePanel } from './initiative-panel.tsx'
import { TurnNotifier } from './turn-notifier.tsx'
import { useMapFight } from './use-map-fight.ts'

beforeEach(emptyDevice)
// These would outlast a test: a toast still open could satisfy told in the next one, and a
// player's seat or a room link would change who is looking.
afterEach(() => {
  toast.dismiss()
  setSeat(defaultSeat)
  setRoomLink()
})

/**
 * The fields come last and win over the defaults. All tokens stand in row 1, so those of one map
 * need different columns.
 */
const token = (id: string, column: number, fields: object = {}) => ({
  id,
  label: id,
  kind: 'other',
  column,
  row: 1,
  visibility: 'party',
  ...fields,
})

const face = '/art/ana.webp'

/** A bridge on which an encounter is played, with all that tells of it. */
async function openBridge(encounterId: string, shownMapId?: string) {
  // Tests pick these by place: slice(0, 2) is Ana and the orc, slice(3) is whatever was placed
  // since. The spy is labelled “orc 2”, the very name that a second orc would be given.
  const map = mapRecord('bridge', {
    name: 'Bridge',
    grid: { columns: 10, rows: 10 },
    tokens: [
      token('ana-token', 1, { kind: 'character', entityId: 'ana', label: 'Ana' }),
      token('orc', 2),
      token('spy', 3, { label: 'orc 2' }),
    ],
  })
  const combat = combatOn('bridge', encounterId)
  // Combat and presentation name the same map, so players see the fight until a test clears one of
  // them.
  const tabletop = tabletopSessionSchema.parse({ presentation: { id: combat.id, mapId: 'bridge', mode: 'theatre' } })
  await ensureDeviceCampaignReady()
  const world = { ...readWorld(undefined), maps: [map], combat, tabletop }
  await changeCampaign(() => campaign({ purses: [purse({ portrait: face })], journal: { world } }))
  // Registered at once, so that the following ends even if an expectation fails later.
  onTestFinished(followCampaign())
  function Bridge() {
    const table = useTable()
    return table && <Fight table={table} />
  }
  function Fight({ table }: { table: Parameters<typeof useMapFight>[1] }) {
    const seat = useSeat()
    // The first stored map is drawn, not the one built above, so that changes show. A test that
    // puts another map in front thereby looks at that one.
    const shown = readWorld(table.journal.world).maps[0] ?? map
    const fight = useMapFight(shown, table, seat)
    const { movement, order } = fight
    return (
      <>
        {movement.combat && order ? (
          <TurnStrip map={shown} movement={movement} order={order} speedFeet={30} />
        ) : (
          <MapCombatStatus map={shown} fight={fight} />
        )}
        <InitiativePanel
          map={shown}
          table={table}
          isDm={seat.role === 'dm'}
          fight={fight}
          openControls={() => {}}
          onClose={() => {}}
        />
        <TurnNotifier {...(shownMapId && { shownMapId })} />
      </>
    )
  }
  // At “/”, the notifier takes the fight's map for out of sight and tells of turns. With a
  // shownMapId it compares ids instead, so “cellar” is elsewhere, too, although the path is /maps.
  const history = createMemoryHistory({ initialEntries: [shownMapId ? '/maps' : '/'] })
  const router = createRouter({ routeTree: createRootRoute({ component: Bridge }), history })
  render(<RouterProvider router={router as never} />, { wrapper: PreferencesProvider })
  // Reads the campaign again at each call, so it tells what was saved and not what is drawn. It
  // means the bridge's tokens as long as the bridge is the first map.
  return { map, stored: async () => readWorld((await readCampaign()).journal.world).maps[0]?.tokens ?? [] }
}

/**
 * Changes the world past the components, as another device might. The callback gives only the
 * fields to replace, and showNewest then brings them to the screen.
 */
async function change(next: (world: WorldState) => Partial<WorldState>) {
  await act(() =>
    changeCampaign((table) => {
      const world = readWorld(table.journal.world)
      return { ...table, journal: { ...table.journal, world: { ...world, ...next(world) } } }
    }),
  )
  await act(showNewest)
}

const status = () => screen.getByRole('status', { name: 'Map combat status' }).textContent
/**
 * An earlier toast that is still open counts as well, so a text is good proof only where it wasn't
 * told before. Toasts without a title are passed over.
 */
const told = (text: string) =>
  waitFor(() => expect(toast.getToasts().map((one) => 'title' in one && one.title)).toContain(text))

test('a turn that the tracker passes just before the press isn’t passed on from the map', async () => {
  const combatants = ['ana', 'orc', 'ogre'].map(newCustomEnemy)
  const id = await createEncounter('device', { ...newEncounter(), combatants, activeId: 'ana' })
  await encounterRequest('encounters/start', { id, revision: 0 })
  await openBridge(id)
  const next = await screen.findByRole('button', { name: 'Next turn' })
  const acting = () =>
    screen.getByRole('list', { name: 'Turn order' }).querySelector('[aria-current] .name')?.textContent
  const { body, revision } = await encounterRequest('encounters/detail', { id })
  await encounterRequest('encounters/save', { id, revision, encounter: { ...body, activeId: 'orc' }, before: body })
  // The click sits behind the expectation in the same callback: tries that fail don't reach it,
  // and the one that succeeds clicks in the moment the new turn appears. Awaiting the turn first
  // would leave time in which it may count as read.
  await waitFor(() => {
    expect(acting()).toBe(body.combatants[1]?.name)
    fireEvent.click(next)
  })
  // Gives a wrongly accepted press the time to be saved. Checked at once, the stored turn would be
  // “orc” either way.
  await unhurried()
  await unhurried()
  const stored = async () => (await encounterRequest('encounters/detail', { id })).body.activeId
  expect(await stored()).toBe('orc')
  // The same button works once the turn has been on screen for a while, so the press before was
  // refused for its moment and not for good.
  fireEvent.click(next)
  await waitFor(async () => expect(await stored()).toBe('ogre'))
})

test('the DM passes turns on the map while somebody types in the tracker, and a double tap passes one', async () => {
  const combatants = ['ana', 'orc', 'ogre'].map(newCustomEnemy)
  const id = await createEncounter('device', { ...newEncounter(), combatants, activeId: 'ana' })
  await encounterRequest('encounters/start', { id, revision: 0 })
  await openBridge(id)
  const next = await screen.findByRole('button', { name: 'Next turn' })
  expect(status()).toBe('Round 1 · Ana’s turn')
  const { body, revision } = await encounterRequest('encounters/detail', { id })
  // The orc's hits go from 10 to 3 behind the panel's back. They must outlast all the turns passed
  // below, which is why “3 / 10” is looked for after them.
  const hurt = { ...body, combatants: combatants.map((one) => (one.id === 'orc' ? { ...one, hp: 3 } : one)) }
  await encounterRequest('encounters/save', { id, revision, encounter: hurt, before: body })
  const press = (timeStamp: number) => {
    const click = createEvent.click(next)
    // However long a busy machine takes in between.
    Object.defineProperty(click, 'timeStamp', { value: timeStamp })
    fireEvent(next, click)
    // The second tap has to meet a button that is on again. A disabled one would swallow it, and
    // the test would prove nothing about double taps.
    return waitFor(() => expect(next).toHaveProperty('disabled', false))
  }
  // Three double taps for three combatants: if each passes one turn, it goes from Ana to the orc,
  // the ogre and Ana again, in round 2. If both taps counted, six steps would end in round 3.
  for (const _ of combatants) {
    const begun = performance.now()
    await press(begun)
    await press(begun)
    // Sets the next pair apart from this one, which would otherwise be taken for more of the same
    // press.
    await unhurried()
  }
  await waitFor(() => expect(status()).toBe('Round 2 · Ana’s turn'))
  await screen.findByText('3 / 10')
  // The players' active scene was cleared, perhaps on the DM's other device.
  await change(() => ({ tabletop: tabletopSessionSchema.parse({}) }))
  const unseen = /^This is no longer the players’ active scene/
  await screen.findByText(unseen)
  fireEvent.click(screen.getByRole('button', { name: 'Call them back' }))
  const presented = async () => readWorld((await readCampaign()).journal.world).tabletop?.presentation?.mapId
  await waitFor(async () => expect(await presented()).toBe('bridge'))
  await waitFor(() => expect(screen.queryByText(unseen)).toBeNull())
  const hidden = /^Players don’t see this fight/
  expect(screen.queryByText(hidden)).toBeNull()
  // Another case than the cleared scene: the presentation is back, but the combat itself isn't
  // shown to players, and a different notice has to say so.
  await change(() => ({ combat: { ...combatOn('bridge', id), showPlayers: false } }))
  await screen.findByText(hidden)
  // From any other map, the DM finds the way there.
  await change(({ maps }) => ({
    maps: maps.flatMap((map) => [{ ...map, id: 'alley', name: 'Alley', tokens: [] }, map]),
  }))
  // The alley is now the first map and so the one drawn, while the combat stays on the bridge.
  // That is what brings the link.
  expect((await screen.findByRole('link', { name: /^Open Bridge/ })).getAttribute('href')).toBe('/maps?map=bridge')
})

test('creatures of a fight that have no token on its squares are told, and brought there', async () => {
  const combatants = ['ana', 'orc', 'ogre'].map(newCustomEnemy)
  // Without hits, the troll has no turns. It must not be asked for, which keeps the count below at
  // two and not three.
  const fallen = { ...newCustomEnemy('troll'), hp: 0 }
  const encounter = { ...newEncounter(), combatants: [...combatants, fallen], activeId: 'ana' }
  const id = await createEncounter('device', encounter)
  await encounterRequest('encounters/start', { id, revision: 0 })
  const { map, stored } = await openBridge(id)
  const missing = /have no token on this map/
  await screen.findByRole('button', { name: 'Next turn' })
  // Somebody acts already and the fight isn't on squares, so no figures are asked for. The button
  // awaited before shows that the panel is drawn; without it, a missing text would prove nothing.
  expect(screen.queryByText(missing)).toBeNull()
  const onSquares = { mode: 'grid', scaleConfirmed: true, gridFingerprint: canonicalJson(map.grid) } as const
  // The fight began on another map.
  const old = token('old', 1, { kind: 'creature', encounterId: id, combatantId: 'orc' })
  const ford = mapRecord('ford', { name: 'Ford', grid: { columns: 10, rows: 10 }, tokens: [old] })
  await change(({ maps }) => ({ maps: [...maps, ford], combat: { ...combatOn('bridge', id), ...onSquares } }))
  // These are the orc and the ogre. Ana is found by her purse. The bridge's own orc doesn't count,
  // as its token carries no encounter, and neither does the one on the ford, which is linked but
  // stands on another map.
  expect((await screen.findByText(missing)).textContent).toBe('2 combatants have no token on this map.')
  fireEvent.click(screen.getByRole('button', { name: 'Place on the map' }))
  await told('Placed on the first free squares. All but the party’s characters stay hidden until you show them.')
  expect(toast.getToasts()).toMatchObject([{ description: 'Their old tokens still stand on Ford.' }])
  // The first three are the tokens from openBridge. Both new ones start out visible to the DM
  // alone.
  expect((await stored()).slice(3).map(({ combatantId, visibility }) => [combatantId, visibility])).toEqual([
    ['orc', 'dm'],
    ['ogre', 'dm'],
  ])
  await waitFor(() => expect(screen.queryByText(missing)).toBeNull())
  // Some fight from afar, or in words.
  const join = async (...ids: string[]) => {
    const { revision, body } = await encounterRequest('encounters/detail', { id })
    const joined = [...body.combatants, ...ids.map(newCustomEnemy)]
    await encounterRequest('encounters/save', { id, revision, encounter: { ...body, combatants: joined } })
  }
  await join('archer', 'voice')
  await screen.findByText(missing)
  // Lets go of the archer and the voice by their ids, not of the fight as a whole.
  fireEvent.click(screen.getByRole('button', { name: 'Go on without' }))
  await waitFor(() => expect(screen.queryByText(missing)).toBeNull())
  await join('wolf')
  // The wolf came after that choice and is asked for again, alone: hence “has” and not “have”.
  await screen.findByText(/has no token on this map/)
})

test('tokens join the encounter of their map and leave it', async () => {
  // Of the same name as a token: the two have to be told apart.
  const ogre = { ...newCustomEnemy('ogre'), name: 'orc' }
  const id = await createEncounter('device', { ...newEncounter(), combatants: [ogre], activeId: '' })
  const { map, stored } = await openBridge(id)
  const tokens = map.tokens?.slice(0, 2) ?? []
  const fighters = async () => {
    const { body } = await encounterRequest('encounters/detail', { id })
    return { ids: body.combatants.map((one) => one.id), activeId: body.activeId }
  }
  await addTokensToInitiative(map, undefined, tokens)
  await told('Start an encounter on this map first (Initiative › Start encounter here).')
  // On somebody else's turn, the map couldn't tell of them.
  await act(async () => setRoomLink({ joined: true, mine: false, live: false, who: 'Jo' }))
  await addTokensToInitiative(map, id, tokens)
  await told("It is Jo's turn.")
  await act(async () => setRoomLink())
  // Both refusals come before anything is saved, so the ogre is still by itself.
  expect((await fighters()).ids).toEqual(['ogre'])
  await act(() => addTokensToInitiative(map, id, tokens))
  await told('Added 2 to initiative')
  expect(await fighters()).toEqual({ ids: ['ogre', 'ana', 'orc'], activeId: '' })
  // The ogre already bears the name “orc”, so the token that joins becomes “orc 2”. The spy has
  // the same label but isn't in the fight, so it doesn't count yet. Ana's token gets no link, as
  // her purse is enough to find her.
  expect((await stored()).map(({ encounterId, combatantId, label }) => [encounterId, combatantId, label])).toEqual([
    [undefined, undefined, 'Ana'],
    [id, 'orc', 'orc 2'],
    [undefined, undefined, 'orc 2'],
  ])
  const { revision, body } = await encounterRequest('encounters/detail', { id })
  expect(body.combatants.map(({ name }) => name)).toEqual(['orc', 'Ana', 'orc 2'])
  // The tracker may call it what players don't know yet: they would read two of one name.
  const combatants = body.combatants.map((one) => (one.id === 'orc' ? { ...one, name: 'Vampire' } : one))
  await encounterRequest('encounters/save', { id, revision, encounter: { ...body, combatants, activeId: 'orc' } })
  const joined = await stored()
  // The map is passed with its stored tokens, because names in use are read from them. The tracker
  // now says “Vampire”, but the token still says “orc 2”; going by the combatants alone, the spy
  // could keep that name.
  await act(() => addTokensToInitiative({ ...map, tokens: joined }, id, joined.slice(2)))
  expect((await stored()).map(({ label }) => label)).toEqual(['Ana', 'orc 2', 'orc 3'])
  await removeTokensFromCombat(id, await stored())
  await told('Removed 3 from combat')
  // The orc, under its new name, was acting when it was taken out. The turn passes to the ogre,
  // the only one left.
  expect(await fighters()).toEqual({ ids: ['ogre'], activeId: 'ogre' })
})

test('whoever flees comes back as they were, also into the fight in the next room, and the fallen stay', async () => {
  const orc = { ...newCustomEnemy('orc'), name: 'Chief', hp: 4, maxHp: 30, xp: 450, initiative: 12 }
  const fallen = { ...newCustomEnemy('spy'), hp: 0, xp: 100 }
  const ana = { ...newCustomEnemy('ana'), name: 'Ana', side: 'ally' as const, hp: 3, initiative: 9 }
  const id = await createEncounter('device', { ...newEncounter(), combatants: [orc, fallen, ana] })
  await encounterRequest('encounters/start', { id, revision: 0 })
  const next = await createEncounter('device', newEncounter())
  const { map, stored } = await openBridge(id)
  const fighters = async (fight: string) => (await encounterRequest('encounters/detail', { id: fight })).body.combatants
  // The tokens are read anew, since an earlier call may have linked them to a fight, and that link
  // tells where they come from. The pause keeps two calls from being taken for one double press.
  const join = async (fight: string) => {
    const tokens = await stored()
    await unhurried()
    await act(async () => addTokensToInitiative(map, fight, tokens))
  }
  // All three fight there already, so nobody is added. The call still links the orc's and the
  // spy's tokens to this fight, and the way into the next one depends on that.
  await join(id)
  await removeTokensFromCombat(id, (await stored()).slice(0, 2))
  expect(await fighters(id)).toEqual([fallen])
  await join(id)
  // Ana returns with 3 hits and the orc with 4, initiative included. They are put at the end in
  // the order of their tokens, not where they stood before.
  expect(await fighters(id)).toEqual([fallen, ana, orc])
  await join(next)
  const [fromSheet, ...others] = await fighters(next)
  // In another fight, Ana's sheet tells: she has 10 hits and not the 3 that she left with.
  expect(fromSheet).toMatchObject({ id: 'ana', hp: 10, initiative: null })
  // The orc takes its name and its 4 of 30 hits along, but has to roll again. The spy comes along
  // dead and worth nothing here, as its 100 points belong to the fight it fell in.
  expect(others).toEqual([
    { ...orc, initiative: null },
    { ...fallen, xp: 0 },
  ])
  // The living orc was taken out of the first fight on its way. The dead stay in it, and so does
  // Ana, since characters aren't looked for in other fights.
  expect(await fighters(id)).toEqual([fallen, ana])
})

test('whom the last fight left dead on the map can be cleared away while the next one runs there', async () => {
  const fallen = { ...newCustomEnemy('orc'), hp: 0 }
  const last = await createEncounter('device', { ...newEncounter(), combatants: [fallen] })
  const id = await createEncounter('device', { ...newEncounter(), combatants: [newCustomEnemy('again')] })
  await encounterRequest('encounters/start', { id, revision: 0 })
  const { stored } = await openBridge(id)
  await act(async () => {
    await changeCampaign((table) => {
      const world = readWorld(table.journal.world)
      // Ties the orc's token to the last fight while the bridge runs the next, as if the body had
      // been left lying there.
      const fought = (one: MapToken) => (one.id === 'orc' ? { ...one, encounterId: last, combatantId: 'orc' } : one)
      const maps = world.maps.map((map) => ({ ...map, tokens: map.tokens?.map(fought) }))
      return { ...table, journal: { ...table.journal, world: { ...world, maps } } }
    })
    await showNewest()
  })
  await screen.findByText('orc still lies on Bridge.')
  await unhurried()
  fireEvent.click(screen.getByRole('button', { name: 'Clear away' }))
  await waitFor(() => expect(screen.queryByRole('heading', { name: 'The fallen' })).toBeNull())
  // Clearing away takes the dead orc's token and leaves the two that belong to no earlier fight.
  expect((await stored()).map((one) => one.id)).toEqual(['ana-token', 'spy'])
})

test('whom a player is given in the middle of a fight is no enemy there, nor in the next one', async () => {
  const wolf = { ...newCustomEnemy('orc'), xp: 50 }
  const id = await createEncounter('device', { ...newEncounter(), combatants: [wolf] })
  const { map } = await openBridge(id)
  // The second token of the bridge, linked to the fight by hand. The default gives it a sure type,
  // and names the cause if the map should lose its orc.
  const [, wild = refuse('No orc')] = (map.tokens ?? []).map((one) => ({
    ...one,
    encounterId: id,
    combatantId: one.id,
  }))
  const tamed = { ...wild, controllerPurseIds: ['ana'] }
  const side = async (fight: string) =>
    (await encounterRequest('encounters/detail', { id: fight })).body.combatants.map((one) => one.side)
  const next = await createEncounter('device', newEncounter())
  // It joins the next fight as an ally while the first still lists it as an enemy: being led
  // changes a side when it joins or through changeSides. The first fight was never started, so
  // joining another doesn't take it out of there.
  await act(() => addTokensToInitiative(map, next, [tamed]))
  expect([await side(id), await side(next)]).toEqual([['enemy'], ['ally']])
  await changeSides(wild, tamed)
  expect(await side(id)).toEqual(['ally'])
  await changeSides(tamed, wild)
  // Its own side was kept while it was an ally, in both fights, so “enemy” comes back without
  // anybody naming it here.
  await changeSides({ ...tamed, encounterId: next }, { ...wild, encounterId: next })
  expect([await side(id), await side(next)]).toEqual([['enemy'], ['enemy']])
})

const entry = { initiative: 12, active: false, own: false }
const entries = [
  { ...entry, tokenId: 'ana-token', label: 'Ana', own: true, hp: 7, maxHp: 9 },
  { ...entry, tokenId: 'orc', label: 'orc', active: true },
  { ...entry, tokenId: 'spy', label: 'orc 2' },
]
const order = { mapId: 'bridge', status: 'active', round: 3, entries }
/**
 * The same round, but with the turn moved from the orc to the player's own entry.
 */
const anasTurn = { ...order, entries: entries.map((one) => ({ ...one, active: one.own })) }

/** Ana's player looks at the bridge, or at another map, in a room that answers so. */
async function playAna(answer: () => Response, shownMapId?: string) {
  // The kind that the device keeps: only its secret counts here.
  const seat = { code: 'ABCD', token: 'secret', seatId: 'kim', role: 'dm', purseIds: [] } as const
  saveRoomSeat({ ...seat, revision: 1, pending: [], batchId: 'b' })
  // Only the turn order gets an answer. Any other call fails, so what these tests find can't come
  // from elsewhere in the room.
  vi.stubGlobal('fetch', async (path: string) =>
    path === serverFunctionPath('readMapCombatOrder') ? answer() : Response.json({ message: 'no' }, { status: 500 }),
  )
  // No encounter of this id was created, so the order on screen has to come from the room's
  // answer.
  await openBridge('elsewhere', shownMapId)
  // The device turns into a player's only once the campaign is stored and drawn.
  act(() => {
    setSeat({ ...defaultSeat, role: 'player', purseIds: ['ana'] })
    setRoomLink({ joined: true, code: 'ABCD', seatId: 'kim', mine: true, live: true, who: '' })
  })
}

test('whoever fights on another floor hears of their turn there, too', async () => {
  await playAna(() => Response.json(anasTurn), 'cellar')
  await told('Your turn: Ana')
})

test('characters have their faces in the order of a fight, with and without a figure on the map', async () => {
  const ana = { ...entry, label: 'Ana', own: true }
  // The second entry carries the id of Ana's purse, for which the bridge has no token. Her face
  // has to be found through the purse there.
  await playAna(() =>
    Response.json({
      ...order,
      entries: [
        { ...ana, tokenId: 'ana-token' },
        { ...ana, tokenId: 'ana' },
      ],
    }),
  )
  const faces = (await screen.findAllByTitle('Ana')).map((one) => one.querySelector('img')?.getAttribute('src'))
  expect(faces).toEqual([face, face])
})

test('players keep the order that they know while the room can’t be reached', async () => {
  // The room's answer is looked up at each request, so setting this anew changes what the next one
  // gets.
  let answer = () => Response.json(order)
  await playAna(() => answer())
  await screen.findByText('The orc is acting')
  screen.getByText('Waiting: Ana is next after orc 2')
  // As on the map: one letter is the same for both orcs.
  within(screen.getByTitle('orc 2')).getByText('O2')
  answer = () => Response.json({ message: 'down' }, { status: 500 })
  // Stands for the player coming back to the page, upon which the order is asked for again.
  document.dispatchEvent(new Event('visibilitychange'))
  await screen.findByText('Initiative unavailable. Check the connection status.')
  // A failed request must not wipe the order: the turn known last stays beside the failure.
  screen.getByText('The orc is acting')
  answer = () => Response.json(anasTurn)
  document.dispatchEvent(new Event('visibilitychange'))
  await screen.findByText('Your turn: Ana')
  screen.getByText('Speed 30 ft (from your sheet, shown as a guide)')
  // It isn't the map's address: another screen would tell it, too.
  await told('Your turn: Ana')
  // Leaves out Ana's entry, so there is a fight to show but nobody in it is hers.
  answer = () => Response.json({ ...order, entries: entries.slice(1) })
  document.dispatchEvent(new Event('visibilitychange'))
  await screen.findByText('You aren’t in this fight. The DM can add you.')
  // An empty answer is no failure: the DM shows nothing, so the known order has to go, unlike
  // after the error above.
  answer = () => Response.json(null)
  document.dispatchEvent(new Event('visibilitychange'))
  await screen.findByText('The DM is not showing combat on this map.')
  expect(screen.queryByText('Your turn: Ana')).toBeNull()
  // The notifier takes its toast back as soon as the turn isn't hers any more, without waiting for
  // its 20 seconds to pass.
  await waitFor(() => expect(toast.getToasts()).toEqual([]))
})
