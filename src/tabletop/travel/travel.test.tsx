/*
 * Runs the travel screens against a real campaign in device storage, from drawing a route to
 * arrival. A shared helper stores a campaign, follows it and renders one component inside a
 * router; the tests then click and type as a user would, and check either the page or the stored
 * world. Storage is emptied before each test and the seat is put back after it, because both
 * outlive a render. When a test changes the campaign behind the page's back, it calls showNewest
 * inside act before it goes on.
 */
import { createMemoryHistory, createRootRoute, createRouter, RouterProvider } from '@tanstack/react-router'
import { act, cleanup, render, screen, waitFor, within } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import type { ReactNode } from 'react'
import { afterEach, beforeEach, expect, onTestFinished, test } from 'vitest'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { emptyFinance } from '#model/records/finance/finance-state.ts'
import type { Journey } from '#model/records/party/journey.ts'
import { travelSettings, travelSettingsSchema } from '#model/records/party/travel-settings.ts'
import { mapGridSchema } from '#model/records/world/map-grid.ts'
import type { MapRecord } from '#model/records/world/map-record.ts'
import { emptyWorld, readWorld } from '#model/records/world/world-state.ts'
import { buildReviewQueue } from '#model/rules/review/review-queue.ts'
import { campaign, mapRecord, position, purse } from '#model/testing/campaign.ts'
import { harbour } from '#model/testing/ship.ts'
import { followCampaign, showNewest } from '#ledger/snapshot.ts'
import { useSeat, useTable } from '#ledger/use-ledger.ts'
import { getDialog } from '#platform/dialogs.ts'
import { PreferencesProvider } from '#platform/preferences/preferences-provider.tsx'
import { whenReady } from '#platform/testing/when-ready.ts'
import { changeCampaign, readCampaign } from '#storage/db/change-table.ts'
import { defaultSeat, type Seat, setSeat } from '#storage/device/seat.ts'
import { ensureDeviceCampaignReady } from '#storage/ops/seed-campaign.ts'
import { roomLink, setRoomLink } from '#storage/state/room-link.ts'
import { emptyDevice } from '#storage/testing/empty-device.ts'
import { createMapCamera } from '../camera/map-camera.ts'
import { ArrivalReviewCard } from './arrival-review-card.tsx'
import { useTravel } from '../view/use-travel.ts'
import { JourneyProposalForm } from './journey-proposal-form.tsx'
import { JourneyRequests } from './journey-requests.tsx'
import { JourneyReviewPanel } from './journey-review-panel.tsx'
import { RoutePanel } from './route-panel.tsx'
import { TravelSection } from './travel-section.tsx'
import { TravelSettingsForm } from './travel-settings-form.tsx'
import { useRoutePlanner } from './use-route-planner.ts'

beforeEach(emptyDevice)
afterEach(() => setSeat(defaultSeat))

const coast = { id: 'coast', kind: 'region', name: 'Coast', parentId: null, description: '' } as const
const land = mapRecord('land', { name: 'The land', anchors: [{ locationId: 'coast', x: 0.05, y: 0.05 }] })
/**
 * Ten tiles of 12 miles make the map 120 miles wide, so a tenth of its width is 12 miles. The
 * distances expected below rest on this.
 */
const measured = { ...land, grid: mapGridSchema.parse({ columns: 10, rows: 10, feetPerTile: 12 * 5280 }) }
const ana: Partial<Seat> = { role: 'player', purseIds: ['ana'] }

