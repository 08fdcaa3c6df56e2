/*
 * Runs the downtime page against a real campaign store on an emptied device, with a town of three
 * characters and one paid trainer. Commands set up the downtime periods, user events work the
 * forms, and results are read both from the screen and from storage. One test follows hours, fees,
 * focus and drafts as the DM, the other looks at the page from a player's seat.
 */
import { createMemoryHistory, createRootRoute, createRouter, RouterProvider } from '@tanstack/react-router'
import { render, screen, waitFor } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { afterEach, beforeEach, expect, onTestFinished, test } from 'vitest'
import { runCommand } from '#ledger/run.ts'
import { followCampaign } from '#ledger/snapshot.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { parseDowntimeActivities } from '#model/records/finance/downtime-activities.ts'
import { quoteServiceOrder } from '#model/rules/services/quote-service-order.ts'
import { purse } from '#model/testing/campaign.ts'
import { orderRequest, serviceProvider, serviceTown } from '#model/testing/services.ts'
import { playerView } from '#model/view/player-view.ts'
import { changeCampaign, readCampaign } from '#storage/db/change-table.ts'
import { draftSubjects } from '#shell/drafts/open-drafts.ts'
import { defaultSeat, setSeat } from '#storage/device/seat.ts'
import { ensureDeviceCampaignReady } from '#storage/ops/seed-campaign.ts'
import { emptyDevice } from '#storage/testing/empty-device.ts'
import { DowntimeActivities } from './downtime-activities.tsx'

beforeEach(emptyDevice)
// The seat outlives a single test, so it goes back to the default. Otherwise the player's seat
// from the last test could carry over.
afterEach(() => setSeat(defaultSeat))

/**
 * Names come from the ids, so `ana` shows as Ana, and the tests can use ids in commands and names
 * on the screen.
 */
const people = ['ana', 'ben', 'cleo'].map((id) => purse({ id, name: id[0]?.toUpperCase() + id.slice(1) }))
const town = serviceTown({ providers: [serviceProvider('trainer')], purses: people })

/**
 * The device campaign must be ready before its table is replaced by the one under test. Following
 * the campaign starts before rendering, so that the page sees later commands, and it is stopped
 * when the test ends. The wait for the heading keeps a test from acting before the router has
 * shown the page.
 */
async function open(table: CampaignTable) {
  await ensureDeviceCampaignReady()
  await changeCampaign(() => table)
  onTestFinished(followCampaign())
  const routeTree = createRootRoute({ component: DowntimeActivities })
  render(<RouterProvider router={createRouter({ routeTree, history: createMemoryHistory() }) as never} />)
  await screen.findByRole('heading', { name: 'Hourly downtime & NPC training' })
}

/**
 * This reads what was stored and not what the screen shows, so an expectation on it proves that a
 * command went through.
 */
const activities = async () => parseDowntimeActivities((await readCampaign()).journal.downtimeActivities)

/**
 * Planning alone does not open a period for hours; the plan must be applied, and `downtimeId`
 * names it. The second command has an id of its own, and the name equals the id so that the period
 * can be found in the select.
 */
async function rest(id: string, days: number) {
  await runCommand({ kind: 'downtime-plan', id, name: id, days })
  await runCommand({ kind: 'downtime-apply', id: `${id}-done`, downtimeId: id, endSession: false })
}

