/*
 * Drives voyages of the ship Gull through the rendered panels and the campaign stored on the
 * device, from a request to the DM's answer. `open` stores a scene, picks a seat and renders
 * `Port`, which puts the ship's panel, a route planner and the review queue on one page. The tests
 * then click, type and press keys as a player or the DM would. Saved results are read back through
 * `voyages` or `readCampaign`, so they pass only once storage holds them. The last test calls
 * `shipsInPort` directly, without a page.
 */
import { createMemoryHistory, createRootRoute, createRouter, RouterProvider } from '@tanstack/react-router'
import { act, fireEvent, render, screen, waitFor, within } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { afterEach, beforeEach, expect, onTestFinished, test } from 'vitest'
import { ReviewCard } from '#app/review-cards.ts'
import { followCampaign } from '#ledger/snapshot.ts'
import { useSeat, useTable } from '#ledger/use-ledger.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { chart, coast } from '#model/testing/sea-chart.ts'
import { fleetOf, gull, gullOf, voyage } from '#model/testing/ship.ts'
import { atSea } from '#model/testing/ship-at-sea.ts'
import { manager } from '#model/testing/working-mill.ts'
import { ReviewCardContext } from '#shell/review/review-cards.ts'
import { changeCampaign, readCampaign } from '#storage/db/change-table.ts'
import { defaultSeat, setSeat } from '#storage/device/seat.ts'
import { ensureDeviceCampaignReady } from '#storage/ops/seed-campaign.ts'
import { emptyDevice } from '#storage/testing/empty-device.ts'
import { createMapCamera } from '#tabletop/camera/map-camera.ts'
import { RoutePanel } from '#tabletop/travel/route-panel.tsx'
import { useRoutePlanner } from '#tabletop/travel/use-route-planner.ts'
import { shipsInPort } from '#tabletop/travel/voyage-route.ts'
import { PropertyProposalQueue } from '../../review/property-proposal-queue.tsx'
import { ShipVoyagesPanel } from './ship-voyages-panel.tsx'

beforeEach(emptyDevice)
// The seat outlives a rendered page, so a player's seat from one test would otherwise carry over
// into the next, which may count on the DM's.
afterEach(() => setSeat(defaultSeat))

const camera = createMapCamera()

/**
 * Shows a lone Plan button until the planner is started, then the route panel. The 24 miles a day
 * given here are not the ship's pace: the first test picks Gull at 48. Within this module the name
 * hides the built-in `Map`.
 */
function Map({ table }: { table: CampaignTable }) {
  const seat = useSeat()
  const planner = useRoutePlanner({ map: chart, table, seat, camera, ratio: 1, from: undefined, show: () => {} })
  if (!planner.isOpen) return <button onClick={() => planner.start()}>Plan</button>
  return (
    <RoutePanel planner={planner} map={chart} table={table} isDm={false} milesPerDay={24} requests={null}>
      {null}
    </RoutePanel>
  )
}

function Port() {
  const table = useTable()
  // Looked up in the current table on each render, so the panels follow every saved change. It
  // hides the imported fixture of the same name inside this component.
  const gull = table?.holdings.find(({ id }) => id === 'gull')
  return (
    table &&
    gull && (
      <ReviewCardContext value={ReviewCard}>
        <ShipVoyagesPanel holding={gull} vessel={gullOf(table)} />
        <Map table={table} />
        <PropertyProposalQueue />
      </ReviewCardContext>
    )
  )
}

/**
 * Without `purseId` the page opens in the default seat, which is the DM's. The order matters: the
 * device's campaign has to be ready before it is replaced by the scene, and the scene and the seat
 * are set before anything renders. What `followCampaign` returns is run when the test ends, so no
 * test keeps following the campaign of another.
 */
