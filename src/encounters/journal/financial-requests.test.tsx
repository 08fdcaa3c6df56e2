/*
 * Runs the whole requests screen in a memory router, over a campaign written to an emptied device.
 * A test that wants a player's seat sets it first, then open() stores the campaign, follows it,
 * renders the page and waits for its heading. The router is needed because the list reads the
 * address's hash.
 */
import { createMemoryHistory, createRootRoute, createRouter, RouterProvider } from '@tanstack/react-router'
import { act, render, screen, within } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { afterEach, beforeEach, expect, onTestFinished, test } from 'vitest'
import { followCampaign } from '#ledger/snapshot.ts'
import { debtFromLoanRequest } from '#model/records/finance/finance-loan.ts'
import type { LoanRecord } from '#model/records/lists/loan-record.ts'
import { campaign, purse } from '#model/testing/campaign.ts'
import { changeCampaign } from '#storage/db/change-table.ts'
import { defaultSeat, setSeat } from '#storage/device/seat.ts'
import { ensureDeviceCampaignReady } from '#storage/ops/seed-campaign.ts'
import { emptyDevice } from '#storage/testing/empty-device.ts'
import { ThemedPromptHost } from '#ui/dialogs/themed-prompt-host.tsx'
import { FinancialRequests } from './financial-requests.tsx'

beforeEach(emptyDevice)
// One test takes a player's seat; putting the default back keeps that from the tests after it.
afterEach(() => setSeat(defaultSeat))

/**
 * Approved unless told otherwise, because only an approved loan is followed to its debt.
 */
const loan = (id: string, fields: Partial<LoanRecord> = {}): LoanRecord => {
  return { id, at: 1, purseId: 'ana', purseName: 'Ana', copper: 500, note: `For ${id}`, status: 'approved', ...fields }
}
const payment = { id: 'inn', purseId: 'ben', copper: 80, note: 'The inn', at: 2, status: 'pending' } as const
/**
 * Ben's purse pays but Ana asked, so this shows that players also find requests by who made them.
 */
const askedByAna = { ...payment, id: 'raft', askedBy: 'ana' } as const

/**
 * The question about discarding a draft is answered in the prompt host, so it has to be rendered
 * too.
 */
const Page = () => (
  <>
    <FinancialRequests />
    <ThemedPromptHost />
  </>
)

async function open(hash = '', more: readonly string[] = []) {
  await ensureDeviceCampaignReady()
  // With the three added names there are six loans, and the payment Ana asked for makes seven:
  // more than five, so the filters are drawn.
  const loans = [loan('boat'), loan('mule'), loan('ale', { status: 'denied' }), ...more.map((id) => loan(id))]
  // Only the boat gets a debt. The mule is approved without one, which covers the other branch.
  // The amounts add up: 120 paid and 380 left of 500.
  const debt = { ...debtFromLoanRequest(loan('boat')), paid: 120, principal: 380 }
  await changeCampaign(() =>
    campaign({
      purses: [purse(), purse({ id: 'ben', name: 'Ben' })],
      loans,
      journal: { requests: [payment, askedByAna], finance: { day: 0, loans: [debt], rules: [], downtime: [] } },
    }),
  )
  onTestFinished(followCampaign())
  const history = createMemoryHistory({ initialEntries: [`/${hash}`] })
  const router = createRouter({ routeTree: createRootRoute({ component: Page }), history })
  render(<RouterProvider router={router as never} />)
  // Either seat's heading will do, since the DM and a player get different ones.
  await screen.findByRole('heading', { name: /awaiting approval|My payment/ })
  return router
}

/**
 * Reads the line with kind, name and amount from each list item, in the order of the page.
 */
const told = () => screen.queryAllByRole('listitem').map((item) => item.querySelector('.font-semibold')?.textContent)

test('an approved loan leads to its debt, or says that nobody knows it any more', async () => {
  await open()
  await userEvent.click(screen.getByRole('button', { name: /^Request history/ }))
  // Loans keep their stored order and come before payments, so these two are the first items.
  const [boat, mule] = screen.getAllByRole('listitem')
  const record = within(boat as HTMLElement).getByRole('link', { name: 'View resulting loan record' })
  expect(record.getAttribute('href')).toMatch(/#loan-/)
  within(mule as HTMLElement).getByText(/^The loan that came of it/)
})

test('players follow their own requests, and a link finds one that a filter hides', async () => {
  setSeat({ ...defaultSeat, role: 'player', purseIds: ['ana'] })
  const router = await open('', ['oar', 'rope', 'tar'])
  expect(told().slice(0, 6)).toEqual(Array.from({ length: 6 }, () => 'Loan · Ana · 5 gp'))
  await userEvent.selectOptions(screen.getByLabelText('Financial request type'), 'Payment requests')
  // Also what was asked of a purse that is no longer theirs to spend.
  expect(told()).toEqual(['Payment · Ana for Ben · 8 sp'])
  await act(() => router.navigate({ to: '/', hash: 'loan-request-ale' }))
  // The denied loan was hidden by the type filter. Following its link clears the filter, so all
  // six loans and the payment are back.
  expect(told()).toHaveLength(7)
})

test('a payment that the DM has begun to write isn’t lost with its sheet', async () => {
  await open()
  await userEvent.click(screen.getByRole('button', { name: 'Queue a payment' }))
  await userEvent.type(screen.getByLabelText('Payment description'), 'Two rooms')
  const close = { name: 'Close Queue a character payment for approval' }
  await userEvent.click(screen.getByRole('button', close))
  await userEvent.click(await screen.findByRole('button', { name: 'Keep editing' }))
  // The typed text has to survive the refused closing, not just the sheet.
  expect(screen.getByLabelText<HTMLTextAreaElement>('Payment description').value).toBe('Two rooms')
  await userEvent.click(screen.getByRole('button', close))
  await userEvent.click(await screen.findByRole('button', { name: 'Discard changes' }))
  expect(screen.queryByLabelText('Payment description')).toBeNull()
})
