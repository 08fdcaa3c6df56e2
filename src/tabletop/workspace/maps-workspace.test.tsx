/*
 * Runs the maps page from its address down to the stored campaign, with the drawing of the map
 * replaced by a mock. `open` stores a campaign, renders the page in a router of its own and waits
 * for a heading. The mock keeps its latest props in `view`, and the tests call those as gestures
 * on the map would, then look at `view`, the document or the campaign read back from storage. A
 * test for a player has to call `sit` before `open`; the others run in the default seat, which
 * acts as the DM. `view` and `isDrawerOpen` are shared and begin anew before each test.
 */
import { createMemoryHistory, createRootRoute, createRoute, createRouter, RouterProvider } from '@tanstack/react-router'
import { act, cleanup, render, screen, waitFor, within } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { encounterRequest } from '#ledger/encounters/encounter-request.ts'
import { newCustomEnemy } from '#model/records/encounters/combatant.ts'
import { newEncounter } from '#model/records/encounters/encounter.ts'
import { followCampaign, showNewest } from '#ledger/snapshot.ts'
import { emptyMarket } from '#model/records/places/market-state.ts'
import type { MapRecord } from '#model/records/world/map-record.ts'
import { tabletopSessionSchema } from '#model/records/world/tabletop-session.ts'
import { emptyWorld, readWorld, type WorldState } from '#model/records/world/world-state.ts'
import { campaign, mapRecord, purse, shop } from '#model/testing/campaign.ts'
import { earlyToasts } from '#platform/toasts.ts'
import { PreferencesProvider } from '#platform/preferences/preferences-provider.tsx'
import { unhurried } from '#platform/testing/unhurried.ts'
import { whenReady } from '#platform/testing/when-ready.ts'
import { publishNoRoom, publishRoomState } from '#rooms/room-state-store.ts'
import { changeCampaign, readCampaign } from '#storage/db/change-table.ts'
import { draftSubjects } from '#shell/drafts/open-drafts.ts'
import { saveRoomSeat } from '#storage/device/room/room-seat.ts'
import { defaultSeat, setSeat } from '#storage/device/seat.ts'
import { ensureDeviceCampaignReady } from '#storage/ops/seed-campaign.ts'
import { setGuestSession } from '#storage/state/guest-session.ts'
import { getDefaultRoomState } from '#storage/state/room-state.ts'
import { emptyDevice } from '#storage/testing/empty-device.ts'
import type { MapViewportProps } from '../view/viewport-props.ts'
import { MapsPage } from './maps-page.tsx'
import type { MapsAddress } from './maps-address.ts'

/**
 * The mock replaces this at every render, so read it afresh: a copy in a variable would keep old
 * values and callbacks. While it is undefined, `view?.` calls silently do nothing.
 */
let view: MapViewportProps | undefined
/**
 * The mock reads this while rendering, and changing it renders nothing by itself, so a test sets
 * it before `open`.
 */
let isDrawerOpen = false

/** What the workspace hands over is the subject here, and not how the map is drawn. */
vi.mock('../view/map-viewport.tsx', () => ({
  // Vitest lifts the mock above the imports, where `view` isn't initialized yet. That does no
  // harm, as the variables are touched when the component renders and not when the factory runs.
  MapViewport: (props: MapViewportProps) => {
    view = props
    // The heading is what `open` waits for. A labelled section has the role `region`, which lets
    // tests search the setup panel apart from the rest.
    return (
      <>
        <h1>{props.map.name}</h1>
        {props.navigation(() => {})}
        {isDrawerOpen && Object.entries(props.settings).map(([id, part]) => <section key={id}>{part}</section>)}
        {props.setup?.panel && <section aria-label="Setup">{props.setup.panel}</section>}
      </>
    )
  },
}))

beforeEach(async () => {
  await emptyDevice()
  // The map that was open last is remembered here. Left in place, it could decide which map the
  // next test opens on.
  localStorage.clear()
  view = undefined
  isDrawerOpen = false
})
// The seat is kept outside the page, so a player's seat would otherwise pass on to the tests that
// act as the DM.
afterEach(() => setSeat(defaultSeat))

/**
 * `fields` is a plain `object`, so the type checker doesn't notice a misspelt field. Without a
 * name among them, a map goes by its id, as the entrance test relies on when it picks the option
 * "b".
 */