test('each period counts by its own hours, and odd ones are sent as whole minutes', async () => {
  await open(town)
  await screen.findByText('The DM needs to approve campaign downtime before hours can be allocated.')
  const request = orderRequest({ beneficiaryPurseIds: ['ben'], units: 4 })
  // The order carries the quote it was based on, so the quote is made from the same town that was
  // just stored. Ana's purse is charged and Ben is the one who learns.
  const { before } = quoteServiceOrder(town, 'trainer', 'sword', 'ana', request)
  const lessons = { providerId: 'trainer', offerKey: 'sword', purseId: 'ana', request, before }
  await runCommand({ kind: 'service-order', id: 'lessons', ...lessons })
  await userEvent.click(await screen.findByRole('button', { name: /^Learn from a paid teacher/ }))
  await screen.findByText('The DM needs to approve campaign downtime before you can log a session.')

  await rest('First', 1)
  // The settings are read after the first period was applied, because the command needs the
  // current ones as `before`.
  const { settings } = await activities()
  const longer = { hoursPerDay: 24, trainingHoursPerDay: 12 }
  // The change falls between the two periods on purpose: First keeps its 8-hour training day, and
  // Second gets 12 hours.
  await runCommand({ kind: 'downtime-settings', id: 's', before: settings, settings: longer })
  await rest('Second', 1)
  const hours = await screen.findByLabelText('Lesson hours')
  await userEvent.type(hours, '8')
  // The later period is chosen at first. 8 of 12 hours are two thirds of a day, and two thirds of
  // 10 gp are 666.67 copper, shown rounded as 667.
  await screen.findByRole('button', { name: 'Send for review · 8 h · 6 gp, 6 sp, 7 cp on approval' })
  // In the first period the same 8 hours fill a whole day, so the fee rises to the full 10 gp.
  await userEvent.selectOptions(screen.getByLabelText('Paid lesson downtime period'), 'First · day 12 · 1 day')
  await screen.findByText(/8 hours = 1 training day at this period's 8-hour day/)
  await userEvent.click(screen.getByRole('button', { name: 'Send for review · 8 h · 10 gp on approval' }))
  // Sending is asynchronous, so storage is asked until the request is there: 8 hours as 480
  // minutes, and 10 gp as 1000 copper.
  await waitFor(async () => expect((await activities()).requests).toMatchObject([{ minutes: 480, feeCopper: 1000 }]))
  await screen.findByText('1 training day waiting for the DM.')

  // The button makes room for the form: whoever uses the keyboard goes on there.
  await userEvent.click(screen.getByRole('button', { name: 'Approve…' }))
  expect(document.activeElement).toBe(screen.getByRole('group', { name: 'Training decision' }))
  await userEvent.click(screen.getByRole('button', { name: 'Train an NPC' }))
  await userEvent.type(await screen.findByLabelText(/^Training subject/), 'Parrying')
  await userEvent.keyboard('{Escape}')
  await waitFor(() => expect(screen.queryByRole('dialog')).toBeNull())
  // What was written goes on as a draft, and is asked for before it is lost.
  expect(draftSubjects(undefined)).toEqual(['training request'])
})

test('players see the hours of their own characters, and wait while days wait for the DM', async () => {
  await open(town)
  await rest('First', 2)
  await runCommand({ kind: 'downtime-plan', id: 'next', name: 'Next', days: 1 })
  // The player's copy is cut down for Ana and Ben, and the seat is set to the same two before the
  // copy is stored. Seat and table must agree, or the page would show a mix of both views.
  const copy = playerView(await readCampaign(), { id: 'seat', role: 'player', purseIds: ['ana', 'ben'] })
  setSeat({ ...defaultSeat, role: 'player', purseIds: ['ana', 'ben'] })
  await changeCampaign(() => copy)
  // The second plan was never applied, and that alone holds up allocation, although First still
  // has hours.
  await screen.findByText('The DM must approve or cancel the campaign preview before allocating hours.')
  // The names are taken from the list items around the hours, so this checks who is listed and in
  // which order. Cleo must be missing.
  const shown = screen.getAllByText(/hours available/).map((line) => line.closest('li')?.querySelector('strong'))
  expect(shown.map((name) => name?.textContent)).toEqual(['Ana', 'Ben'])
  expect(screen.queryByText('DM downtime hour settings')).toBeNull()
  // The button is still there but disabled, so the lookup by role has to succeed before the
  // property is checked.
  expect(screen.getByRole('button', { name: 'Request NPC training' })).toHaveProperty('disabled', true)
})
