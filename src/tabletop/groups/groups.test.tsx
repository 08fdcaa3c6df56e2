/*
 * Runs the dock, the placing hint, the inspector and grid mode together on one map, with a
 * campaign kept in the device's storage. `openMap` stores the campaign, follows it, renders the
 * page and returns helpers that act through the toolbox and read results back from storage.
 * Commands finish later than the click that sends them, so the tests wait for the stored result,
 * and for `isDone` before they go on. Undoing goes through the message that a command leaves.
 */
import { createMemoryHistory, createRootRoute, createRouter, RouterProvider } from '@tanstack/react-router'
import { act, fireEvent, render, screen, waitFor } from '@testing-library/react'
import { toast } from '#platform/toasts.ts'
import { afterEach, beforeEach, expect, onTestFinished, test } from 'vitest'
import { findById } from '#model/base/index-of-id.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { MapPoint } from '#model/records/world/map-point.ts'
import type { MapRecord } from '#model/records/world/map-record.ts'
import { mapTabletopSettings } from '#model/records/world/tabletop-settings.ts'
import { readWorld } from '#model/records/world/world-state.ts'
import { campaign, mapRecord, purse } from '#model/testing/campaign.ts'
import { followCampaign } from '#ledger/snapshot.ts'
import { useSeat, useTable } from '#ledger/use-ledger.ts'
import { unhurried } from '#platform/testing/unhurried.ts'
import { PreferencesProvider } from '#platform/preferences/preferences-provider.tsx'
import { changeCampaign, readCampaign } from '#storage/db/change-table.ts'
import { ensureDeviceCampaignReady } from '#storage/ops/seed-campaign.ts'
import { emptyDevice } from '#storage/testing/empty-device.ts'
import { createMapCamera } from '../camera/map-camera.ts'
import { useGridMode } from '../grid-mode/use-grid-mode.tsx'
import { MapInspector } from '../inspector/map-inspector.tsx'
import type { Toolbox } from '../tools/toolbox.ts'
import { useToolbox } from '../tools/use-toolbox.tsx'
import { GroupDock } from './group-dock.tsx'
import { PlacingHint } from './placing-hint.tsx'

beforeEach(emptyDevice)
// Messages outlive a test, and `undo` takes the first one that matches, so a leftover could be
// taken for the new one.
afterEach(() => toast.dismiss())

/**
 * The extra fields come last and win over the defaults, as with a visibility of 'dm'.
 */
const token = (id: string, column: number, row: number, fields: object = {}) => ({
  id,
  label: id,
  kind: 'other',
  column,
  row,
  visibility: 'party',
  ...fields,
})

/** A map of ten by ten squares, with all that the DM has for groups. */
async function openMap(tokens: object[], tabletop: object = {}) {
  const map = mapRecord('bridge', { name: 'Bridge', grid: { columns: 10, rows: 10 }, tokens, tabletop })
  await ensureDeviceCampaignReady()
  // Replaces the whole campaign by one with just this map. It has to wait until the device's
  // campaign is ready, and come before the page is rendered.
  await changeCampaign(() =>
    campaign({ purses: [purse()], journal: { world: { ...readWorld(undefined), maps: [map] } } }),
  )
  // What `followCampaign` returns runs at the end of the test, also when the test fails.
  onTestFinished(followCampaign())
  const camera = createMapCamera()
  let current: Toolbox | undefined
  // Defined in here so that it can write `current`. Within `openMap` the name hides the global
  // Map.
  const Map = ({ table }: { table: CampaignTable }) => {
    // Reads the map from the ledger's table again on each render, so that stored changes reach the
    // dock and the inspector.
    const shown = findById(readWorld(table.journal.world).maps, 'bridge') ?? map
    const tools = useToolbox({ map: shown, table, camera, selectedToken: '', onTokenSelect: () => {} })
    const gridMode = useGridMode(shown, tools.busy)
    // Each render replaces the toolbox. Call `tools()` anew at every step, as a kept one would
    // still show the selection and the busy flag of an earlier render.
    current = tools
    const seat = useSeat()
    return (
      <>
        {tools.feedback}
        <PlacingHint group={tools.group} />
        <GroupDock
          map={shown}
          maps={[shown]}
          tools={tools}
          table={table}
          selectMap={() => {}}
          place={tools.group.start}
        />
        <MapInspector
          {...{ map: shown, table, seat, tools, gridMode }}
          onShow={() => {}}
          onEdited={() => {}}
          onClose={() => {}}
          onSelectMore={() => {}}
          onSettings={() => {}}
        />
        {gridMode.dialog}
      </>
    )
  }
  // Until the ledger has a table nothing is rendered and `current` stays undefined, which is what
  // the wait below is for.
  const Page = () => {
    const table = useTable()
    return table && <Map table={table} />
  }
  const routeTree = createRootRoute({ component: Page })
  const router = createRouter({ routeTree, history: createMemoryHistory() })
  render(<RouterProvider router={router as never} />, { wrapper: PreferencesProvider })
  await waitFor(() => expect(current).toBeDefined())
  const tools = () => current as Toolbox
  const stored = async () => readWorld((await readCampaign()).journal.world).maps[0] as MapRecord
  return {
    router,
    tools,
    stored,
    // Selects through the toolbox, not by pointer. `act` lets the dock render before a test looks
    // for its buttons.
    choose: (...ids: string[]) => act(() => tools().selection.select(ids)),
    // A tap without dragging: the pointer moves to the point, then goes down and up on the same
    // spot.
    click: (point: MapPoint) =>
      act(async () => {
        tools().press.move(point)
        tools().press.down(point)
        tools().press.up(point)
      }),
    // Gives each token as column, row and offset by its id, such as ana: [1, 1, 0]. A missing
    // offset reads as 0, and the order of the stored tokens doesn't matter.
    places: async () =>
      Object.fromEntries(
        ((await stored()).tokens ?? []).map(({ id, column, row, offsetX = 0 }) => [id, [column, row, offsetX]]),
      ),
    // The dock's buttons are disabled while busy, so a press before this would do nothing.
    isDone: () => waitFor(() => expect(tools().busy).toBe(false)),
  }
}

