/*
 * Drives the forms for records, entrances and the party's position against the device's storage,
 * and checks what the screen says as well as what the campaign holds. Each test starts with
 * `open`, which writes a campaign and renders a small screen that reads from the ledger. A saved
 * change therefore comes back to the forms as new props, just as a tap does through the screen's
 * own state.
 */
import { createMemoryHistory, createRootRoute, createRouter, RouterProvider } from '@tanstack/react-router'
import { render, screen, waitFor, within } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { useState } from 'react'
import { beforeEach, expect, onTestFinished, test } from 'vitest'
import { followCampaign } from '#ledger/snapshot.ts'
import { useTable } from '#ledger/use-ledger.ts'
import { emptyMarket } from '#model/records/places/market-state.ts'
import type { MapPoint } from '#model/records/world/map-point.ts'
import type { MapRecord } from '#model/records/world/map-record.ts'
import { emptyWorld, readWorld } from '#model/records/world/world-state.ts'
import { campaign, mapRecord, purse, shop } from '#model/testing/campaign.ts'
import { whenReady } from '#platform/testing/when-ready.ts'
import { changeCampaign, readCampaign } from '#storage/db/change-table.ts'
import { ensureDeviceCampaignReady } from '#storage/ops/seed-campaign.ts'
import { emptyDevice } from '#storage/testing/empty-device.ts'
import { PartyPositionForm } from './party-position-form.tsx'
import { RecordPlacementForm } from './record-placement-form.tsx'

beforeEach(emptyDevice)

/**
 * The fields come last, so a test can override the id too, as the cellar does.
 */
const map = (fields: Partial<MapRecord>) => mapRecord('vale', { name: 'Vale', ...fields })

/**
 * Serves as the stored pin and as the expectation, so a test can show that other changes leave it
 * alone.
 */
const pinned = {
  id: 'pin',
  record: { kind: 'shop', id: 'shop' },
  x: 0.1,
  y: 0.1,
  visibility: 'dm',
  label: 'Sacks',
  style: 'portrait',
} as const

const inn = { id: 'inn', name: 'Inn', kind: 'region', parentId: null, description: '' } as const

function Screen() {
  const table = useTable()
  const [point, setPoint] = useState<MapPoint>()
  const vale = readWorld(table?.journal.world).maps.find(({ id }) => id === 'vale')
  if (!table || !vale) return null
  const form = {
    map: vale,
    table,
    point,
    // Answers at once with a fixed tap. It differs from the pin's 0.1 and 0.1, so that a move can
    // be seen.
    begin: () => setPoint({ x: 0.25, y: 0.75 }),
    // Forgets the tap, as the next placement needs one of its own.
    done: () => setPoint(undefined),
  }
  return (
    <>
      <RecordPlacementForm {...form} reveal />
      <PartyPositionForm {...form} />
    </>
  )
}

async function open() {
  // The device's campaign has to exist before it can be changed.
  await ensureDeviceCampaignReady()
  const maps = [map({ connected: { links: [], placements: [pinned] } }), map({ id: 'cellar', name: 'Cellar' })]
  await changeCampaign(() =>
    campaign({
      purses: [purse()],
      shops: [shop(), shop({ id: 'lair', name: 'Lair' })],
      journal: {
        market: { ...emptyMarket(), locations: [inn], currentLocationId: 'inn' },
        world: { ...emptyWorld(), maps },
      },
    }),
  )
  // What `followCampaign` returns is run when the test ends, so that following doesn't go on into
  // the next one.
  onTestFinished(followCampaign())
  const routeTree = createRootRoute({ component: Screen })
  render(<RouterProvider router={createRouter({ routeTree, history: createMemoryHistory() }) as never} />)
  // The screen draws nothing until the ledger has the map; the pin's line shows that it has
  // arrived.
  await screen.findByText('Sacks · dm')
}