const map = (id: string, fields: object = {}): MapRecord => mapRecord(id, fields)

/**
 * The campaign's shop stands in this inn, so a map that anchors the inn also shows the shop.
 */
const inn = { id: 'inn', name: 'Inn', kind: 'region', parentId: null, description: '' } as const

/**
 * Replaces the whole campaign but leaves the browser's storage alone, so a second call after
 * `cleanup` acts as a later visit. `world` is spread last and wins over `maps` if it has maps too.
 */
async function open(address: string, maps: MapRecord[], world: Partial<WorldState> = {}) {
  await ensureDeviceCampaignReady()
  await changeCampaign(() =>
    campaign({
      purses: [purse()],
      shops: [shop({ locationId: 'inn' })],
      journal: {
        market: { ...emptyMarket(), locations: [inn] },
        world: { ...emptyWorld(), maps, ...world },
      },
    }),
  )
  // Following starts at once; what the call returns is run when the test ends.
  onTestFinished(followCampaign())
  // Else the page can begin with what an earlier part of the test left on the screen.
  await showNewest()
  const root = createRootRoute()
  const page = createRoute({
    getParentRoute: () => root,
    path: '/maps',
    // The search goes through unchecked, so that nonsense in an address reaches the page itself.
    validateSearch: (search: MapsAddress) => search,
    // `useSearch` makes a navigation render the page with the new address, without mounting it
    // anew.
    component: function Page() {
      return <MapsPage address={page.useSearch()} />
    },
  })
  // The history begins with a single entry, so going back is possible only after the page has
  // added one.
  const router = createRouter({
    routeTree: root.addChildren([page]),
    history: createMemoryHistory({ initialEntries: [address] }),
  })
  render(<RouterProvider router={router as never} />, { wrapper: PreferencesProvider })
  await screen.findByRole('heading', { level: 1 })
  return router
}

/**
 * A function and not a value, so that `waitFor` sees the newest `view` at every attempt.
 */
const shownMap = () => view?.map.id
const becomes = (mapId: string) => waitFor(() => expect(shownMap()).toBe(mapId))
const press = async (name: string | RegExp) => userEvent.click(await screen.findByRole('button', { name }))
/**
 * Reads the stored campaign and not the page, so a change counts once it is saved. The result is
 * undefined if no map has the id.
 */
const storedMap = async (id: string) =>
  readWorld((await readCampaign()).journal.world).maps.find((each) => each.id === id)
/**
 * Takes the seat of a player whose character is `ana`, the id that the tokens below refer to.
 */
const sit = () => setSeat({ ...defaultSeat, role: 'player', purseIds: ['ana'] })

test('a room without maps says that it can’t be reached, as its maps do', async () => {
  sit()
  // Builds a fresh state each time, because the test publishes it once more after the line has
  // gone.
  const join = () => publishRoomState({ ...getDefaultRoomState(), joined: true })
  join()
  onTestFinished(publishNoRoom)
  await open('/maps', [])
  screen.getByText('The Dungeon Master has not shared an accessible map yet.')
  // The event below tells listeners that the line is gone, while this getter answers code that
  // asks for it. The test changes both so that they agree.
  const line = vi.spyOn(navigator, 'onLine', 'get').mockReturnValue(false)
  onTestFinished(() => line.mockRestore())
  act(() => {
    window.dispatchEvent(new Event('offline'))
    // The room's client may have loaded meanwhile, and found no seat.
    join()
  })
  onTestFinished(() => void window.dispatchEvent(new Event('online')))
  await screen.findByText('Offline · No new server confirmation')
})

test('whatever an address names, a map opens', async () => {
  // `place` is asked first for a DM. As "x" names no record, `askedBy` answers with the map id
  // "gone" and `isLost`, and the page falls back to the first map, "a".
  const router = await open('/maps?map=gone&record=%3A%3A&place=x&plan=ship%3A&quest=none', [map('a'), map('b')])
  expect(shownMap()).toBe('a')
  expect(view?.notice).toBe("That place isn't on a map you can open.")
  act(() => view?.dismissNotice())
  expect(view?.notice).toBe('')
  // The shop is on no map, so `askedBy` keeps the map "b" that was named and reports the record as
  // lost. The notice has to return although the same one was dismissed before.
  await act(() => router.navigate({ to: '/maps', search: { record: 'shop:gone', map: 'b' } }))
  expect([shownMap(), view?.notice]).toEqual(['b', "That place isn't on a map you can open."])
})

