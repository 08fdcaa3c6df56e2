/*
 * Mounts the map library, the session bar, the map editors and the artwork on top of a stored
 * campaign and works them through their labels and buttons. `open` writes a campaign with three
 * maps, starts to follow it and only then renders, so that the component finds these maps in the
 * ledger. Changes that come from outside the form under test go through `runCommand` or
 * `encounterRequest`. Results are checked on the screen and, through `world` and `vale`, in what
 * the campaign has stored. The device is emptied before each test, since drafts, seats and maps
 * would otherwise carry over.
 */
import { createMemoryHistory, createRootRoute, createRouter, RouterProvider } from '@tanstack/react-router'
import { cleanup, render, screen, waitFor } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { useState } from 'react'
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { encounterRequest } from '#ledger/encounters/encounter-request.ts'
import { runCommand } from '#ledger/run.ts'
import { followCampaign } from '#ledger/snapshot.ts'
import { useLedgerValue, useTable } from '#ledger/use-ledger.ts'
import { mapOfFight } from '#model/checks/world/encounter-scene.ts'
import { type MapRecord, mapRecordSchema } from '#model/records/world/map-record.ts'
import { emptyWorld, readWorld } from '#model/records/world/world-state.ts'
import { campaign, purse } from '#model/testing/campaign.ts'
import { PreferencesProvider } from '#platform/preferences/preferences-provider.tsx'
import { toast } from '#platform/toasts.ts'
import { publishNoRoom, publishRoomState } from '#rooms/room-state-store.ts'
import { changeCampaign, readCampaign } from '#storage/db/change-table.ts'
import { forgetRoomSeat, saveRoomSeat } from '#storage/device/room/room-seat.ts'
import { defaultSeat, setSeat } from '#storage/device/seat.ts'
import { ensureDeviceCampaignReady } from '#storage/ops/seed-campaign.ts'
import { emptyDevice } from '#storage/testing/empty-device.ts'
import { ThemedPromptHost } from '#ui/dialogs/themed-prompt-host.tsx'
import { CombatGridSettings } from './editor/combat-grid-settings.tsx'
import { MapImportForm } from './editor/map-import-form.tsx'
import { MapArtwork } from './map-artwork.tsx'
import { MapLibrary } from './map-library.tsx'
import { MapSessionBar } from './map-session-bar.tsx'

beforeEach(emptyDevice)
afterEach(() => setSeat(defaultSeat))

/**
 * `fields` is spread last, so a test can override any of these defaults, as the cellar does with
 * `visible`. The schema parse makes a wrong fixture fail here rather than somewhere in a
 * component.
 */
const map = (fields: object) =>
  mapRecordSchema.parse({
    image: 'data:image/png;base64,AAAA',
    locationId: null,
    visible: true,
    anchors: [],
    markers: [],
    ...fields,
  })
/**
 * Its place on the bridge is what locks that map's grid in the import form.
 */
const token = {
  id: 'goblin',
  kind: 'other',
  label: 'Goblin',
  column: 1,
  row: 1,

  visibility: 'party',
}
/**
 * Each of the three plays a part: the vale has no type or grid, the bridge is a shared battle map
 * with a token on it, and the cellar is a battle map that players may not see. Tests refer to them
 * by index, so their order matters.
 */
const maps = [
  map({ id: 'vale', name: 'Vale' }),
  map({ id: 'bridge', name: 'Bridge', type: 'battle', grid: { columns: 20, rows: 10 }, tokens: [token] }),
  map({ id: 'cellar', name: 'Cellar', type: 'battle', visible: false }),
]

/**
 * The order counts: the device campaign has to be ready before it can be changed, and the maps
 * have to be stored before the ledger is followed and the component renders. Following ends with
 * the test, not with the unmounting, so a test may call this more than once.
 */
async function open(component: () => React.ReactNode) {
  await ensureDeviceCampaignReady()
  await changeCampaign(() => campaign({ purses: [purse()], journal: { world: { ...emptyWorld(), maps } } }))
  onTestFinished(followCampaign())
  const routeTree = createRootRoute({ component })
  const router = createRouter({ routeTree, history: createMemoryHistory() })
  // The prompt host stands beside the router because the question that follows "Remove map" is
  // answered in it.
  render(
    <>
      <RouterProvider router={router as never} />
      <ThemedPromptHost />
    </>,
    { wrapper: PreferencesProvider },
  )
}

