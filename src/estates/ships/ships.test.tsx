/*
 * Runs the ship's screens against a real campaign store on an emptied device, from the click to
 * the saved record. Each test hands open a prepared table, which is stored, followed and rendered,
 * and then works the tabs and forms by their accessible names. Results are read from the caption
 * of the drawing and, where the record itself matters, from the stored campaign. The seat decides
 * whether a test acts as a player or as the DM, and may change halfway.
 */
import { createMemoryHistory, createRootRoute, createRouter, RouterProvider } from '@tanstack/react-router'
import { act, fireEvent, render, screen, within } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { afterEach, beforeEach, expect, onTestFinished, test } from 'vitest'
import { followCampaign } from '#ledger/snapshot.ts'
import { useLedgerValue } from '#ledger/use-ledger.ts'
import { readMarket } from '#model/records/places/market-state.ts'
import { holding, position } from '#model/testing/campaign.ts'
import { atSea } from '#model/testing/ship-at-sea.ts'
import { fleetOf, gullOf, harbour, yard } from '#model/testing/ship.ts'
import { unhurried } from '#platform/testing/unhurried.ts'
import { whenReady } from '#platform/testing/when-ready.ts'
import { ReviewCardContext } from '#shell/review/review-cards.ts'
import { changeCampaign, readCampaign } from '#storage/db/change-table.ts'
import { defaultSeat, setSeat } from '#storage/device/seat.ts'
import { ensureDeviceCampaignReady } from '#storage/ops/seed-campaign.ts'
import { emptyDevice } from '#storage/testing/empty-device.ts'
import { BoardingReview } from '../review/boarding-review.tsx'
import { ShipInSection } from './ship-in-section.tsx'
import { ShipManagement } from './ship-management.tsx'

beforeEach(emptyDevice)
// The seat would otherwise carry over, and a test that sets none counts on being the DM.
afterEach(() => setSeat(defaultSeat))

const user = userEvent.setup()
const player = (...purseIds: string[]) => ({ ...defaultSeat, role: 'player', purseIds }) as const

/**
 * Stands in for the page around a ship. The review context supplies the card that boarding
 * requests are shown with, and the drawing is left out for a property without a vessel.
 */
function Ship({ id }: { id: string }) {
  const shown = useLedgerValue(({ holdings, journal }) => ({
    property: holdings.find((one) => one.id === id),
    vessel: journal.fleet?.vessels.find(({ propertyId }) => propertyId === id),
  }))
  if (!shown?.property) return null
  return (
    <ReviewCardContext value={BoardingReview}>
      {shown.vessel && <ShipInSection holding={shown.property} vessel={shown.vessel} />}
      <ShipManagement holding={shown.property} />
      <p>Below the ship</p>
    </ReviewCardContext>
  )
}

/**
 * The order matters: the campaign has to exist before its table is replaced, and the table has to
 * be in place before it is followed and drawn. The closing wait looks for the paragraph below the
 * ship, which appears even where the ship section itself stays empty.
 */
async function open(table = harbour(), id = 'gull') {
  await ensureDeviceCampaignReady()
  await changeCampaign(() => table)
  // Following gives back the function that ends it, which runs when the test is over, passed or
  // failed.
  onTestFinished(followCampaign())
  // A new router with its own memory history for each call, so no test starts at an address
  // another one left.
  const routeTree = createRootRoute({ component: () => <Ship id={id} /> })
  render(<RouterProvider router={createRouter({ routeTree, history: createMemoryHistory() }) as never} />)
  await screen.findByText('Below the ship')
}

const unfold = (name: RegExp) => user.click(screen.getByRole('tab', { name }))
const form = (name: string) => within(screen.getByRole('form', { name }))
/**
 * A function and not a constant, so that the figure is looked up anew at each use.
 */
const drawing = () => within(screen.getByRole('figure', { name: 'Gull in section' }))
/**
 * Reads the caption, where names come in the order of boarding and an empty ship says "nobody".
 */
const isAboard = (names: string) => drawing().findByText(`Aboard: ${names}.`)
const press = async (name: string) => user.click(await whenReady(() => screen.getByRole('button', { name })))
async function choose(label: string, option: RegExp) {
  await user.click(screen.getByRole('combobox', { name: label }))
  await user.click(await screen.findByRole('option', { name: option }))
}

