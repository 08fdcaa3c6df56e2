/*
 * Renders the loan cards for two requests of 5 gp each, one whose note names a bank and one from a
 * friend, and checks that the bank's rate and limit are told on the bank's card alone.
 */
import { render, screen, within } from '@testing-library/react'
import { beforeEach, onTestFinished, test } from 'vitest'
import { followCampaign } from '#ledger/snapshot.ts'
import { waitingReviews } from '#model/rules/review/review-queue.ts'
import { person, serviceProvider, serviceTown } from '#model/testing/services.ts'
import { changeCampaign } from '#storage/db/change-table.ts'
import { ensureDeviceCampaignReady } from '#storage/ops/seed-campaign.ts'
import { emptyDevice } from '#storage/testing/empty-device.ts'
import { LoanDecisionCard } from './decision-cards.tsx'

beforeEach(emptyDevice)

test('the DM reads what a bank lends at before they approve its loan', async () => {
  // The rate counts hundredths of a percent, so 750 must read as 7.5%. The limit of 400 lies below
  // the 500 asked, or the card would leave out the line about 4 gp.
  const link = { loan: { rateBps: 750, periodDays: 30, compound: false, maxCopper: 400 } }
  const bank = serviceProvider('temple', { kind: 'bank', name: 'The Counting House', offers: [], link })
  const loans = [bank.name, 'a friend'].map((from) => {
    // The card finds the bank through this note, so the bank's name has to stand in it.
    const note = `Loan from ${from} (Mira). For a boat`
    return { id: from, at: 1, purseId: 'ana', purseName: 'Ana', copper: 500, note, status: 'pending' } as const
  })
  const town = serviceTown({ providers: [bank], people: [person('mira')], loans })
  await ensureDeviceCampaignReady()
  await changeCampaign(() => town)
  onTestFinished(followCampaign())
  const deny = { list: [], remember: () => {}, forget: () => {} }
  for (const row of waitingReviews(town))
    render(<LoanDecisionCard table={town} row={row} decided={undefined} onDecided={() => {}} savedReasons={deny} />)
  // Only one of them is a bank's.
  const terms = await screen.findByText(/7\.5% simple interest every 30 days/)
  within(screen.getByRole('article', { name: /Counting House/ })).getByText(terms.textContent)
  screen.getByText('This bank lends up to 4 gp.')
})