/**
 * A string has to match the whole name of the button, so `press('Remove')` finds the one in the
 * prompt and not "Remove map". A pattern is used where the name goes on with a count or a state.
 * Waiting for the button lets a test press what an earlier step is still bringing up.
 */
const press = async (name: string | RegExp) => userEvent.click(await screen.findByRole('button', { name }))
const vale = async () => (await world()).maps.find(({ id }) => id === 'vale') as MapRecord
/**
 * Reads the stored campaign anew at each call, so it shows what was saved and not what a component
 * holds in its state.
 */
const world = async () => readWorld((await readCampaign()).journal.world)

test('the DM finds a map by what it is for, and brings the players there', async () => {
  // The library and the bar share one selection, so choosing a map in the first changes what the
  // second offers to activate.
  await open(function Library() {
    const [currentId, setCurrentId] = useState('vale')
    const all = readWorld(useLedgerValue((table) => table.journal.world)).maps
    return (
      <>
        <MapLibrary maps={all} currentId={currentId} select={setCurrentId} />
        <MapSessionBar map={all.find(({ id }) => id === currentId)} />
      </>
    )
  })
  await press(/^Map library · 3/)
  await userEvent.type(screen.getByLabelText('Search maps'), 'Battle')
  // The search matches the type here, not the name: "Battle" leaves out the vale, which was given
  // no type, while the cellar can still be pressed below.
  expect(screen.queryByRole('button', { name: /Vale/ })).toBeNull()
  await press(/^Cellar battle · Private/)
  // The cellar is private, so choosing it brings this advice. The bridge, which is shared, can be
  // activated right after.
  await screen.findByText('Share this map in its editor before activating it.')
  await press(/^Map library/)
  await press(/^Bridge/)
  await press('Activate for players')
  await press('Restrict browsing to active scene')
  // The button changes its name once browsing is restricted. Waiting for the new name makes sure
  // that the change has arrived before the stored world is read.
  await screen.findByRole('button', { name: 'Allow shared-scene browsing' })
  expect((await world()).tabletop).toMatchObject({ activeMapId: 'bridge', playerBrowsing: false, camera: null })
  await press('Clear active scene')
  await screen.findByText('Not directed')
  // With no active scene there is nothing to restrict browsing to, so the button is gone under
  // both of its names.
  expect(screen.queryByRole('button', { name: /browsing/ })).toBeNull()
})

test('a new grid fits the squares of a picture once these are counted', async () => {
  const media = { width: 1680, height: 1120 }
  // The media joins after the parse, because it has nothing but a size and the schema is not meant
  // to judge it. The size is all that the grid needs.
  const drawn = { ...map({ id: 'hall', name: 'Hall' }), tabletop: { media } } as MapRecord
  await open(function Editor() {
    const [map, change] = useState(drawn)
    return <CombatGridSettings map={map} change={change} />
  })
  await press(/^Combat grid settings/)
  await userEvent.click(await screen.findByRole('checkbox', { name: 'Enable tile grid' }))
  const read = (label: string) => Number((screen.getByLabelText(label) as HTMLInputElement).value)
  // Squares are as wide as the picture divided by the columns, and only whole rows count. With 25
  // columns a square has 1680 / 25 = 67.2 pixels, 1120 / 67.2 gives 16 whole rows, and these cover
  // 16 × 67.2 / 1120 = 96% of the height. With 24 columns a square has 70 pixels and 16 rows fit
  // exactly. With 31 it has about 54.19, so 20 rows cover 96.8%.
  for (const [columns, rows, height] of [
    [25, 16, 96],
    [24, 16, 100],
    [31, 20, 96.8],
  ] as const) {
    // Typing goes digit by digit, so the form passes through an empty field and through 2 or 3
    // columns on the way. The rows have to follow the final number whatever these made of them.
    await userEvent.clear(screen.getByLabelText('Grid columns'))
    await userEvent.type(screen.getByLabelText('Grid columns'), String(columns))
    expect([read('Grid rows'), read('Grid height (%)')]).toEqual([rows, height])
  }
})

