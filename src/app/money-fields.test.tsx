/*
 * Puts the forms that take money on one page and types the same amounts into each of their fields.
 * `fields` sorts the labels by what a field can read, and `amounts` says for each text which of
 * those kinds must accept it. The test goes through every pairing and collects the mismatches. The
 * campaign has to be stored and published first, because `Everything` draws nothing without a
 * table and a purse.
 */
import { createMemoryHistory, createRootRoute, createRouter, RouterProvider } from '@tanstack/react-router'
import { fireEvent, render, screen, waitFor } from '@testing-library/react'
import { expect, onTestFinished, test } from 'vitest'
import { PaymentRequestForm } from '#encounters/journal/payment-request-form.tsx'
import { followCampaign, getSnapshot, publishTable } from '#ledger/snapshot.ts'
import { useTable } from '#ledger/use-ledger.ts'
import { deepFreeze } from '#model/base/frozen.ts'
import { maxCopper } from '#model/base/money/coins.ts'
import { campaign, holding, purse } from '#model/testing/campaign.ts'
import { AddLootForm } from '#party/actions/add-loot-form.tsx'
import { FoundCoinsForm } from '#party/actions/found-coins-form.tsx'
import { GiveHoldingForm } from '#party/actions/give-holding-form.tsx'
import { PartyPaymentForm } from '#party/actions/party-payment-form.tsx'
import { IdentityCoverForm } from '#party/items/identity-cover-form.tsx'
import { PurseEditor } from '#party/purses/purse-editor.tsx'
import { CoinSplitForm } from '#party/split/coin-split-form.tsx'
import { PreferencesProvider } from '#platform/preferences/preferences-provider.tsx'
import { changeCampaign } from '#storage/db/change-table.ts'
import { defaultSeat, setSeat } from '#storage/device/seat.ts'
import { emptyDevice } from '#storage/testing/empty-device.ts'
import { WealthByLevel } from '#trade/finances/wealth-by-level.tsx'
import { ListingPostForm } from '#trade/listings/listing-post-form.tsx'

/**
 * The keys are the kinds that `amounts` refers to. A regular expression stands where only the
 * beginning of a label is fixed.
 */
const fields = {
  gold: [
    'Payment amount',
    'Amount found',
    'Coins to give',
    'Amount to split',
    'Holding value',
    /^Value players see/,
    'Listing price',
  ],
  copper: ['Payment amount in copper'],
  /** Whole coins of one kind. */
  coins: ['Gold', 'Coins to exchange', /^Your own target/],
}

/** Amounts as people write them, with the fields that can read them; the others ask for another text. */
const amounts: [text: string, readBy: (keyof typeof fields)[]][] = [
  ...['7', '1250', '1,250', '1 250', '1\u202F250', "1'250", '1’250', '１２', '2 gp', '2\u00A0GP', '1,250 gold'].map(
    (text): [string, (keyof typeof fields)[]] => [text, ['gold', 'copper', 'coins']],
  ),
  ...['2.5 gp', '2,5 gp', '2gp5sp', '2 gp,5 sp', '1 gp 5 sp', '12 gp, 3 sp', '5g 3s', '1.250 sp'].map(
    (text): [string, (keyof typeof fields)[]] => [text, ['gold', 'copper']],
  ),
  ...['2.5', '2,5', '12,50', '1.250,50'].map((text): [string, (keyof typeof fields)[]] => [text, ['gold']]),
  ['1.250', ['copper', 'coins']],
  ['10.000', ['coins']],
  ...['-5', '1e3', 'ten', '5 gp 3', '1,00,0', '1.2.3'].map((text): [string, (keyof typeof fields)[]] => [text, []]),
]

function Everything() {
  const table = useTable()
  // The first purse goes to the purse editor, so the order of the purses in the test matters.
  const [fund] = table?.purses ?? []
  if (!table || !fund) return null
  // The callbacks do nothing: fields are filled in here, but no form is sent.
  const props = { purses: table.purses, isLocked: false, onStart: () => {}, onDone: () => {} }
  return (
    <>
      <PartyPaymentForm {...props} />
      <FoundCoinsForm {...props} receivedIds={['any']} onReceived={() => {}} />
      <GiveHoldingForm {...props} />
      <CoinSplitForm {...props} />
      <AddLootForm {...props} />
      <IdentityCoverForm holding={holding()} onClose={() => {}} />
      <PurseEditor purse={fund} />
      <PaymentRequestForm purses={table.purses} />
      <ListingPostForm onAdd={() => Promise.reject(new Error('Nothing is sent.'))} />
      <WealthByLevel table={table} />
    </>
  )
}

test('every field for money takes an amount as people write it, or leaves it as it was typed and says why', async () => {
  await emptyDevice()
  setSeat(defaultSeat)
  // What `followCampaign` returns is run when the test ends, even if it fails.
  onTestFinished(followCampaign())
  // The snapshot has to be ready before the campaign is replaced and published.
  await waitFor(() => expect(getSnapshot().ready).toBe(true))
  const purses = [purse({ id: 'fund', kind: 'party', copper: maxCopper }), purse(), purse({ id: 'ben', name: 'Ben' })]
  publishTable(await changeCampaign(() => deepFreeze(campaign({ purses }))))
  // A router with a single route, for the components that expect to stand within one.
  const router = createRouter({ routeTree: createRootRoute({ component: Everything }), history: createMemoryHistory() })
  render(<RouterProvider router={router as never} />, { wrapper: PreferencesProvider })
  // The router draws its route with a delay, so the loop below may start only once a first field
  // is there.
  await screen.findByLabelText('Payment amount')
  // Collected instead of checked one by one, so that a single run names every field and text that
  // went wrong.
  const wrong = []
  for (const [kind, labels] of Object.entries(fields))
    for (const label of labels) {
      // Throws when a label has no field or more than one, so the labels must be unique across all
      // these forms.
      const field = screen.getByLabelText<HTMLInputElement>(label)
      for (const [text, readBy] of amounts) {
        // Sets the whole text at once; the field is not emptied between amounts, each replaces the
        // one before.
        fireEvent.change(field, { target: { value: text } })
        // A field can refuse a text in two ways, by `aria-invalid` or by the browser's own
        // validity, and either counts as not read.
        const isRead = field.getAttribute('aria-invalid') !== 'true' && field.validity.valid
        // Two things must hold: the text stays as typed, and it is accepted exactly when `readBy`
        // has this kind. So `1.250` must be accepted by `Payment amount in copper` and `Gold`, but
        // refused by `Payment amount`, and still stand there in all three.
        if (field.value !== text || isRead !== readBy.some((reader) => reader === kind))
          wrong.push([label, text, field.value, field.validationMessage])
      }
    }
  expect(wrong).toEqual([])
})