// Covers both sides of a request: it waits for review while the player holds the seat, and takes
// effect only once the DM approves.
test('a player asks to come aboard, and the DM lets them aboard and ashore again', async () => {
  setSeat(player('ana'))
  await open()
  await unfold(/^Crew/)
  await press('Submit request')
  await screen.findByText('Ana: board Gull · awaiting review')

  // The change of seat comes from outside the rendered tree, so act lets the screen settle before
  // the next lookup.
  act(() => setSeat(defaultSeat))
  // Not by the mouse: cards take two clicks in a row for a double one.
  fireEvent.click(await screen.findByRole('button', { name: 'Approve board' }))
  await isAboard('Ana')
  await press('Disembark character')
  await screen.findByText('Move character aboard / ashore recorded.')
  // The message alone would not show that the record was emptied, so the stored campaign is read
  // as well.
  expect(fleetOf(await readCampaign()).aboard).toEqual([])
})

test('whoever isn’t at the ship reads that they have to be, and a group there comes and goes as one', async () => {
  const { journal, ...rest } = harbour()
  // Moves the party's place to the mill while the ship stays at the docks, which is what puts Ana
  // out of reach of it.
  await open({ ...rest, journal: { ...journal, market: { ...readMarket(journal.market), currentLocationId: 'mill' } } })
  await unfold(/^Crew/)
  await screen.findByText(/^Ana isn’t at Docks\./)
  await choose('Boarding character', /^Ben/)
  // The notice follows the chosen character, so it has to go once Ben is picked.
  expect(screen.queryByText(/isn’t at Docks/)).toBeNull()
  await press('Board Scouts as a group')
  await isAboard('Ben, Cleo')
  expect(screen.queryByText(/leaves the party/)).toBeNull()
})

test('the DM reads who leaves the party by landing, and who can’t use its ship for that', async () => {
  // Both are aboard, but only Ben is marked to return to the party.
  const aboard = ['ben', 'cleo'].map((purseId) => ({ purseId, propertyId: 'gull', returnInParty: purseId === 'ben' }))
  const asked = { id: 'ask', propertyId: 'gull', purseId: 'ben', action: 'disembark', requestedBy: 'ben' } as const
  const { journal, ...rest } = harbour({ fleet: { aboard, boarding: [{ ...asked, status: 'pending' }] } })
  const { world, market } = journal
  // The world may be missing by its type; throwing here narrows it and makes a changed fixture
  // fail with a clear reason.
  if (!world) throw new Error('The harbour lies in a world.')
  // With these positions and no groups, neither Ben nor Cleo counts as in the party, while the
  // party itself is set down at the mill.
  const characterPositions = ['ben', 'cleo'].map((purseId) => position({ purseId, inParty: false }))
  const elsewhere = { ...readMarket(market), currentLocationId: 'mill' }
  await open({
    ...rest,
    journal: { ...journal, market: elsewhere, world: { ...world, groups: [], characterPositions } },
  })
  await unfold(/^Crew/)
  const card = await screen.findByRole('article', { name: /^Ships: Ben/ })
  // Looked up inside Ben's card, so that the same words elsewhere on the page can't satisfy the
  // test.
  within(card).getByText(/whoever lands here leaves the party/)
  await choose('Boarding character', /^Cleo/)
  await screen.findByText(/^Cleo isn’t in the party, and neither sees nor sails its ship/)
})

// Goes through the round twice, for the Scouts offered at first and then for the party, which has
// to be picked from the list. Seeing "nobody" in between proves the first group is ashore before
// the second boards.
test('a group boards as a whole and lands again', async () => {
  await open()
  await unfold(/^Crew/)
  await press('Board Scouts as a group')
  await isAboard('Ben, Cleo')
  // Landing follows close on boarding, and two quick clicks can be taken for a double one, so
  // there is a pause between them.
  await unhurried()
  await press('Land Scouts')
  await isAboard('nobody')
  await user.selectOptions(await whenReady(() => screen.getByLabelText('Group to board')), 'main')
  await press('Board The party as a group')
  await isAboard('Ana, Mira')
  await unhurried()
  await press('Land The party')
  await isAboard('nobody')
})