async function open(table: CampaignTable, purseId?: string) {
  await ensureDeviceCampaignReady()
  await changeCampaign(() => table)
  onTestFinished(followCampaign())
  if (purseId) setSeat({ ...defaultSeat, role: 'player', purseIds: [purseId] })
  const routeTree = createRootRoute({ component: Port })
  render(<RouterProvider router={createRouter({ routeTree, history: createMemoryHistory() }) as never} />)
}

const press = async (name: string) => userEvent.click(await screen.findByRole('button', { name }))
/**
 * Reads from storage rather than from the page. A click only starts a save, so callers poll this
 * with `waitFor` or first wait for a text that shows the save is through.
 */
const voyages = async () => fleetOf(await readCampaign()).voyages

test('a player draws a way, asks for the voyage, and the ship sails with the DM’s yes', async () => {
  await open(coast(), 'ana')
  await userEvent.type(await screen.findByLabelText('Route / travel notes'), 'Mind the skerries.')
  await press('Plan')
  await press('Ship voyage')
  await userEvent.selectOptions(screen.getByLabelText('Ship'), 'Gull · 48 mi/day')
  await userEvent.selectOptions(screen.getByLabelText('To'), 'Mill')
  const tiles = screen.getByLabelText('Intermediate route tiles')
  // Typed tiles count from 1, column first, so "5,5" is column 4, row 4 in the stored points, and
  // "0,4" lies outside the grid. Three backspaces take away just "0,4", and "7,5" makes the second
  // waypoint column 6, row 4.
  await userEvent.type(tiles, '5,5; 0,4')
  screen.getByText('A waypoint is outside the grid.')
  await userEvent.type(tiles, '{Backspace}{Backspace}{Backspace}7,5')
  await press('Use in voyage request')

  // The legs are 4, 2 and 4 squares long, a diagonal step counting as one. Ten squares of 12 miles
  // (63360 ft) are 120 miles, which at 48 miles a day take 2.5 days, or 3600 minutes.
  await screen.findByText('Mapped duration: 3600 minutes')
  await press('Save')
  await screen.findByText(/Awaiting DM review\./)
  // Both ends lie in row 0 and the two waypoints in row 4: columns 0 and 9 leave no remainder when
  // divided by 9, while 4 and 6 do.
  const way = [0, 4, 6, 9].map((column) => ({ column, row: column % 9 === 0 ? 0 : 4 }))
  expect(await voyages()).toMatchObject([
    {
      status: 'proposed',
      payerId: 'ana',
      crewPurseIds: ['ana'],
      routeNotes: 'Mind the skerries.',
      mapRoute: { points: way },
    },
  ])

  act(() => setSeat(defaultSeat))
  await screen.findByText('Proposed voyage Docks → Mill · 2.5 days')
  // Several buttons on the page carry this name, and the second one found is pressed. Were there
  // only one, the click would land on the body, do nothing, and let the wait below fail.
  const [, card] = await screen.findAllByRole('button', { name: 'Approve voyage' })
  // Not by the mouse: cards take two clicks in a row for a double one.
  fireEvent.click(card ?? document.body)
  await waitFor(async () => expect((await voyages())[0]?.status).toBe('active'))
  // Needs no wait of its own: the ship's mode is expected to change in the same save as the
  // voyage's status.
  expect(gullOf(await readCampaign()).mode).toBe('sailing')
  await waitFor(() => expect(screen.queryByText(/Awaiting DM review\./)).toBeNull())
})

test('where nobody sails the ship, the DM reads it and puts somebody aboard to work', async () => {
  await open(coast({ fleet: { voyages: [{ ...voyage, crewPurseIds: [] }] } }))
  const card = await screen.findByRole('article', { name: /^Ships: Gull, Proposed voyage/ })
  within(card).getByText(/^The ship needs its minimum paid crew/)
  // By key, here and below: cards take two clicks in a row for a double one, and the last test has just ended with one.
  within(card).getByLabelText('Ana works as sailing crew').focus()
  // Ticking Ana changes only the plan on the card, not the stored voyage. The sentence about the
  // crew is judged by that plan, so it goes at once, while the tick stays on offer because the
  // stored voyage still has no crew.
  await userEvent.keyboard(' ')
  expect(within(card).queryByText(/^The ship needs its minimum paid crew/)).toBeNull()
  within(card).getByRole('button', { name: 'Approve voyage' }).focus()
  await userEvent.keyboard('{Enter}')
  await waitFor(async () => expect(await voyages()).toMatchObject([{ status: 'active', crewPurseIds: ['ana'] }]))
})

