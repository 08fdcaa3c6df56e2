/*
 * Runs the giving form against real storage and a published snapshot, so that what the form shows
 * and what ends up stored can be compared. Each test empties the device first, then stores a
 * campaign and sets the seat that decides who may be given to. The subscription to the campaign
 * ends with the test that began it. Stored money is read back from the database, not from the
 * screen.
 */
import { act, render, screen, waitFor } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { expect, onTestFinished, test } from 'vitest'
import { followCampaign, getSnapshot, publishTable } from '#ledger/snapshot.ts'
import { useLedgerValue } from '#ledger/use-ledger.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { debtFromLoanRequest } from '#model/records/finance/finance-loan.ts'
import { emptyFinance } from '#model/records/finance/finance-state.ts'
import { campaign, holding, money, purse } from '#model/testing/campaign.ts'
import { PreferencesProvider } from '#platform/preferences/preferences-provider.tsx'
import { toast } from '#platform/toasts.ts'
import { changeCampaign, readCampaign } from '#storage/db/change-table.ts'
import { writeTransaction } from '#storage/db/write-transaction.ts'
import { defaultSeat, setSeat } from '#storage/device/seat.ts'
import { emptyDevice } from '#storage/testing/empty-device.ts'
import { GiveHoldingForm } from './give-holding-form.tsx'

const ana = purse()

// Ana is the giver in both rows and so is missing from the expected names. Cleo is only in the
// roster and Ben only in the table, which shows which of the two sources was used.
test.each([
  ['a player’s own device, those who came with its file', false, [ana], ['Cleo']],
  [
    'the DM’s device, lent to a player, everybody who is played',
    true,
    [ana, purse({ id: 'ben', name: 'Ben' })],
    ['Ben'],
  ],
])('one can give to: on %s', async (_, handedOver, purses, names) => {
  await emptyDevice()
  await changeCampaign(() => campaign({ purses }))
  const people = [ana, { id: 'cleo', name: 'Cleo', kind: 'character' }]
  // The roster goes straight into the meta store, beside the campaign, since Cleo has no purse in
  // the table.
  await writeTransaction(['meta'], (transaction) => {
    for (const record of [{ id: 'roster', people }, { id: 'seeded' }]) transaction.objectStore('meta').put(record)
  })
  setSeat({ ...defaultSeat, role: 'player', purseIds: [ana.id], handedOver })
  onTestFinished(followCampaign())
  render(<GiveHoldingForm purses={[ana]} onDone={() => {}} />)
  const recipients = await screen.findByRole('combobox', { name: 'Give to' })
  // The whole list of options is compared, so an extra entry, even an empty one, would fail the
  // test.
  expect(Array.from(recipients.children, ({ textContent }) => textContent)).toEqual(names)
})

/** On the DM's device. */
async function open(table: CampaignTable) {
  await emptyDevice()
  setSeat(defaultSeat)
  onTestFinished(followCampaign())
  // The snapshot has to be ready before the table is written and published; the form then starts
  // from that table.
  await waitFor(() => expect(getSnapshot().ready).toBe(true))
  publishTable(await changeCampaign(() => table))
  // The purses come from the ledger at each render, so a table published later reaches the form as
  // new props.
  const Form = () => <GiveHoldingForm purses={useLedgerValue(({ purses }) => purses) ?? []} onDone={() => {}} />
  render(<Form />, { wrapper: PreferencesProvider })
}

test('coins stay where what was to go with them is gone', async () => {
  const purses = [ana, purse({ id: 'ben', name: 'Ben' })]
  await open(campaign({ purses, holdings: [holding()] }))
  await userEvent.selectOptions(await screen.findByLabelText('Give from'), 'Ana')
  await userEvent.selectOptions(screen.getByLabelText('Give to'), 'Ben')
  await userEvent.type(screen.getByLabelText('Coins to give'), '1')
  await userEvent.selectOptions(screen.getByLabelText('Holding to give'), 'Rope · × 1')
  // The new campaign has the same purses but no rope, as if it had been traded away while the form
  // stood open.
  const traded = await changeCampaign(() => campaign({ purses }))
  // Publishing happens outside any user event, so act lets React finish rendering before the next
  // query.
  act(() => publishTable(traded))
  screen.getByText('Rope · × 1 · not available')
  await userEvent.click(screen.getByRole('button', { name: 'Give' }))
  await waitFor(() => expect(toast.getToasts()).toMatchObject([{ title: 'Not enough items to transfer.' }]))
  // One gold piece was typed as well, yet Ben's money is unchanged: the gift is refused as a
  // whole.
  expect(money(await readCampaign(), 'ben')).toBe(money(traded, 'ben'))
})

test('money goes to nobody before somebody is chosen, and doesn’t seem to pay a loan back', async () => {
  const chest = purse({ id: 'chest', name: 'An exchange’s chest', kind: 'party' })
  // Ana owes Ben 500 copper, which the form later words as 5 gp.
  const loan = { ...debtFromLoanRequest({ id: 'r', purseId: 'ana', copper: 500, note: 'Dinner' }), lenderId: 'ben' }
  const finance = { ...emptyFinance(), loans: [loan] }
  await open(campaign({ purses: [chest, purse(), purse({ id: 'ben', name: 'Ben' })], journal: { finance } }))

  await userEvent.type(await screen.findByLabelText('Coins to give'), '1')
  screen.getByText('= 1 gp')
  await userEvent.selectOptions(screen.getByLabelText('Give from'), 'Ana')
  const to = screen.getByLabelText<HTMLSelectElement>('Give to')
  const give = () => userEvent.click(screen.getByRole('button', { name: 'Give' }))
  await give()
  // The required field stops the submit, and with no recipient there is no lender to match, so no
  // debt is shown.
  expect([to.value, to.validity.valueMissing]).toEqual(['', true])
  expect(screen.queryByText(/ owes /)).toBeNull()
  await userEvent.selectOptions(to, 'Ben')
  screen.getByText(/^Ana owes Ben 5 gp: Dinner\./)
  const before = money(await readCampaign(), 'ben')
  await give()
  // A bare 1 is read as 1 gp, which adds 100 copper to Ben's purse.
  await waitFor(async () => expect(money(await readCampaign(), 'ben')).toBe(before + 100))
})