test('a picture that is dropped on the page becomes a new map, and no other page', async () => {
  await open('/maps?map=a', [map('a'), map('b')])
  // Without `cancelable`, `preventDefault` would have no effect and the check of
  // `defaultPrevented` below would fail.
  const dropped = new Event('drop', { cancelable: true })
  const files = ['cave.png', 'inn.png'].map((name) => new File(['no picture'], name))
  // A plain event carries no `dataTransfer`, so one is attached with just the two fields given
  // here.
  act(() => void window.dispatchEvent(Object.assign(dropped, { dataTransfer: { types: ['Files'], files } })))
  expect(dropped.defaultPrevented).toBe(true)
  // Two files are dropped, but exactly one message is expected, and it names the first.
  expect(earlyToasts.read()).toMatchObject([{ title: expect.stringContaining('cave.png') }])
  const name = await screen.findByLabelText('Map name')
  // Another window puts the campaign online meanwhile.
  const seat = { code: 'K7MQ2P', token: 'secret', seatId: 's', role: 'dm', purseIds: [], pending: [] } as const
  saveRoomSeat({ ...seat, revision: 0, batchId: 'b' })
  // Renders the page again with the new seat in place, which is when a changed key in `MapsGate`
  // would throw the form away.
  act(() => view?.selectMap('b'))
  await becomes('b')
  // The element found earlier is checked, and not a new search: a page mounted anew could have a
  // field of the same name but would have lost what was typed.
  expect(name.isConnected).toBe(true)
})

test('a link to a record opens the map that shows it, there', async () => {
  // The shop has no pin of its own. It is found through the inn, whose anchor therefore gives the
  // spot of both.
  const city = map('city', { anchors: [{ locationId: 'inn', x: 0.2, y: 0.3 }] })
  const well = { id: 'well', label: 'Old well', description: '', visibility: 'party', x: 0.1, y: 0.1 }
  // The address names a record but no map, so the first spot that shows the shop decides, and
  // "city" opens although "a" comes first in the list.
  const router = await open('/maps?record=shop%3Ashop', [map('a', { markers: [well] }), city])
  expect(shownMap()).toBe('city')
  // The camera is centred on the anchor at 0.2 and 0.3, which shows that the spot was handed on
  // with the map.
  expect(view?.entryCamera).toMatchObject({ mapId: 'city', view: { x: 0.2, y: 0.3, zoom: 1.5 } })
  expect(view?.openRecord).toMatchObject({ mapId: 'city', reference: { kind: 'shop', id: 'shop' } })
  expect(view?.entities.map(({ kind, label }) => `${kind} ${label}`)).toEqual(['Shop The Full Sack', 'Location Inn'])
  // The search leaves out the map that is open. From "city" it finds the well on "a", and from "a"
  // below it finds the shop and the inn.
  expect(view?.searchOtherMaps()).toMatchObject([{ mapId: 'a', record: { kind: 'Marker', label: 'Old well' } }])
  await act(() => router.navigate({ to: '/maps', search: { map: 'a' } }))
  await becomes('a')
  expect(view?.searchOtherMaps().map(({ record }) => record.label)).toEqual(['The Full Sack', 'Inn'])
})

test('the way back leads over the maps that were open, and the last one opens next time', async () => {
  await open('/maps?map=a', [map('a'), map('b'), map('c', { connected: { parentMapId: 'b' } })])
  act(() => view?.selectMap('b'))
  await becomes('b')
  // A view given along with the map becomes its entry camera. The plain ways into "b" in this test
  // set none.
  act(() => view?.selectMap('c', { x: 0.1, y: 0.2, zoom: 3 }))
  await becomes('c')
  expect(view?.entryCamera?.view.zoom).toBe(3)
  expect(view?.parentMap?.id).toBe('b')
  act(() => view?.goParent())
  await becomes('b')
  expect(view?.entryCamera).toBeUndefined()
  // The trail was a, b, c, and then the parent b. Back leads to "a" and not to "c", so going up to
  // a parent that was just left counts as a step back and not as a new one.
  await press('Back to map')
  await becomes('a')
  expect(screen.getByRole('button', { name: 'Back to map' })).toHaveProperty('disabled', true)
  // Going back also counts as opening a map, so "a" is remembered and not "c", where the trail
  // went furthest.
  expect(Object.values(localStorage).join()).toContain('"lastMapId":"a"')
})