// One long story in which each step builds on the last: the yard sets the daily rate, the debt is
// paid, the hull is hit, and the teleport then takes the ship out of the yard.
test('in the yard a ship is berthed, hit and paid for; then the DM takes it elsewhere', async () => {
  // The payment form exists only while something is owed, hence the 60 to start with.
  await open(harbour({ vessel: { arrearsCopper: 60 } }))
  await unfold(/^Docks/)
  await choose('Ship facility', /^Yard/)
  await user.selectOptions(screen.getByLabelText('Ship storage mode'), 'shipyard')
  await user.click(form('Change ship storage / launch').getByRole('button', { name: 'Save' }))
  // Waiting for the caption makes sure the change has come back through the ledger before the
  // record is read.
  await screen.findByText(/^In the shipyard at/)
  form('Change ship storage / launch').getByText('Yard takes 8 cp a day.')
  expect(gullOf(await readCampaign())).toMatchObject({ mode: 'shipyard', facilityId: 'yard' })

  await unfold(/^Ship expenses/)
  await user.click(form('Pay ship arrears').getByRole('button', { name: 'Save' }))
  await screen.findByText('Unpaid ship expenses: 0 cp.')
  screen.getByRole('tab', { name: /^Ship expenses.*8 cp a day/ })
  // With nothing owed any more, the form has to be gone and not just disabled.
  expect(screen.queryByRole('form', { name: 'Pay ship arrears' })).toBeNull()

  await unfold(/^DM damage/)
  // The field starts at 1, so the backspace clears it before 25 is typed. No component is chosen,
  // so the first one, the hull, takes the hit: 200 less 25 leaves 175.
  await user.type(screen.getByLabelText('Incoming damage'), '{Backspace}25')
  await user.type(screen.getByLabelText('Damage reason'), 'A reef')
  await user.click(form('Record ship damage').getByRole('button', { name: 'Save' }))
  await screen.findByText(/^Hit points: Hull 175 of 200/)
  // The teleport form shows the reason typed for the damage, as both forms share one draft, and it
  // is still there after the first was saved.
  expect(screen.getByLabelText('Teleport reason (optional)')).toHaveProperty('value', 'A reef')
  await choose('Teleport destination', /Mill/i)
  await press('Teleport ship, cargo and occupants')
  await screen.findByText(/^In port at/)
  // No arrival berth was chosen, so the ship ends up docked with null for its facility, and the
  // yard is let go.
  expect(gullOf(await readCampaign())).toMatchObject({ mode: 'docked', facilityId: null })
})

test('at sea the drawing tells how far the ship is, and nobody leaves it', async () => {
  // 360 minutes are a quarter of this crossing, which gives the 25% below, and the blocked status
  // adds "and held up".
  await open(atSea({ crossing: { elapsedMinutes: 360, status: 'blocked' } }))
  expect(drawing().getByText(/^At sea from .+, 25% of the way, and held up\.$/)).toBeTruthy()
  await isAboard('Ana, Ben, Cleo')
  await unfold(/^Crew/)
  // The button is disabled through the fieldset around it, so that is where the test looks.
  expect(screen.getByRole('button', { name: 'Disembark character' }).closest('fieldset')?.disabled).toBe(true)
})

/**
 * A property with no vessel of its own, put among the cargo records so that the table holds it.
 */
const slip = holding({ id: 'slip', kind: 'property', locationId: 'docks' })
const ownYard = { facilities: [{ ...yard, propertyId: 'slip' }] }

// Each row gives a seat, a change to the fleet and the headings to expect. Without a facility
// there are no parts, so the section draws nothing; with one, player and DM both see just the
// yard.
test.each([
  ['a player of a plain property', player('ana'), {}, []],
  ['a player with a shipyard', player('ana'), ownYard, ['Shipyard · Yard']],
  ['the DM', defaultSeat, ownYard, ['Shipyard · Yard']],
])('%s sees what there is', async (_, seat, fleet, parts) => {
  setSeat(seat)
  await open(harbour({ cargo: [slip], fleet }), 'slip')
  // The query for all headings gives an empty list where there are none, as the first row needs,
  // while a get would throw.
  expect(screen.queryAllByRole('heading').map(({ textContent }) => textContent)).toEqual(parts)
})