// The voyage itself is in order here; the 5 cp of arrears on the vessel are the obstacle. The
// pattern wants both halves of the sentence: what is wrong, and the name of the section where it
// is put right.
test('before the DM lets a ship go that owes money, they read where that is paid', async () => {
  await open(coast({ vessel: { arrearsCopper: 5 }, fleet: { voyages: [voyage] } }))
  const card = await screen.findByRole('article', { name: /^Ships: Gull, Proposed voyage/ })
  within(card).getByText(/^Settle ship maintenance arrears .* “Ship expenses”/)
})

/**
 * Nine squares along the top row. At 12 miles each that makes 108 miles, the distance behind the
 * figures in the two tests below.
 */
const crossing = {
  mapId: 'chart',
  grid: chart.grid ?? expect.fail('The chart has no squares.'),
  points: [0, 9].map((column) => ({ column, row: 0 })),
}

test('a ship sails at its present pace and over the map’s present squares, whatever these were when somebody asked', async () => {
  // Squares of 6 miles make the same way 54 miles long, and 810 minutes for it mean 96 miles a
  // day. Both differ from the present: 108 miles at 48 a day are 2.25 days, or 3240 minutes. The
  // card has to show the new figure before approval, and approval has to store it along with the
  // present grid.
  const grid = { ...crossing.grid, feetPerTile: 6 * 5280 }
  const asked = { ...voyage, durationMinutes: 810, mapRoute: { ...crossing, grid } }
  await open(coast({ fleet: { voyages: [asked] } }))
  const card = await screen.findByRole('article', { name: /^Ships: Gull, Proposed voyage .* 2\.25 days/ })
  // By key: cards take two clicks in a row for a double one.
  within(card).getByRole('button', { name: 'Approve voyage' }).focus()
  await userEvent.keyboard('{Enter}')
  await waitFor(async () =>
    expect(await voyages()).toMatchObject([{ status: 'active', durationMinutes: 3240, mapRoute: crossing }]),
  )
})

test('a voyage that would take decades by now can still be turned down', async () => {
  const table = coast({ fleet: { voyages: [{ ...voyage, mapRoute: crossing }] } })
  const fleet = fleetOf(table)
  // At 0.001 miles a day the 108 miles would take 108,000 days. The card still has to render with
  // such a figure, or there would be no button to deny the voyage with.
  const vessels = fleet.vessels.map((each) => ({ ...each, stats: { ...each.stats, milesPerDay: 0.001 } }))
  await open({ ...table, journal: { ...table.journal, fleet: { ...fleet, vessels } } })
  const card = await screen.findByRole('article', { name: /^Ships: Gull, Proposed voyage/ })
  within(card).getByRole('button', { name: 'Deny voyage' }).focus()
  await userEvent.keyboard('{Enter}')
  await waitFor(async () => expect(await voyages()).toMatchObject([{ status: 'denied' }]))
})