test('the browser’s Back leads to the map that was left, also when no address named it', async () => {
  const router = await open('/maps', [map('a'), map('b')])
  // This adds an entry to the history. The first map must not add one for itself, or `canGoBack`
  // would still be true after the single step back.
  act(() => view?.selectMap('b'))
  await becomes('b')
  act(() => router.history.back())
  await becomes('a')
  expect(router.history.canGoBack()).toBe(false)
})

test('the DM puts things on the map, and finds the view behind an entrance', async () => {
  await open('/maps?map=a', [map('a'), map('b')])
  // Arming a tool with a point fills in the position at once, so no tap on the map is needed.
  act(() => view?.setup?.arm('marker', { x: 0.5, y: 0.25 }))
  // Looked up at every call, since an element that was kept may belong to a panel that has gone by
  // then.
  const setup = () => within(screen.getByRole('region', { name: 'Setup' }))
  await userEvent.type(setup().getByLabelText('Marker name'), 'Trap')
  await userEvent.click(setup().getByRole('button', { name: 'Save live marker' }))
  await waitFor(async () => expect((await storedMap('a'))?.markers).toMatchObject([{ label: 'Trap', x: 0.5, y: 0.25 }]))
  // After a new marker the tool stays in hand and the point is cleared, ready for the next one.
  await waitFor(() => expect([view?.setup?.tool, view?.point]).toEqual(['marker', undefined]))

  const [trap] = (await storedMap('a'))?.markers ?? []
  // The third argument is the marker to change. The form then starts with its values, and the tap
  // that follows moves it.
  act(() => view?.setup?.arm('marker', trap, trap))
  act(() => view?.onPlace({ x: 0.6, y: 0.25 }))
  // Typing adds to the name that is already there: "Trap" and "door" give "Trapdoor".
  await userEvent.type(setup().getByLabelText('Marker name'), 'door')
  await userEvent.click(setup().getByRole('checkbox', { name: 'DM only' }))
  await userEvent.click(setup().getByRole('button', { name: 'Save live marker' }))
  // The whole list is compared, so the marker must keep its id and its height of 0.25, and no
  // second one may be added beside it.
  await waitFor(async () =>
    expect((await storedMap('a'))?.markers).toEqual([{ ...trap, label: 'Trapdoor', visibility: 'dm', x: 0.6 }]),
  )
  // Unlike after a new marker, the tool is put down once a change is saved.
  await waitFor(() => expect(view?.setup?.tool).toBeUndefined())

  // The next trap is as secret.
  act(() => view?.setup?.arm('marker', { x: 0.5, y: 0.5 }))
  expect(setup().getByRole('checkbox', { name: 'DM only' })).toHaveProperty('checked', true)

  act(() => view?.setup?.arm('entrance', { x: 0.1, y: 0.9 }))
  await userEvent.type(setup().getByLabelText('Entrance name'), 'Stairs')
  await userEvent.click(setup().getByRole('combobox', { name: 'Entrance destination' }))
  await userEvent.click(screen.getByRole('option', { name: 'b' }))
  // The page leaves for the destination while the entrance is still a draft. The draft has to live
  // through the change of map and back, or the name and target would be lost.
  await userEvent.click(setup().getByRole('button', { name: 'Pick the entry view on the destination' }))
  await becomes('b')
  expect(view?.entryPick?.label).toBe('Stairs')
  // Using the view returns to the map where the entrance lies. The view is stored with the
  // entrance only by the button below.
  act(() => view?.entryPick?.use({ x: 0.3, y: 0.3, zoom: 2 }))
  await becomes('a')
  expect(view?.placementKind).toBe('record')
  await userEvent.click(setup().getByRole('button', { name: 'Add map entrance' }))
  await waitFor(async () =>
    expect((await storedMap('a'))?.connected?.links).toMatchObject([
      { label: 'Stairs', targetMapId: 'b', x: 0.1, y: 0.9, entry: { x: 0.3, y: 0.3, zoom: 2 } },
    ]),
  )
})

