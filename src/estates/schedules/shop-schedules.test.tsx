/*
 * Drives the schedules screen against a stored campaign on day 12, with the fold of one shop
 * opened before each test. The tests act through labels and buttons, then look at the screen or
 * read the campaign back.
 */
import { createMemoryHistory, createRootRoute, createRouter, RouterProvider } from '@tanstack/react-router'
import { render, screen, waitFor } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { beforeEach, expect, onTestFinished, test } from 'vitest'
import { followCampaign } from '#ledger/snapshot.ts'
import { campaign } from '#model/testing/campaign.ts'
import { changeCampaign, readCampaign } from '#storage/db/change-table.ts'
import { ensureDeviceCampaignReady } from '#storage/ops/seed-campaign.ts'
import { emptyDevice } from '#storage/testing/empty-device.ts'
import { ThemedPromptHost } from '#ui/dialogs/themed-prompt-host.tsx'
import { ShopSchedulesScreen } from './shop-schedules.tsx'

beforeEach(async () => {
  // The order matters: the device is emptied, made ready and given its campaign before it is
  // followed and the screen is drawn. What followCampaign returns is run when the test ends.
  await emptyDevice()
  await ensureDeviceCampaignReady()
  await changeCampaign(() => campaign({ journal: { finance: { day: 12, loans: [], rules: [], downtime: [] } } }))
  onTestFinished(followCampaign())
  // The prompt host stands beside the screen because a test answers the editor's confirmation.
  const component = () => (
    <>
      <ShopSchedulesScreen />
      <ThemedPromptHost />
    </>
  )
  const routeTree = createRootRoute({ component })
  render(<RouterProvider router={createRouter({ routeTree, history: createMemoryHistory() }) as never} />)
  await userEvent.click(await screen.findByRole('button', { name: 'The Full Sack · Manual · Open' }))
})

const press = async (name: string) => userEvent.click(await screen.findByRole('button', { name }))
const cycle = () => screen.getByLabelText<HTMLInputElement>('Cycle length in days')
/**
 * The tab key leaves the field, and only that sets off the question about excluded days.
 */
const setCycle = async (days: string) => {
  await userEvent.clear(cycle())
  await userEvent.type(cycle(), days)
  await userEvent.tab()
}
const save = () => screen.getByRole<HTMLButtonElement>('button', { name: 'Save The Full Sack schedule' })

test('a schedule closes the shop at once on a day on which it isn’t open', async () => {
  // 12 % 7 is 5, shown as Day 6; position 0 comes round again on day 14.
  screen.getByText(/^Cycle position Day 6\. Next open at campaign day 14,/)
  await userEvent.click(save())
  await screen.findByRole('button', { name: 'The Full Sack · Scheduled · Closed' })
  expect((await readCampaign()).shops[0]?.schedule).toMatchObject({ openDays: [0, 1, 2, 3, 4], lastRestockDay: 12 })
})

test('a shorter cycle keeps its excluded days for review, or stays as long as it was', async () => {
  await setCycle('3')
  await press('Cancel')
  await waitFor(() => expect(cycle().value).toBe('7'))
  await setCycle('3')
  await press('Keep for review')
  expect(save().disabled).toBe(true)
  // Day 4 and Day 5 are positions 3 and 4, which a cycle of 3 lacks; the schedule is valid once
  // both are cleared.
  for (const day of ['Day 4', 'Day 5']) await userEvent.click(await screen.findByLabelText(day))
  await waitFor(() => expect(save().disabled).toBe(false))
})

test('nobody is asked on the way to a longer cycle', async () => {
  // Typing passes through a cycle of 1, which would exclude four of the five open days.
  await setCycle('14')
  expect(screen.queryByRole('button', { name: 'Keep for review' })).toBeNull()
  screen.getByLabelText('Day 14')
})