test('a map keeps its squares while tokens stand on them, and comes back after it was removed', async () => {
  const bridge = maps[1] as MapRecord
  // Collects what `close` is called with, to show below that saving closes the form once and that
  // removing does not.
  const closed: (string | undefined)[] = []
  await open(function Editor() {
    const table = useTable()
    return table && <MapImportForm map={bridge} table={table} close={(id) => closed.push(id)} />
  })
  // The bridge has a token, so a click must leave the grid switched on.
  const grid = await screen.findByRole('checkbox', { name: 'Enable tile grid' })
  await userEvent.click(grid)
  expect(grid).toHaveProperty('checked', true)

  // A scene file that brings its own grid: 2 × 2 squares of 50 pixels. Taking it over would
  // replace the 20 × 10 squares that the token stands on, so the form has to turn it down.
  const scene = {
    format: 0.3,
    resolution: { map_origin: { x: 0, y: 0 }, map_size: { x: 2, y: 2 }, pixels_per_grid: 50 },
    image: 'iVBORw0K',
  }
  // Without `applyAccept: false`, user-event drops files that don't fit the input's `accept`
  // attribute, and the form might never see this one. The capitals in the extension check that its
  // case doesn't matter.
  await userEvent.upload(
    screen.getByLabelText('Map artwork or video'),
    new File([JSON.stringify(scene)], 'Bridge.UVTT'),
    { applyAccept: false },
  )
  await screen.findByText("Import this file as a new map to preserve the existing scene's tokens and grid.")

  const width = screen.getByLabelText('Grid width (%)')
  await userEvent.clear(width)
  // The field shows percent, the record keeps a fraction: 12.3 is stored as 0.123.
  await userEvent.type(width, '12.3')
  await press('Remove map')
  await press('Remove')
  await screen.findByText(/brings it back/)
  // The map is gone from the store while its form stays open with the DM's changes, so saving can
  // put it back.
  expect((await world()).maps).toHaveLength(2)
  await press('Save map')
  await waitFor(() => expect(closed).toEqual(['bridge']))
  // The map returns at the end of the list, with its token and its other fields as they were and
  // only the new width changed.
  expect((await world()).maps.at(-1)).toEqual({ ...bridge, grid: { ...bridge.grid, width: 0.123 } })
})

test('a fight holds on to its map until its loot is given', async () => {
  await open(function Editor() {
    const table = useTable()
    return table && <MapImportForm map={maps[0]} table={table} close={() => undefined} />
  })
  // The fight needs a real encounter, since its id ties the map's combat to the loot that is still
  // to be given.
  const { id } = await encounterRequest('encounters/create', { code: 'device' })
  await runCommand({
    kind: 'map-combat-transition',
    before: null,
    binding: {
      id: 'fight',
      encounterId: id,
      encounterRevision: 0,
      mapId: 'bridge',
      mode: 'theatre',
      phase: 'active',
      showPlayers: true,
      scaleConfirmed: false,
      returnMapId: 'vale',
      returnCamera: { x: 0.5, y: 0.5, zoom: 1 },
    },
    beforeSession: null,
  })
  // The fight is still active, so this press has to end in a toast and not in the prompt.
  await press('Remove map')
  // What can't be done isn't asked about.
  await waitFor(() => expect(toast.getToasts()).toContainEqual(expect.objectContaining({ title: mapOfFight })))
  // Each step names the revision that it builds on. Concluding takes the encounter from 0 to 1, so
  // the award has to name 1.
  await encounterRequest('encounters/conclude', { id, revision: 0 })
  await encounterRequest('encounters/award', { id, revision: 1 })
  await press('Remove map')
  await press('Remove')
  await screen.findByText(/brings it back/)
  // Removing the map takes the finished fight's binding along, so nothing in the world points to a
  // map that no longer exists.
  expect((await world()).combat).toBeUndefined()
})

test('what the DM writes of a map joins what it became elsewhere, and the DM decides what both changed', async () => {
  await open(function Editor() {
    const table = useTable()
    return table && <MapImportForm map={maps[0]} table={table} close={() => undefined} />
  })
  const name = await screen.findByLabelText('Map name')
  screen.getByText('Players who open it see all of it.')
  // Reads the vale right before the command, so that `before` agrees with the store and the change
  // counts as one made on the current record.
  const changeElsewhere = async (fields: Partial<MapRecord>) => {
    const before = await vale()
    await runCommand({ kind: 'map-save', mapId: 'vale', before, map: { ...before, ...fields } })
  }
  // Typing appends, so the draft becomes "Vale of ash" while the stored name is still "Vale".
  await userEvent.type(name, ' of ash')
  const media = { id: 'theirs', sha256: 'a'.repeat(64), mime: 'image/png', width: 300, height: 100 }
  // Touches only fields that the DM has left alone. These flow into the open form, and the typed
  // name stays.
  await changeElsewhere({ visible: false, tabletop: { media } as NonNullable<MapRecord['tabletop']> })
  await waitFor(() => expect(screen.getByLabelText(/^Share this map/)).toHaveProperty('checked', false))
  expect(name).toHaveProperty('value', 'Vale of ash')

  // Now both sides have changed the name. The form can't join that, so it blocks saving until the
  // DM chooses one.
  await changeElsewhere({ name: 'Lower Vale' })
  await screen.findByText('Changed elsewhere, too: name. Nothing was saved.')
  expect(screen.getByRole('button', { name: 'Save map' })).toHaveProperty('disabled', true)
  await press('Keep mine')
  await press('Save map')
  // The DM's name wins, but `visible: false` from elsewhere survives: the choice settles the field
  // in conflict and not the whole record.
  await expect.poll(vale).toMatchObject({ name: 'Vale of ash', visible: false })
})