test('a place that isn’t there yet is made on the map, and lies there at once', async () => {
  await open('/maps?map=a', [map('a'), map('b')])
  act(() => view?.setup?.arm('anchor', { x: 0.4, y: 0.6 }))
  const setup = within(screen.getByRole('region', { name: 'Setup' }))
  await userEvent.click(setup.getByRole('combobox', { name: 'Linked location' }))
  // No location has this name yet, so Enter opens the form for a new one with the name filled in.
  await userEvent.keyboard('Reefton{Enter}')
  expect(await setup.findByLabelText('Location name')).toHaveProperty('value', 'Reefton')
  await userEvent.click(setup.getByRole('button', { name: 'Save location' }))
  await waitFor(async () => expect((await storedMap('a'))?.anchors).toMatchObject([{ x: 0.4, y: 0.6 }]))
  const { locations = [] } = (await readCampaign()).journal.market ?? {}
  // The new location is the last in the market, and the anchor must carry its id. This shows that
  // both were saved and belong together.
  expect(locations.at(-1)).toMatchObject({ name: 'Reefton', id: (await storedMap('a'))?.anchors[0]?.locationId })
  await waitFor(() => expect([view?.setup?.tool, view?.point]).toEqual(['anchor', undefined]))
})

test('a token comes to the square that the DM taps, and later to the one that is typed', async () => {
  await open('/maps?map=a', [map('a', { grid: { columns: 10, rows: 10 } }), map('b')])
  const tokens = async () => (await storedMap('a'))?.tokens
  act(() => view?.setup?.arm('token'))
  expect(view?.placementKind).toBe('token')
  // On ten by ten squares, 0.25 lies at 2.5 and 0.95 at 9.5. Rounded down, that is column 2 and
  // row 9, counted from zero.
  act(() => view?.onPlace({ x: 0.25, y: 0.95 }))
  const setup = within(screen.getByRole('region', { name: 'Setup' }))
  await userEvent.click(setup.getByRole('combobox', { name: 'Character / ship link' }))
  await userEvent.click(screen.getByRole('option', { name: 'Ana' }))
  await userEvent.click(setup.getByRole('button', { name: 'Add combat token' }))
  await waitFor(async () =>
    expect(await tokens()).toMatchObject([{ label: 'Ana', kind: 'character', entityId: 'ana', column: 2, row: 9 }]),
  )
  const [token] = (await tokens()) ?? []
  act(() => view?.onTokenSelect(token?.id ?? ''))
  await userEvent.clear(await setup.findByLabelText('Token column'))
  // The field counts from one and the stored column from zero, so 5 is stored as 4. From column 2
  // that is two squares, which the form gives as 10 ft, and row 9 reads as row 10.
  await userEvent.type(setup.getByLabelText('Token column'), '5')
  await setup.findByText('Move Ana to column 5, row 10 · 10 ft.')
  await userEvent.click(setup.getByRole('button', { name: 'Save token move' }))
  await waitFor(async () => expect(await tokens()).toEqual([{ ...token, column: 4 }]))

  // An empty id lets go of the selected token, so the form turns from moving back to adding.
  act(() => view?.onTokenSelect(''))
  await userEvent.clear(setup.getByLabelText('Token column'))
  await userEvent.type(setup.getByLabelText('Token column'), '7')
  // A value that was typed but not saved makes the form a draft. The list of drafts is empty again
  // once the token is added.
  expect(draftSubjects()).toEqual(['combat token'])
  await userEvent.click(setup.getByRole('checkbox', { name: 'DM-only token' }))
  await userEvent.click(setup.getByRole('button', { name: 'Add combat token' }))
  // The first token stays in its place. The second gets column 6 from the typed 7, and row 0
  // because its row was left alone.
  await waitFor(async () => expect(await tokens()).toMatchObject([{ id: token?.id }, { column: 6, row: 0 }]))
  await waitFor(() => expect(draftSubjects()).toEqual([]))
  // Who lies in wait beside them is as secret.
  expect(setup.getByRole('checkbox', { name: 'DM-only token' })).toHaveProperty('checked', true)
  // Hiding the grid also puts the token tool down, as the missing placement kind shows.
  act(() => view?.toggleGrid())
  expect([view?.tileMode, view?.placementKind]).toEqual([false, undefined])
})