test('whom the DM lets aboard is on the ship, and the others stay ashore', async () => {
  const ask = { propertyId: 'gull', action: 'board', status: 'pending', requestedBy: 'seat' } as const
  const boarding = ['ben', 'cleo'].map((purseId) => ({ ...ask, id: `${purseId}-asks`, purseId }))
  await open(coast({ fleet: { boarding } }))
  // By key: cards take two clicks in a row for a double one.
  const pressFirst = async (name: string) => {
    // Takes the first of the buttons with this name, so the requests are answered in the order
    // they are shown. Waiting for "Approved" before the next press lets Ben's card settle, which
    // leaves Cleo's as the first that can be denied.
    const [first] = await screen.findAllByRole('button', { name })
    first?.focus()
    await userEvent.keyboard('{Enter}')
  }
  await pressFirst('Approve board')
  await screen.findByText('Approved')
  await pressFirst('Deny board')
  await screen.findByText('Denied')
  const fleet = fleetOf(await readCampaign())
  expect(fleet.boarding.map(({ status }) => status)).toEqual(['approved', 'denied'])
  // Ana made no request: she is aboard from the start of the scene. Approval adds Ben to her, and
  // Cleo's denial adds nobody.
  expect(fleet.aboard.map(({ purseId }) => purseId)).toEqual(['ana', 'ben'])
})

test('a way that can’t be read leaves a duration to be typed, on the hour', async () => {
  await open(coast())
  await userEvent.click(await screen.findByRole('combobox', { name: 'Voyage destination' }))
  await userEvent.click(await screen.findByRole('option', { name: /^Mill/ }))
  await userEvent.selectOptions(screen.getByLabelText('Voyage route map'), 'The coast · 63360 ft tiles')
  await screen.findByText(/^Mapped duration/)
  await userEvent.type(screen.getByLabelText('Intermediate route tiles'), '11,1')
  screen.getByText('A waypoint is outside the grid.')
  const days = screen.getByLabelText('Voyage downtime days')
  await userEvent.clear(days)
  // 0.33 days are 7.92 hours, which become 8 full hours, hence the 480 minutes expected below.
  await userEvent.type(days, '0.33')
  expect(screen.queryByText(/^The ship needs its minimum paid crew/)).toBeNull()
  // Ana is ticked beforehand, as the missing sentence above shows, so this click takes her off the
  // crew. The shortage is then named but doesn't keep the request from being saved.
  await userEvent.click(screen.getByLabelText('Ana works as sailing crew'))
  screen.getByText(/^The ship needs its minimum paid crew/)
  await press('Save')
  await waitFor(async () => expect(await voyages()).toMatchObject([{ durationMinutes: 480, payerId: 'fund' }]))
  expect((await voyages())[0]).not.toHaveProperty('mapRoute')
})

test('a ship that ran out of money at sea waits for the DM, who lets it go on with what the rest costs', async () => {
  // One of three days is sailed and has cost 30 cp, so the whole way costs 90. The field offers
  // the larger of that cost and the old budget of 40, shown as 9 sp. A budget covers the whole
  // voyage, including what is already spent, which is why 50 is still too little.
  const crossing = { durationMinutes: 4320, elapsedMinutes: 1440, spentCopper: 30, budgetCopper: 40 }
  const message = 'Insufficient voyage funds, budget or captain spending authority.'
  await open(atSea({ crossing: { ...crossing, status: 'blocked', message } }))
  const card = await screen.findByRole('article', { name: 'Ships: Gull, Voyage to Mill held up' })
  const budget = within(card).getByLabelText<HTMLInputElement>('Maximum travel budget (cp)')
  expect(budget.value).toBe('9 sp')
  await userEvent.clear(budget)
  await userEvent.type(budget, '50')
  within(card).getByText(/^The way costs 9 sp\. With a budget of 5 sp the ship stops at sea\.$/)
  await userEvent.clear(budget)
  await userEvent.type(budget, '90')
  // By key: cards take two clicks in a row for a double one.
  within(card).getByRole('button', { name: 'Resume voyage' }).focus()
  await userEvent.keyboard('{Enter}')
  await screen.findByText('Done')
  expect(await voyages()).toMatchObject([{ status: 'active', budgetCopper: 90 }])
})