/** Something that a seat sees of a campaign with this map. */
async function open(map: MapRecord, show: (table: CampaignTable, seat: Seat) => ReactNode, journeys: Journey[] = []) {
  await ensureDeviceCampaignReady()
  await changeCampaign(() =>
    campaign({
      purses: [purse(), purse({ id: 'fund', name: 'Fund', kind: 'party' })],
      journal: {
        finance: { ...emptyFinance(), minuteOfDay: 18 * 60 },
        market: { locations: [coast], currentLocationId: null },
        world: { ...emptyWorld(), maps: [map], journeys },
      },
    }),
  )
  // The returned function ends the following, so one test's subscription doesn't reach into the
  // next.
  onTestFinished(followCampaign())
  const routeTree = createRootRoute({
    component: function Shown() {
      const table = useTable()
      const seat = useSeat()
      // Shows nothing until the table is there, so tests have to wait for their first element.
      return table && show(table, seat)
    },
  })
  // The components contain links, which need a router around them. The memory history keeps them
  // off the address of the test page.
  render(<RouterProvider router={createRouter({ routeTree, history: createMemoryHistory() }) as never} />, {
    wrapper: PreferencesProvider,
  })
}

/**
 * Waits until the button can be found before clicking, so that steps can follow one another
 * although the page redraws in between.
 */
const press = async (name: string | RegExp) =>
  userEvent.click(await whenReady(() => screen.getByRole('button', { name })))
/**
 * Reads from storage, not from the page. A press may return before its change is written, so
 * checks on this usually sit inside waitFor.
 */
const world = async () => readWorld((await readCampaign()).journal.world)
/**
 * The last journey in the list, or undefined if there is none.
 */
const journeyNow = async () => (await world()).journeys?.at(-1)

const camera = createMapCamera()

/**
 * Joins planner, route panel and proposal form with as little around them as the tests need. The
 * route begins where the party stands, if that is known.
 */
function Planner({ table, seat }: { table: CampaignTable; seat: Seat }) {
  const { maps, partyPosition: { x, y } = {} } = readWorld(table.journal.world)
  const map = maps[0] ?? land
  // Compares with undefined because 0 is a valid coordinate: a party at the very edge of the map
  // still gives a starting point.
  const from = x === undefined || y === undefined ? undefined : { x, y }
  const planner = useRoutePlanner({ map, table, seat, camera, ratio: 1, from, show: () => {} })
  if (!planner.isOpen) return <button onClick={() => planner.start()}>Plan</button>
  return (
    <RoutePanel planner={planner} map={map} table={table} isDm={seat.role === 'dm'} milesPerDay={24} requests={null}>
      <JourneyProposalForm
        table={table}
        seat={seat}
        map={map}
        route={{ points: planner.route.waypoints, terrain: planner.terrain }}
        onSent={planner.keep}
      />
    </RoutePanel>
  )
}
const planner = (table: CampaignTable, seat: Seat) => <Planner table={table} seat={seat} />

