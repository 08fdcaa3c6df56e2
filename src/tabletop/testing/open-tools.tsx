/*
 * Sets up a stored campaign with one map and runs the toolbox hook on it, so that tests can work
 * the map's tools without the map itself. The map goes into storage, comes back through the
 * followed snapshot and reaches `useToolbox` in `Ready`, which leaves each render's toolbox in
 * `current`. The helpers look that up at every step, so a press meets the handlers of the latest
 * render. What came of it is read from storage again, not from the screen.
 */
import { createMemoryHistory, createRootRoute, createRouter, RouterProvider } from '@tanstack/react-router'
import { act, render, waitFor } from '@testing-library/react'
import type { KeyboardEvent } from 'react'
import { expect, onTestFinished } from 'vitest'
import { findById } from '#model/base/index-of-id.ts'
import type { MapPoint } from '#model/records/world/map-point.ts'
import { mapRecordSchema } from '#model/records/world/map-record.ts'
import { mapTabletopSettings } from '#model/records/world/tabletop-settings.ts'
import { emptyWorld, readWorld } from '#model/records/world/world-state.ts'
import { campaign, purse } from '#model/testing/campaign.ts'
import { followCampaign, getSnapshot } from '#ledger/snapshot.ts'
import { useTable } from '#ledger/use-ledger.ts'
import { PreferencesProvider } from '#platform/preferences/preferences-provider.tsx'
import { changeCampaign, readCampaign } from '#storage/db/change-table.ts'
import { defaultSeat, setSeat } from '#storage/device/seat.ts'
import { ensureDeviceCampaignReady } from '#storage/ops/seed-campaign.ts'
import { createMapCamera } from '../camera/map-camera.ts'
import type { TurnStatus } from '../tools/scene-tool.ts'
import type { Toolbox } from '../tools/toolbox.ts'
import { useToolbox } from '../tools/use-toolbox.tsx'

/**
 * `map` holds fields laid over the default map, and `turn` is passed to the toolbox as it is.
 */
export interface Scene {
  tokens?: object[]
  map?: object
  player?: boolean
  turn?: TurnStatus
}

/** A map of ten by ten squares, and the tools that lie beside it. */
export async function openTools({ tokens = [], map: fields = {}, player = false, turn }: Scene) {
  // Parsed by the record's own schema, so a test can't begin with a map that the schema refuses.
  // The id should stay `bridge`, as `Ready` looks the map up by it.
  const map = mapRecordSchema.parse({
    id: 'bridge',
    name: 'Bridge',
    image: 'data:image/png;base64,AAAA',
    locationId: null,
    visible: true,
    anchors: [],
    markers: [],
    grid: { columns: 10, rows: 10 },
    tokens,
    ...fields,
  })
  await ensureDeviceCampaignReady()
  await changeCampaign(() => campaign({ purses: [purse()], journal: { world: { ...emptyWorld(), maps: [map] } } }))
  // Set before the first render, so the toolbox is never rendered for another seat first.
  if (player) setSeat({ ...defaultSeat, role: 'player', purseIds: ['ana'] })
  onTestFinished(followCampaign())
  const camera = createMapCamera()
  const size = { width: 1000, height: 1000 }
  // The size is written by hand, as no map is rendered here to measure. At 1000 pixels, each of
  // the ten default columns is 100 wide.
  camera.write({ ...camera.read(), viewport: size, fitted: size })
  let current: Toolbox | undefined
  let renders = 0
  function Tools() {
    const table = useTable()
    return table && <Ready table={table} />
  }
  function Ready({ table }: { table: Parameters<typeof useToolbox>[0]['table'] }) {
    const shown = findById(readWorld(table.journal.world).maps, 'bridge') ?? map
    current = useToolbox({
      map: shown,
      table,
      camera,
      selectedToken: '',
      turnStatus: turn,
      onTokenSelect: () => {},
    })
    // Lets a test tell whether something rendered the tools again, through `count`.
    renders += 1
    return (
      <>
        {current.contextControls}
        {current.feedback}
        {current.overlay}
      </>
    )
  }
  const routeTree = createRootRoute({ component: Tools })
  const view = render(
    <RouterProvider router={createRouter({ routeTree, history: createMemoryHistory() }) as never} />,
    {
      wrapper: PreferencesProvider,
    },
  )
  // The router may show its route later than `render` returns; the helpers need a toolbox to be
  // there.
  await waitFor(() => expect(current).toBeDefined())
  const tools = () => current as Toolbox
  // Each step has its own `act`, so what a press changes is rendered before the next move. A way
  // of one point is a click: down and up at the same place. The result is what `down` answered.
  const drag = async (on: string | undefined, way: readonly MapPoint[], additive = false) => {
    const [start = { x: 0, y: 0 }] = way
    let taken = false
    act(() => void (taken = tools().press.down(start, on, additive)))
    for (const point of way.slice(1)) act(() => void tools().press.move(point))
    await act(async () => void tools().press.up(way.at(-1) ?? start))
    return taken
  }
  const press = (key: string, fields: Partial<KeyboardEvent> = {}) => {
    const surface = document.body
    const event = { key, target: surface, currentTarget: surface, preventDefault() {}, ...fields } as KeyboardEvent
    // The pointer is taken to be at the centre of `square(5, 5)`. Fields given by the test replace
    // those of the event, such as its target.
    return act(async () => tools().keyboard(event, { x: 0.55, y: 0.55 }))
  }
  const stored = async () => readWorld((await readCampaign()).journal.world).maps[0]
  /** How the map is played on, as the device has it once nothing is on its way any more. */
  const settings = async () => {
    await waitFor(() => {
      const [shown = {}] = readWorld(getSnapshot().table?.journal.world).maps
      // `toBe` compares identity: the toolbox must hold the very settings that belong to the
      // snapshot's map, not merely equal ones.
      expect(tools().scene).toBe(mapTabletopSettings(shown))
    })
    return mapTabletopSettings((await stored()) ?? {})
  }
  // Maps each token's id to its column and row, such as [2, 3]; the two offsets follow where
  // `offsetX` is set.
  const places = async () => {
    const { tokens } = (await stored()) ?? {}
    return Object.fromEntries(
      (tokens ?? []).map(({ id, column, row, offsetX, offsetY }) => [
        id,
        offsetX === undefined ? [column, row] : [column, row, offsetX, offsetY],
      ]),
    )
  }
  return { view, tools, drag, press, places, settings, count: () => renders }
}

/**
 * The centre of a square counted from 0, on a map of ten by ten: column 2, row 0 gives x 0.25 and
 * y 0.05.
 */
export const square = (column: number, row: number): MapPoint => ({ x: (column + 0.5) / 10, y: (row + 0.5) / 10 })