const press = async (name: string) => userEvent.click(await whenReady(() => screen.getByRole('button', { name })))
const choose = async (label: string, option: string) => {
  await userEvent.click(await whenReady(() => screen.getByRole('combobox', { name: label })))
  await userEvent.click(within(screen.getByRole('listbox', { name: label })).getByRole('option', { name: option }))
}
const world = async () => readWorld((await readCampaign()).journal.world)
const connections = async () => (await world()).maps.find(({ id }) => id === 'vale')?.connected

test('a pin that is moved stays the same pin, with its portrait', async () => {
  await open()
  await press('Place record on map')
  await screen.findByText('Choose a record, then tap its position on the map.')
  await choose('Record to place', 'The Full Sack')
  // Choosing a record that already has a pin brings up that pin's label.
  expect(screen.getByLabelText('Pin label (optional)')).toHaveProperty('value', 'Sacks')
  await userEvent.clear(screen.getByLabelText('Pin label (optional)'))
  await press('Choose record position')
  await press('Save record placement')
  // Without a label of its own, it is called as the record.
  await screen.findByText('The Full Sack · dm')
  // Id and style have to survive the move; only the label goes and the position changes.
  const { label: _, ...rest } = pinned
  expect((await connections())?.placements).toEqual([{ ...rest, x: 0.25, y: 0.75 }])
  // The next one is as secret.
  await choose('Record to place', 'Lair')
  expect(screen.getByLabelText('Pin visibility')).toHaveProperty('value', 'dm')
})

test('an entrance needs a name, a place and somewhere to lead', async () => {
  await open()
  // The spaces are there on purpose: the link below has to be called “Stairs”.
  await userEvent.type(screen.getByLabelText('Entrance name'), ' Stairs ')
  await choose('Entrance destination', 'Cellar')
  // No position was tapped yet, so this is refused. Name and destination stay in the form: the
  // second attempt only adds the position.
  await press('Add map entrance')
  await screen.findByText('Name the entrance, choose a destination and tap its map position.')
  await press('Choose entrance position')
  await press('Add map entrance')
  await screen.findByText('Stairs → Cellar')
  // There was no link to copy the visibility from, so it is “party”, although the pin on the same
  // map is “dm”.
  expect((await connections())?.links).toEqual([
    { id: expect.any(String), targetMapId: 'cellar', label: 'Stairs', x: 0.25, y: 0.75, visibility: 'party' },
  ])
  // Players find a trapdoor only later.
  await press('Hide from players')
  // Polls the storage, since nothing on screen is awaited after the press. The placements are
  // compared too: changing a link must not lose them.
  await expect.poll(connections).toMatchObject({ links: [{ visibility: 'dm' }], placements: [pinned] })
  await press('Remove entrance')
  await expect.poll(connections).toMatchObject({ links: [], placements: [pinned] })
})

test('the party goes into the wild, and is nowhere in particular afterwards', async () => {
  await open()
  await press('Move party freely')
  await press('Place party on map')
  await choose('Travel environment', 'Wilderness')
  await choose('Wilderness biome', 'Swamp')
  await userEvent.type(screen.getByLabelText(/^Travel description/), 'Plank road')
  await press('Save party travel position')
  await screen.findByText('Travelling: Wilderness · Swamp · Plank road.')
  // The fields go once the tap is forgotten. Without this wait, the next steps could still meet
  // the old form.
  await waitFor(() => expect(screen.queryByRole('combobox', { name: 'Travel environment' })).toBeNull())
  await press('Place party on map')
  await choose('Travel environment', 'Roads')
  await press('Save party travel position')
  // The description is carried over from the stored position, while the swamp is gone because
  // roads have no biome.
  await screen.findByText('Travelling: Roads · Plank road.')
  await press('Clear free party position')
  await screen.findByText('Place the party anywhere, without creating or choosing a listed location.')
  // The position has to be absent altogether; a null would fail here.
  expect((await world()).partyPosition).toBeUndefined()
})