test('a ship whose captain was dismissed at sea goes on under the one who was hired since', async () => {
  const message = 'An unattended voyage needs an active, paid captain with manager authority.'
  const captain = manager({ propertyId: 'gull', role: 'Captain' })
  const staff = [
    { ...captain, id: 'red', status: 'dismissed' as const },
    { ...captain, id: 'blue', name: 'Blue' },
  ]
  // With no character in the crew, the only captain left to choose replaces the stored one. "red"
  // is dismissed and no longer among the choices, so the field starts on "blue" without anybody
  // touching it.
  await open(atSea({ staff, crossing: { status: 'blocked', captainId: 'red', crewPurseIds: [], message } }))
  const card = await screen.findByRole('article', { name: 'Ships: Gull, Voyage to Mill held up' })
  expect(within(card).getByLabelText<HTMLInputElement>('Authorized hired captain').value).toBe('Blue · Captain')
  within(card).getByRole('button', { name: 'Resume voyage' }).focus()
  await userEvent.keyboard('{Enter}')
  await screen.findByText('Done')
  expect(await voyages()).toMatchObject([{ status: 'active', captainId: 'blue' }])
})

test('characters who take over a ship at sea don’t sail on what its dismissed captain may spend', async () => {
  const captain = { ...manager({ propertyId: 'gull', role: 'Captain' }), id: 'red', status: 'dismissed' as const }
  await open(atSea({ staff: [captain], crossing: { status: 'blocked', captainId: 'red', crewPurseIds: [] } }))
  const card = await screen.findByRole('article', { name: 'Ships: Gull, Voyage to Mill held up' })
  within(card).getByLabelText('Ana works as sailing crew').focus()
  // Once a character sails, a captain is kept only if the voyage's own is still among those for
  // hire. "red" isn't, so the plan has no captain and null is saved in place of the old id.
  await userEvent.keyboard(' ')
  within(card).getByRole('button', { name: 'Resume voyage' }).focus()
  await userEvent.keyboard('{Enter}')
  await screen.findByText('Done')
  expect(await voyages()).toMatchObject([{ status: 'active', captainId: null, crewPurseIds: ['ana'] }])
})

test('where a port has no berth for a ship, the DM lets it moor without one', async () => {
  const message = 'This ship is too long for the facility.'
  const vessel = { stats: { ...gull.stats, lengthFeet: 61 } }
  // The berth at the pier is refused to a ship 61 feet long, which brings up the tick. It starts
  // out ticked, so resuming right away clears the destination berth.
  await open(atSea({ vessel, crossing: { status: 'blocked', destinationFacilityId: 'pier', message } }))
  const card = await screen.findByRole('article', { name: 'Ships: Gull, Voyage to Mill held up' })
  const tick = within(card).getByLabelText<HTMLInputElement>('Moors in port without a berth')
  expect(tick.checked).toBe(true)
  within(card).getByRole('button', { name: 'Resume voyage' }).focus()
  await userEvent.keyboard('{Enter}')
  await screen.findByText('Done')
  expect(await voyages()).toMatchObject([{ status: 'active', destinationFacilityId: null }])
})

// Each row gives a name, what differs from the usual scene, the purse the player holds and the
// ships expected. A voyage that is still proposed keeps its ship from being planned for again,
// while a denied one sets it free.
test.each([
  ['in port', {}, 'ana', ['gull']],
  ['of others', {}, 'chest', []],
  ['out of the water', { vessel: { mode: 'dry-storage', facilityId: 'yard' } }, 'ana', []],
  ['that waits for a voyage', { fleet: { voyages: [voyage] } }, 'ana', []],
  ['whose voyage was denied', { fleet: { voyages: [{ ...voyage, status: 'denied' }] } }, 'ana', ['gull']],
] as const)('a voyage is planned for ships in port that are free: one %s', (_, scene, purseId, ids) => {
  const seat = { ...defaultSeat, role: 'player', purseIds: [purseId] } as const
  // The rows are constants and thus read-only in type, which `coast` doesn't take as they are,
  // hence the cast.
  expect(shipsInPort(coast(scene as Parameters<typeof coast>[0]), chart, seat).map(({ id }) => id)).toEqual(ids)
})