test('those who fight in an encounter get hidden tokens, each of them once', async () => {
  await open('/maps?map=a', [map('a', { grid: { columns: 4, rows: 2 } }), map('b')])
  const [wolf, ogre] = [newCustomEnemy('wolf'), { ...newCustomEnemy('ogre'), size: 'large' as const }]
  // With no hit points left, this one is to get no token, although it comes first in the
  // encounter.
  const dead = { ...newCustomEnemy('dead'), hp: 0 }
  const encounter = { ...newEncounter(), name: 'Ambush', combatants: [dead, wolf, ogre] }
  const { id } = await encounterRequest('encounters/create', { code: 'device', id: 'local-ambush', encounter })
  act(() => view?.setup?.arm('token'))
  const setup = within(screen.getByRole('region', { name: 'Setup' }))
  await userEvent.click(setup.getByRole('button', { name: 'Use encounter roster' }))
  await userEvent.click(setup.getByRole('button', { name: 'Load campaign encounters' }))
  await userEvent.click(await setup.findByRole('combobox', { name: 'Map encounter' }))
  await userEvent.click(screen.getByRole('option', { name: 'Ambush · draft' }))
  // The button is looked for again each time and has to be ready, as a click while it is disabled
  // would do nothing.
  const place = async () =>
    userEvent.click(await whenReady(() => setup.getByRole('button', { name: 'Place encounter roster' })))
  await place()
  const tokens = async () => (await storedMap('a'))?.tokens
  const hidden = { kind: 'creature', encounterId: id, visibility: 'dm' }
  const both = [
    { ...hidden, combatantId: 'wolf', column: 0, row: 0 },
    { ...hidden, combatantId: 'ogre', column: 1, row: 0, sizeClass: 'large' },
  ]
  // The list must match in length too, so the dead one is left out. The wolf takes the first tile
  // and the ogre the next, without a gap for the one who was passed over.
  await waitFor(async () => expect(await tokens()).toMatchObject(both))
  expect((await storedMap('a'))?.encounterId).toBe(id)
  await setup.findByText(/^Saved encounter: Ambush · draft/)
  await unhurried()
  await place()
  // Waits until the second placing is over. Without this, the count of two could be read before a
  // double had been saved.
  await waitFor(() =>
    expect(setup.getByRole<HTMLButtonElement>('button', { name: 'Place encounter roster' }).disabled).toBe(false),
  )
  expect(await tokens()).toHaveLength(2)

  // Nobody comes alone: there is no room left for the second one.
  const [rat, troll] = [newCustomEnemy('rat'), { ...newCustomEnemy('troll'), size: 'large' as const }]
  // Saving needs the encounter's current revision, so it is read right before.
  const { revision } = await encounterRequest('encounters/detail', { id })
  const more = { ...encounter, combatants: [wolf, ogre, rat, troll] }
  await encounterRequest('encounters/save', { id, revision, encounter: more })
  await unhurried()
  await place()
  await setup.findByText('The grid has no free tile for the entire roster. Enlarge it first.')
  expect(await tokens()).toHaveLength(2)

  const saved = await encounterRequest('encounters/detail', { id })
  await encounterRequest('encounters/conclude', { id, revision: saved.revision })
  // Concluding has raised the revision by one, and the award has to name the new one.
  await encounterRequest('encounters/award', { id, revision: saved.revision + 1 })
  await unhurried()
  // The panel still holds the encounter that was loaded earlier. That it is over comes to light
  // when the roster is to be placed.
  await place()
  await setup.findByText('Ambush is over. Load the campaign encounters, and choose the next one.')
})

test('players go where the DM calls them, and may look elsewhere until the next call', async () => {
  sit()
  // A call is known by its `activationId`. The same map with another id is a new call, and the
  // same id with other settings is not.
  const call = (activeMapId: string, activationId: string, playerBrowsing = true) =>
    tabletopSessionSchema.parse({ activeMapId, activationId, playerBrowsing })
  const tabletop = call('b', 'first')
  await open('/maps?map=a', [map('a'), map('b'), map('c')], { tabletop })
  // The address asks for "a", but the DM's call to "b" goes before it.
  expect(shownMap()).toBe('b')
  // Their characters go along only to maps that they open themselves.
  expect(view?.isLed).toBe(true)
  act(() => view?.selectMap('c'))
  await becomes('c')
  expect(view?.isLed).toBe(false)
  // Changes the stored session and then waits inside `act` until the page has the newest campaign,
  // so the checks that follow can't see the state from before.
  const change = async (next: typeof tabletop) => {
    await changeCampaign((table) => {
      const world = { ...readWorld(table.journal.world), tabletop: next }
      return { ...table, journal: { ...table.journal, world } }
    })
    await act(showNewest)
  }
  // Map and id stay the same and just another setting changes, so the player stays on "c", which
  // they chose themselves.
  await change({ ...tabletop, tvEnabled: true })
  expect(shownMap()).toBe('c')
  // The call names "b" as before, but under a new id, and that alone brings the player back.
  await change(call('b', 'second'))
  await becomes('b')
  expect(view?.isLed).toBe(true)
  // Without browsing, the called map is the only one offered.
  await change(call('a', 'third', false))
  await becomes('a')
  expect(view?.maps.map(({ id }) => id)).toEqual(['a'])
  // The id is still "third", so this is no new call. Browsing brings the other two maps back, and
  // the player stays on "a".
  await change(call('a', 'third'))
  expect([shownMap(), view?.maps.length]).toEqual(['a', 3])
})