test('a map without a scale gets one from the DM', async () => {
  await open(land, planner)
  await press('Plan')
  await press('Set this map’s scale')
  const length = screen.getByLabelText('That distance is')
  await userEvent.type(length, '40')
  // The handles start 40% of the width apart, so 40 miles across them make 1 mile 1.00%. getByText
  // throws when nothing matches, which makes this line a check of its own.
  screen.getByText(/^40 mi, so 1 mile is about 1\.00% of the map's width\./)
  await press('Save scale')
  await screen.findByText('The land · scale bar 40 mi ·', { exact: false })
  expect((await world()).maps[0]?.scale).toMatchObject({ distance: 40, unit: 'mi', aspect: 1 })
})

test('a player types a way, sends it, changes it and takes it back', async () => {
  setSeat({ ...defaultSeat, ...ana })
  await open(measured, (table, seat) => (
    <>
      {planner(table, seat)}
      <JourneyRequests table={table} seat={seat} />
    </>
  ))
  await press('Plan')
  await press('Type instead')
  await userEvent.selectOptions(screen.getByLabelText('Add a place'), 'Coast')
  await press('Add place')
  const point = screen.getByLabelText('Or a point (x%, y%)')
  // The x is above 100, so the point is refused and its text stays in the field. That is why the
  // field is cleared before the next try.
  await userEvent.type(point, '101, 5{Enter}')
  screen.getByText('Enter a point as x%, y% (0–100).')
  await userEvent.clear(point)
  // The percent sign is optional. 42.1%, 6% lies in the fifth column and first row, and becomes
  // that tile's centre, 0.45 and 0.05. From Coast at 0.05 that is 0.4 of 120 miles, hence 48.0.
  await userEvent.type(point, '42.1%, 6{Enter}')
  await screen.findByText('Waypoint 2 added, leg 1 48.0 miles')
  await userEvent.selectOptions(screen.getByLabelText('Leg 1 terrain'), 'Wilderness · Hills')
  await userEvent.type(screen.getByLabelText('Message to the DM (optional)'), 'Uphill')
  await press('Send to the DM')
  await screen.findByText("Sent to the DM's Review Inbox.")
  expect(await journeyNow()).toMatchObject({
    status: 'proposed',
    requestedBy: 'ana',
    message: 'Uphill',
    legs: [{ environment: 'Wilderness', biome: 'Hills' }],
    points: [{ locationId: 'coast' }, { x: 0.45, y: 0.05 }],
  })
  // An accepted point empties the field, so this one needs no clearing first.
  await userEvent.type(point, '95, 5{Enter}')
  await press('Update request')
  await waitFor(async () => expect((await journeyNow())?.points).toHaveLength(3))
  // Meanwhile the DM has changed how fast everybody travels.
  await changeCampaign((table) => {
    const paces = { slow: 10, normal: 20, fast: 30 }
    const travel = travelSettingsSchema.parse({ ...travelSettings(undefined), paces })
    return { ...table, journal: { ...table.journal, world: { ...readWorld(table.journal.world), travel } } }
  })
  await act(async () => showNewest())
  await press('Undo last waypoint')
  await press('Update request')
  // Arrays must agree in length in toMatchObject, so two empty objects demand exactly two points:
  // the undone third one is gone. The message has to survive both updates.
  await waitFor(async () =>
    expect(await journeyNow()).toMatchObject({ message: 'Uphill', pace: { milesPerDay: 20 }, points: [{}, {}] }),
  )
  await press('Withdraw request')
  await waitFor(async () => expect((await journeyNow())?.status).toBe('cancelled'))
  // The route is still drawn after the withdrawal, so it can be sent again without typing it anew.
  await press('Send to the DM')
  await waitFor(async () => expect((await journeyNow())?.status).toBe('proposed'))
})

/**
 * The journey that later tests vary. It runs along 0.9 of the map's width, 108 miles, which takes
 * 4.5 days at 24 miles a day. It charges for neither food nor mounts, so those costs appear in a
 * quote only where a test asks for them.
 */
const way: Journey = {
  id: 'way',
  status: 'proposed',
  requestedBy: 'dm',
  mapId: 'land',
  points: [
    { x: 0.05, y: 0.05 },
    { x: 0.95, y: 0.05 },
  ],
  legs: [{ environment: 'Roads' }],
  pace: { preset: 'normal', milesPerDay: 24 },
  forcedMarchHours: 0,
  costs: { rations: false, mounts: false, payerId: null, mountHoldingIds: [] },
  elapsedMinutes: 0,
  downtimeIds: [],
  createdAt: 1,
}

test('a way that was being drawn when its page ended is there again', async () => {
  await open(measured, planner)
  await press('Plan')
  await press('Type instead')
  const point = screen.getByLabelText('Or a point (x%, y%)')
  // Two points in one go: the second can follow at once because Enter empties the field. From 5%
  // to 95% is 0.9 of 120 miles, the 108.0 expected next.
  await userEvent.type(point, '5, 5{Enter}95, 5{Enter}')
  await screen.findByText('108.0 mi')
  // Takes the page down while the route is unsent. What comes back after the second open must
  // therefore have been kept outside the component.
  cleanup()
  await open(measured, planner)
  // Nothing is pressed after reopening: the planner has to open by itself with the route in it.
  await screen.findByText(/^You wrote this earlier/)
  screen.getByText('108.0 mi')
})

test('a way that is drawn between sessions isn’t closed without a question', async () => {
  setSeat({ ...defaultSeat, ...ana })
  // With a view-only link the route can't simply be sent off, so closing would lose it. The link
  // outlives the render and is reset when the test ends.
  setRoomLink({ ...roomLink(), viewOnly: true })
  onTestFinished(() => setRoomLink())
  await open(measured, planner)
  await press('Plan')
  await press('Type instead')
  await userEvent.type(screen.getByLabelText('Or a point (x%, y%)'), '42, 6{Enter}')
  await press('Close route planner')
  await waitFor(() => expect(getDialog()).not.toBeNull())
})

test('a way that was travelled makes room for the next one, from where it led', async () => {
  setSeat({ ...defaultSeat, ...ana })
  await open(measured, planner)
  /** The party is there, and no journey is left. */
  const travel = async (x: number) => {
    await changeCampaign((table) => {
      const partyPosition = { mapId: 'land', x, y: 0.05, description: '', environment: 'Roads' } as const
      const world = { ...readWorld(table.journal.world), journeys: [], partyPosition }
      return { ...table, journal: { ...table.journal, world } }
    })
    await act(async () => showNewest())
  }
  await travel(0.05)
  await press('Plan')
  await press('Type instead')
  const point = screen.getByLabelText('Or a point (x%, y%)')
  // One typed point is enough, as the party's position is already the first. The request therefore
  // has two points.
  await userEvent.type(point, '95, 5{Enter}')
  await press('Send to the DM')
  await waitFor(async () => expect((await journeyNow())?.points).toHaveLength(2))
  await travel(0.95)
  // The old route has given way to a single starting point at 0.95. One point is no route yet, so
  // there must be nothing to send.
  expect(screen.queryByRole('button', { name: 'Send to the DM' })).toBeNull()
  await userEvent.type(point, '55, 5{Enter}')
  await press('Send to the DM')
  // The new request has to begin where the last one ended, not at 0.05 where the planner was first
  // opened.
  await waitFor(async () => expect((await journeyNow())?.points).toMatchObject([{ x: 0.95 }, { x: 0.55 }]))
})

test('the DM changes pace and costs, also where a mount was sold, and each time the days are worked out anew', async () => {
  // No holding has the id "sold", so the journey refers to a mount that the campaign no longer
  // has. The review must still work out its quotes.
  const planned = { ...way, costs: { ...way.costs, mountHoldingIds: ['sold'] } }
  await open(measured, (table) => <JourneyReviewPanel table={table} journeyId="way" close={() => {}} />, [planned])
  await press('Prepare the review')
  // 108 miles at 24 a day are 4.5 days. Counted from 18:00 on day 0, that ends on day 5 at 6:00.
  await screen.findByText(/Departs day 0; arrives day 5 at about 6 am\./)
  await press(/^Fast/)
  // 108 miles at 30 a day are 3.6 days, or 86.4 hours. From 18:00 on day 0 that ends at 8:24 on
  // day 4, shown as about 8.
  await screen.findByText(/arrives day 4 at about 8 am\./)
  await userEvent.click(await whenReady(() => screen.getByRole('switch', { name: 'Trail rations' })))
  const quote = await screen.findByRole('region', { name: 'Downtime quote' })
  // The journey names no payer, and the quote falls on the party's fund. The rations come to 2 sp:
  // 100 gp less 2 sp leaves 99 gp, 8 sp.
  await within(quote).findByText('Fund 100 gp → 99 gp, 8 sp.')
  await press('Cancel')
  // Cancelling ends the prepared downtime, while the journey itself stays planned and can be
  // reviewed again.
  await waitFor(async () => expect((await readCampaign()).journal.finance?.downtime.at(-1)?.status).toBe('cancelled'))
  expect((await journeyNow())?.status).toBe('planned')
})

test('whoever approves a journey reads what a ship in port costs on the same days', async () => {
  // Takes a ready-made ship that costs 41 copper a day in port. Its holdings and three parts of
  // its journal are laid over the open campaign, leaving the world with the journey and map as it
  // was.
  const { holdings, journal } = harbour({ vessel: { dockedCopper: 41 } })
  const { market, fleet, propertyOperations } = journal
  await open(measured, (table) => <JourneyReviewPanel table={table} journeyId="way" close={() => {}} />, [way])
  await changeCampaign((table) => ({
    ...table,
    holdings,
    journal: { ...table.journal, market, fleet, propertyOperations },
  }))
  await act(showNewest)
  await press('Prepare the review')
  const quote = await screen.findByRole('region', { name: 'Downtime quote' })
  // The 4.5 days on the road are charged as five days in port: 5 × 41 is 205 copper, or 2 gp, 5
  // cp.
  within(quote).getByText('−2 gp, 5 cp')
})

test('whoever approves a journey reads what others eat on the same days, and that the travellers have left its beginning', async () => {
  // The figures fixed for the Scouts' journey: 2880 minutes are two days, for one traveller at 7
  // copper a day for food.
  const frozen = { durationMinutes: 2880, travellerIds: ['ana'], unitCopper: { rations: 7, mounts: 0 } }
  const costs = { rations: true, mounts: false, payerId: 'ana', mountHoldingIds: [] }
  const theirs: Journey = { ...way, id: 'theirs', groupId: 'scouts', status: 'active', frozen, costs }
  // The Scouts are already on their way while the other journey waits for approval. That one is
  // said to begin at Coast, and the change below moves the party to Moor, so the two disagree.
  const journeys = [theirs, { ...way, originLocationId: 'coast' }]
  await open(measured, (table) => <JourneyReviewPanel table={table} journeyId="way" close={() => {}} />, journeys)
  const scouts = { id: 'scouts', name: 'Scouts', colour: 'blue', status: 'active', createdAt: 1 } as const
  await changeCampaign(({ journal, ...table }) => ({
    ...table,
    journal: {
      ...journal,
      market: { locations: [coast, { ...coast, id: 'moor', name: 'Moor' }], currentLocationId: 'moor' },
      world: {
        ...readWorld(journal.world),
        groups: [{ ...scouts, locationId: null }],
        characterPositions: [position({ groupId: 'scouts' })],
      },
    },
  }))
  await act(showNewest)
  await screen.findByText('This route begins at Coast, but The party is elsewhere now: Moor.')
  await press('Prepare the review')
  await userEvent.click(await whenReady(() => screen.getByRole('checkbox', { name: /^Scouts/ })))
  const quote = await screen.findByRole('region', { name: 'Downtime quote' })
  await within(quote).findByText('Scouts: trail rations (Ana)')
  // The Scouts eat for their own two days, not for the 4.5 of the journey under review: 2 × 7 is
  // 14 copper, or 1 sp, 4 cp.
  within(quote).getByText('−1 sp, 4 cp')
})

const noReasons = { list: [], remember: () => {}, forget: () => {} }

test('the DM lets travellers in who have arrived, wherever their request is shown', async () => {
  // Elapsed and planned minutes are both 10, so the journey is complete and waits just for the DM
  // to let the party in.
  const there: Journey = {
    ...way,
    status: 'arrived',
    destinationLocationId: 'coast',
    frozen: { durationMinutes: 10, travellerIds: [] },
    elapsedMinutes: 10,
  }
  // Builds the cards from the review queue itself, so the test also shows that an arrived journey
  // gets a row there, and that the row goes once it is dealt with.
  await open(
    measured,
    (table) =>
      buildReviewQueue(table).map((row) => (
        <ArrivalReviewCard
          key={row.key}
          table={table}
          row={row}
          decided={undefined}
          onDecided={() => {}}
          savedReasons={noReasons}
        />
      )),
    [there],
  )
  await screen.findByText('Has reached Coast')
  // By key: a click here has the place of the last test's, and would count as its second half.
  act(() => screen.getByRole('button', { name: 'Move party here' }).focus())
  await userEvent.keyboard('{Enter}')
  // Both records must change: the journey is completed and the market's current location becomes
  // its destination.
  await waitFor(async () => expect((await journeyNow())?.status).toBe('completed'))
  expect((await readCampaign()).journal.market?.currentLocationId).toBe('coast')
  await waitFor(() => expect(screen.queryByRole('article')).toBeNull())
})

const scouts = { id: 'scouts', name: 'Scouts', colour: 'blue', status: 'active', createdAt: 0 } as const

/**
 * Draws the starting point of a route as JSON so that a test can compare it as text. The group is
 * added while rendering, not in storage. The props and panels are cast to never, so the type
 * checker won't tell when useTravel begins to read a field that is absent here.
 */
function Ways({ table, seat, here }: { table: CampaignTable; seat: Seat; here: readonly string[] }) {
  const world = { ...readWorld(table.journal.world), groups: [{ ...scouts, locationId: null }] }
  const pin = (id: string, at: number) => ({ id, point: { x: at, y: at } })
  const { planner: way, startRoute } = useTravel({
    props: {
      map: measured,
      table: { ...table, journal: { ...table.journal, world } },
      party: { x: 0.5, y: 0.5 },
      groupPins: [pin('main', 0.15), pin('scouts', 0.85)].filter(({ id }) => here.includes(id)),
    } as never,
    seat,
    camera,
    isPlaced: true,
    ratio: 1,
    panels: {} as never,
  })
  if (way.isOpen) return <p>{JSON.stringify(way.route.waypoints)}</p>
  // The route is asked for on behalf of the Scouts, with no starting point given.
  return <button onClick={() => startRoute(undefined, 'scouts')}>Plan</button>
}

// With the Scouts' pin on the map the route begins at 0.85. Without it the route begins empty, and
// must not borrow the position of the party or of the main group.
test.each([
  [['main', 'scouts'], '[{"x":0.85,"y":0.85}]'],
  [['main'], '[]'],
])('a group’s journey begins where that group stands, of %j on the map', async (here, way) => {
  await open(measured, (table, seat) => <Ways table={table} seat={seat} here={here} />)
  await press('Plan')
  await screen.findByText(way)
})

// Each row gives its title, the groups that travel besides the Scouts, the heading expected and
// how often the note about shops may appear. The Scouts' journey comes first in the list, so the
// second row proves that a player's own group goes before it.
test.each([
  ['another group', [], 'Travelling · Scouts', 0],
  ['their own group after another one', ['main'], 'Travelling · The party', 1],
])('players read who is on the road: %s', async (_, later, title, shopsAway) => {
  setSeat({ ...defaultSeat, ...ana })
  const frozen = { durationMinutes: 2880, travellerIds: [] }
  const journeys = ['scouts', ...later].map(
    (groupId) => ({ ...way, id: groupId, groupId, status: 'active', frozen }) as const,
  )
  await open(measured, ({ journal, ...table }, seat) => {
    const world = { ...readWorld(journal.world), groups: [{ ...scouts, locationId: null }], journeys }
    return <TravelSection table={{ ...table, journal: { ...journal, world } }} seat={seat} />
  })
  await screen.findByText(title)
  // The player isn't with the Scouts, so their absence doesn't close the shops to her; her own
  // group's journey does. queryAllByText gives an empty list instead of throwing, which lets the
  // same line check for 0.
  expect(screen.queryAllByText(/Shops and services are unavailable/)).toHaveLength(shopsAway)
})

test('the DM sets how fast the party travels', async () => {
  await open(land, (table) => <TravelSettingsForm table={table} />)
  const slow = await screen.findByLabelText('Slow pace (miles a day)')
  // The field already holds a pace, so the expected 25 also means that typing replaces it.
  await userEvent.type(slow, '25')
  await userEvent.click(screen.getByLabelText('Allow forced march'))
  await press('Save travel settings')
  // The hours are never touched. With forced march off they are stored as 0, and the form offers 1
  // in its place, so ticking the box alone has to save 1.
  await waitFor(async () =>
    expect((await world()).travel).toMatchObject({
      paces: { slow: 25 },
      forcedMarch: { allowed: true, maxExtraHours: 1 },
    }),
  )
})