test('a film whose file is missing shows its small picture, says why, and can be tried again', async () => {
  // No file with this id was ever stored on the emptied device and no room is joined, so the
  // original can't be found, before or after the retry.
  const media = { id: 'film', sha256: 'a'.repeat(64), mime: 'video/webm', width: 300, height: 100 }
  const river = map({ id: 'river', name: 'River', tabletop: { media } })
  await open(() => <MapArtwork map={river} />)
  await screen.findByText(/^This map's original is missing/)
  await press('Retry map artwork')
  await screen.findByText(/^This map's original is missing/)
  // What remains is the small picture in the record itself, shown as an image and without a button
  // to play it.
  expect(screen.getByRole('img', { name: 'River' })).toHaveProperty('src', river.image)
  expect(screen.queryByRole('button', { name: 'Play map animation' })).toBeNull()
})

test('a picture that a broken line kept away is asked for again by itself', async () => {
  let isBroken = true
  // A `TypeError` is what `fetch` rejects with when the network fails. Once the line is back, the
  // stub answers with an empty object, which is no usable manifest.
  vi.stubGlobal('fetch', async () => {
    if (isBroken) throw new TypeError('Failed to fetch')
    return Response.json({})
  })
  await ensureDeviceCampaignReady()
  // The seat and the joined state together make the device a member of a room, so the artwork
  // turns to the server for its file.
  saveRoomSeat({
    code: 'K7MQ2P',
    token: 't',
    seatId: 's',
    role: 'dm',
    purseIds: [],
    revision: 1,
    pending: [],
    batchId: 'b',
  })
  publishRoomState({ joined: true })
  // The seat, the room state and the stubbed `fetch` outlive the component, so they are undone
  // even if the test fails.
  onTestFinished(() => {
    forgetRoomSeat()
    publishNoRoom()
    vi.unstubAllGlobals()
  })
  const media = { id: 'far', sha256: 'b'.repeat(64), mime: 'image/png', width: 300, height: 100 }
  const river = map({ id: 'river', name: 'River', tabletop: { media } })
  render(<MapArtwork map={river} />, { wrapper: PreferencesProvider })
  await screen.findByText(/^The server can’t be reached/)
  // The line has to work before the event is sent, or the new attempt would fail the same way.
  isBroken = false
  window.dispatchEvent(new Event('online'))
  // A different message proves that a second request went out with nobody pressing retry: this one
  // comes from the server's answer, not from the broken line.
  await screen.findByText('The map manifest is unavailable.')
})

test('a new map that begins with a file takes nothing from the one that an earlier page left', async () => {
  // Each call stands for a new page: `cleanup` takes the form away, and what the device has kept
  // of it stays.
  const importing = (file?: File) =>
    open(function Editor() {
      const table = useTable()
      return table && <MapImportForm file={file} table={table} close={() => undefined} />
    })
  const name = () => screen.findByLabelText<HTMLInputElement>('Map name')
  await importing()
  await userEvent.type(await name(), 'Old cellar')
  cleanup()
  // A text file is no map, so the import ends in an alert. Even then the name of the old draft
  // must not slip into the form.
  await importing(new File(['?'], 'mill.txt'))
  await screen.findByRole('alert')
  expect((await name()).value).toBe('')
  cleanup()
  await importing()
  // The form that began with a file has not overwritten the earlier draft either. The name may
  // come in after the first render, so this waits for it.
  await waitFor(async () => expect((await name()).value).toBe('Old cellar'))
})