test('a guest whose page was loaded anew follows a link, and not a call from before', async () => {
  sit()
  // This is what differs from the test of calls above, where the call overrules the address: for a
  // guest, a call that was there before the page is taken as old.
  setGuestSession(true)
  onTestFinished(() => setGuestSession(false))
  const tabletop = tabletopSessionSchema.parse({ activeMapId: 'b', activationId: 'before', playerBrowsing: true })
  await open('/maps?map=a', [map('a'), map('b')], { tabletop })
  expect(shownMap()).toBe('a')
})

test('a player finds their character where the party went on to, and else the map they looked at last', async () => {
  sit()
  const ana = { id: 't', label: 'Ana', kind: 'character', entityId: 'ana', column: 1, row: 1, visibility: 'party' }
  // Three maps, with Ana's token on the one that is named; the other two have neither a grid nor
  // tokens.
  const standingOn = (place: string) =>
    ['town', 'cave', 'keep'].map((id) => map(id, id === place ? { grid: { columns: 9, rows: 9 }, tokens: [ana] } : {}))
  // Nothing is remembered yet, so the token decides, and "cave" opens although "town" comes first.
  await open('/maps', standingOn('cave'))
  expect(shownMap()).toBe('cave')
  act(() => view?.selectMap('town'))
  await becomes('town')
  // Takes the page down but keeps what the browser remembers, which makes the next `open` a second
  // visit.
  cleanup()
  await open('/maps', standingOn('cave'))
  // The token hasn't moved since the last visit, so the map that the player looked at last wins.
  // Below it has moved to "keep", and then the token wins again.
  expect(shownMap()).toBe('town')
  cleanup()
  await open('/maps', standingOn('keep'))
  expect(shownMap()).toBe('keep')
  // Also there and back again, while the player looks.
  for (const place of ['cave', 'keep']) {
    await changeCampaign(({ journal, ...table }) => {
      const world = { ...readWorld(journal.world), maps: standingOn(place) }
      return { ...table, journal: { ...journal, world } }
    })
    await act(showNewest)
    await becomes(place)
  }
})

test('a call leads players to its map each time, until their character has gone on to another', async () => {
  sit()
  const tabletop = tabletopSessionSchema.parse({ activeMapId: 'cave', activationId: 'first', playerBrowsing: true })
  const ana = { id: 't', label: 'Ana', kind: 'character', entityId: 'ana', column: 1, row: 1, visibility: 'party' }
  // One visit: opens with the same call standing, notes the map that came up and leaves from
  // "town". That makes "town" the map that was looked at last, so a later visit that shows "cave"
  // owes it to the call.
  const openOn = async (place: string) => {
    const tokens = { grid: { columns: 9, rows: 9 }, tokens: [ana] }
    await open(
      '/maps',
      ['town', 'cave', 'keep'].map((id) => map(id, id === place ? tokens : {})),
      { tabletop },
    )
    const shown = shownMap()
    act(() => view?.selectMap('town'))
    cleanup()
    return shown
  }
  // In a fight without figures, they stand elsewhere all the time.
  expect([await openOn('town'), await openOn('town'), await openOn('cave'), await openOn('keep')]).toEqual([
    'cave',
    'cave',
    'cave',
    'keep',
  ])
})