/**
 * The middle of a square as a fraction of the ten by ten map: column 1, row 1 gives x 0.15 and y
 * 0.15.
 */
const square = (column: number, row: number): MapPoint => ({ x: (column + 0.5) / 10, y: (row + 0.5) / 10 })
const press = (name: string) => fireEvent.click(screen.getByRole('button', { name }))

/** Takes back what the last message tells of. */
async function undo(text: string | RegExp) {
  // A text given to `match` becomes a pattern, so it may stand anywhere in the title.
  const told = () =>
    toast.getToasts().find((one) => 'title' in one && typeof one.title === 'string' && one.title.match(text))
  await waitFor(() => expect(told()).toBeDefined())
  const last = told()
  // Calls the handler of the message directly, because `openMap` renders nothing that shows
  // messages.
  const action: unknown = last && 'action' in last ? last.action : undefined
  act(() => (action as { onClick: () => void }).onClick())
}

// Wolf stands two columns and one row from ana. With ana on 9, 9 it would need column 11, row 10,
// beyond the last index of 9, so nobody moves. With ana on 5, 5 it lands on 7, 6. Bat isn't
// selected and stays.
test('a group keeps its shape where the DM takes it, unless there is no room for it', async () => {
  const { choose, click, places, isDone } = await openMap([token('ana', 1, 1), token('wolf', 3, 2), token('bat', 8, 8)])
  choose('ana', 'wolf')
  press('Move')
  await click(square(9, 9))
  await screen.findByText('Keep every selected token inside the grid.')
  await unhurried()
  // The refusal has ended the placing. Were it still going on, this press would stop it, and the
  // hint looked for next would be missing.
  press('Move')
  screen.getByText(/Placing 2 · same shape/)
  await click(square(5, 5))
  await waitFor(async () => expect(await places()).toEqual({ ana: [5, 5, 0], wolf: [7, 6, 0], bat: [8, 8, 0] }))
  await isDone()
  await undo('Moved 2 tokens on Bridge')
  await waitFor(async () => expect(await places()).toMatchObject({ ana: [1, 1, 0], wolf: [3, 2, 0] }))
})

test.each(['Place', 'Move'])(
  'whoever presses “%s” by mistake presses it again, and no touch moves anybody',
  async (way) => {
    const { choose, click, places } = await openMap([token('ana', 1, 1), token('wolf', 3, 2)])
    choose('ana', 'wolf')
    press(way)
    screen.getByText(/Placing 2 · /)
    await unhurried()
    // The dock sees that this mode is already being placed and stops it, so the click below has
    // nothing to set down.
    press(way)
    expect(screen.queryByText(/Placing/)).toBeNull()
    await click(square(9, 9))
    expect(await places()).toEqual({ ana: [1, 1, 0], wolf: [3, 2, 0] })
  },
)

test('selecting more ends where it can be seen, also on a tablet that was turned meanwhile', async () => {
  const { choose, tools } = await openMap([token('ana', 1, 1)])
  choose('ana')
  // With a single token and no adding, the dock isn't drawn at all outside the phone layout.
  expect(screen.queryByRole('button', { name: 'Select' })).toBeNull()
  act(() => tools().selection.setAdding(true))
  press('Select')
  expect(tools().selection.isAdding).toBe(false)
})