test('a player’s screen has nothing of what is hidden', async () => {
  sit()
  const hidden = { visibility: 'dm', x: 0.5, y: 0.5 }
  const token = (id: string, visibility: string) => {
    return { id, label: id, kind: 'other', column: 1, row: 1, visibility }
  }
  // Whatever a player must not learn has "Secret" in its text, so a single search for that word
  // covers markers, tokens, entrances, pins and map names. Keep to this when adding hidden things.
  const maps = [
    map('Open', {
      markers: [{ id: 'm', label: 'Secret marker', description: 'Secret words', ...hidden }],
      grid: { columns: 9, rows: 9 },
      tokens: [token('Secret token', 'dm'), token('Wolf', 'party')],
      tabletop: { playerMovement: true },
      connected: {
        parentMapId: 'cellar',
        links: [{ id: 'l', label: 'Secret way', targetMapId: 'cellar', ...hidden }],
        placements: [{ id: 'p', record: { kind: 'shop', id: 'shop' }, label: 'Secret pin', ...hidden }],
      },
    }),
    map('cellar', { name: 'Secret map', visible: false }),
  ]
  // Puts the settings into the document as well, so that they are searched too.
  isDrawerOpen = true
  // The address asks outright for the hidden map, and for a record that has a hidden pin on the
  // open one. Neither may bring anything of them to the screen.
  await open('/maps?map=cellar&record=shop%3Ashop', maps)
  expect(view?.map.tokens).toMatchObject([{ label: 'Wolf' }])
  // Settings and navigation yield React elements, which are looked at in the rendered document
  // instead. The functions among the other props drop out by themselves in `JSON.stringify`.
  const { settings: _s, navigation: _n, setup, ...data } = view ?? {}
  expect(setup).toBeUndefined()
  const known = JSON.stringify([
    data,
    view?.searchOtherMaps(),
    Object.entries(localStorage),
    Object.entries(sessionStorage),
  ])
  // Shows that the text really holds the map's data. Without this, the search for "Secret" would
  // also succeed on an empty string.
  expect(known).toContain('Wolf')
  expect(known + document.body.innerHTML).not.toContain('Secret')
})

test('the DM decides how players act on a map, while its walls change elsewhere', async () => {
  isDrawerOpen = true
  await open('/maps?map=cave', [map('cave', { tabletop: { playerMovement: false, fog: { enabled: true } } })])
  const user = userEvent.setup()
  // Reads the settings from storage every time, as the page and the other window both write to
  // them.
  const stored = async () => readWorld((await readCampaign()).journal.world).maps[0]?.tabletop
  await user.click(await screen.findByRole('button', { name: 'Turn on Automatic' }))
  await waitFor(() => expect(screen.queryByRole('button', { name: 'Turn on Automatic' })).toBeNull())
  // One press sets two things: movement becomes automatic, and players are allowed to move at all,
  // which the map began without.
  expect(await stored()).toMatchObject({ movement: 'auto', playerMovement: true })

  await user.click(screen.getByRole('button', { name: /^Scene permissions & vision/ }))
  // This and the next two choices stay unsaved in the form while the stored map changes
  // underneath.
  await user.selectOptions(screen.getByLabelText('Automatic vision'), 'party')
  await user.click(screen.getByLabelText(/^Turn manual fog off/))
  await user.click(screen.getByLabelText('Hide grid lines from everyone'))
  const walls = [{ id: 'w', a: { x: 0, y: 0 }, b: { x: 1, y: 1 } }]
  // Plays the other window. It keeps the settings that are stored by now and adds walls and
  // darkness, which the open form knows nothing of.
  await changeCampaign((table) => {
    const world = readWorld(table.journal.world)
    const maps = world.maps.map((each) => map('cave', { tabletop: { ...each.tabletop, ambientLight: false, walls } }))
    return { ...table, journal: { ...table.journal, world: { ...emptyWorld(), ...world, maps } } }
  })
  await act(showNewest)
  await user.click(screen.getByRole('button', { name: 'Save scene settings' }))
  await screen.findByText('Recorded.')
  // Both sides must survive: vision and grid from the form, light and walls from the other window.
  // Saving the form's whole state from when it was opened would wipe out the walls.
  expect(await stored()).toMatchObject({ vision: 'party', gridHidden: true, ambientLight: false, walls })
  expect((await stored())?.fog.enabled).toBe(false)
  await user.click(screen.getByLabelText('Hide grid lines from everyone'))
  await user.click(screen.getByRole('button', { name: 'Save scene settings' }))
  // Showing the grid again removes the key instead of storing false, so the check is for its
  // absence.
  await waitFor(async () => expect(await stored()).not.toHaveProperty('gridHidden'))
})