// Wolf is hidden from the start and ana isn't, so the mixed group offers Hide, which must leave
// both hidden.
test('hidden, locked and resized together, and only a new size is taken back', async () => {
  const { choose, stored, isDone } = await openMap([token('ana', 1, 1), token('wolf', 3, 2, { visibility: 'dm' })])
  choose('ana', 'wolf')
  for (const name of ['Hide', 'Lock']) {
    press(name)
    await isDone()
  }
  // Kept after both changes: undoing the size must lead back to exactly this, still hidden and
  // locked.
  const hidden = (await stored()).tokens
  expect(hidden).toMatchObject([
    { visibility: 'dm', locked: true },
    { visibility: 'dm', locked: true },
  ])
  screen.getByRole('button', { name: 'Show' })
  fireEvent.keyDown(screen.getByRole('button', { name: 'Size' }), { key: 'Enter' })
  fireEvent.click(await screen.findByRole('menuitem', { name: 'Large' }))
  // The empty object matches whatever the second token holds; only the first one's size and anchor
  // are checked.
  await waitFor(async () =>
    expect((await stored()).tokens).toMatchObject([{ sizeClass: 'large', anchor: 'corner' }, {}]),
  )
  await isDone()
  await undo(/Large/)
  await waitFor(async () => expect((await stored()).tokens).toEqual(hidden))
})

test('what is edited of a token waits while another is looked at, and is saved where the token stands by then', async () => {
  const { choose, stored, tools, isDone } = await openMap([token('wolf', 3, 2), token('ana', 1, 1)])
  choose('wolf')
  fireEvent.change(screen.getByLabelText(/^Size/), { target: { value: 'huge' } })
  choose('ana')
  // The unsaved size belongs to wolf and must not show up on ana.
  expect(screen.getByRole('combobox', { name: /^Size/ })).toHaveProperty('value', 'medium')
  choose('wolf')
  // Moves wolf while its edit is still unsaved. Saving must keep column 6, row 6 and not bring
  // back 3, 2. The inspector counts from one, hence col 7, row 7 below.
  act(() => tools().moving.send([{ tokenId: 'wolf', before: { column: 3, row: 2 }, after: { column: 6, row: 6 } }]))
  await isDone()
  screen.getByText('Anchor: Top-left square · col 7, row 7')
  press('Save token controls')
  // Wolf was created first but is expected last, after being moved and saved.
  await waitFor(async () =>
    expect((await stored()).tokens).toMatchObject([{ id: 'ana' }, { sizeClass: 'huge', column: 6, row: 6 }]),
  )
})

/**
 * Both share one offset, so a single shift of the grid can line them up as well as snapping each
 * of them.
 */
const between = [token('ana', 1, 1, { offsetX: 0.3 }), token('bat', 4, 4, { offsetX: 0.3 })]

test.each([
  ['snapping them', 'Snap tokens to the nearest squares', 'Snap 2 tokens', { ana: [1, 1, 0], bat: [4, 4, 0] }],
  ['shifting the grid', 'Align the grid under the tokens', 'Align the grid', { ana: [1, 1, 0], bat: [4, 4, 0] }],
])('grid mode lines up tokens between squares by %s, and back', async (_, way, confirm, lined) => {
  const { choose, places, stored } = await openMap(between, { snap: false })
  // The grid is kept too, since one of the two ways changes it, and undoing must restore both.
  const before = [await places(), (await stored()).grid]
  choose('ana')
  fireEvent.change(screen.getByLabelText('Grid mode'), { target: { value: 'true' } })
  fireEvent.click(await screen.findByRole('radio', { name: way }))
  press(confirm)
  await waitFor(async () => expect(mapTabletopSettings(await stored()).snap).toBe(true))
  expect(await places()).toEqual(lined)
  await undo(/Grid mode on/)
  await waitFor(async () => expect(mapTabletopSettings(await stored()).snap).toBe(false))
  expect([await places(), (await stored()).grid]).toEqual(before)
})

test('the inspector leads to whom its token stands for in the fight', async () => {
  const { router, choose } = await openMap([token('Goblin', 1, 1, { encounterId: 'ambush', combatantId: 'goblin-5' })])
  choose('Goblin')
  fireEvent.click(await screen.findByRole('link', { name: /^Open linked/ }))
  // The link carries the combatant in the location's state, so the test reads it from the router.
  await waitFor(() => expect(router.state.location.state.combatantId).toBe('goblin-5'))
})
