import { createMemoryHistory, createRootRoute, createRouter, RouterProvider } from '@tanstack/react-router'
import { act, render, screen, waitFor, within } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import type { ComponentType } from 'react'
import { expect, onTestFinished, test } from 'vitest'
import { moneyActions } from '#ledger/actions/money.ts'
import { followCampaign, getSnapshot, publishTable } from '#ledger/snapshot.ts'
import { useLedgerValue } from '#ledger/use-ledger.ts'
import { deepFreeze } from '#model/base/frozen.ts'
import { coinsToCopper } from '#model/base/money/coins.ts'
import type { Purse } from '#model/records/characters/purse.ts'
import { campaign, purse } from '#model/testing/campaign.ts'
import { PreferencesProvider } from '#platform/preferences/preferences-provider.tsx'
import { unhurried } from '#platform/testing/unhurried.ts'
import { changeCampaign } from '#storage/db/change-table.ts'
import { defaultSeat, setSeat } from '#storage/device/seat.ts'
import { emptyDevice } from '#storage/testing/empty-device.ts'
import { AddLootForm } from '../actions/add-loot-form.tsx'
import type { LinkedActionProps } from '../actions/party-actions.ts'
import { PartyPaymentForm } from '../actions/party-payment-form.tsx'
import { CoinSplitForm } from './coin-split-form.tsx'

const user = userEvent.setup()
const fund = purse({ id: 'fund', name: 'Party fund', kind: 'party', copper: 4710 })
const party = [fund, purse({ copper: 0 }), purse({ id: 'ben', name: 'Ben', copper: 0 })]

/** What the fund, Ana and Ben hold. */
const held = () =>
  ['fund', 'ana', 'ben'].map((id) => {
    const found = getSnapshot().table?.purses.find((each) => each.id === id)
    return found && coinsToCopper(found.coins)
  })
const press = async (name: string) => user.click(await screen.findByRole('button', { name }))
const type = async (label: string, text: string) => user.type(await screen.findByLabelText(label), text)

async function open(Form: ComponentType<LinkedActionProps>, purses: Purse[] = party) {
  await emptyDevice()
  setSeat(defaultSeat)
  onTestFinished(followCampaign())
  await waitFor(() => expect(getSnapshot().ready).toBe(true))
  publishTable(await changeCampaign(() => deepFreeze(campaign({ purses }))))
  const Opened = () => {
    const shown = useLedgerValue((table) => table.purses) ?? []
    return <Form purses={shown} isLocked={false} onStart={() => {}} onDone={() => {}} />
  }
  const router = createRouter({ routeTree: createRootRoute({ component: Opened }), history: createMemoryHistory() })
  render(<RouterProvider router={router as never} />, { wrapper: PreferencesProvider })
}

const roads: [string, ComponentType<LinkedActionProps>, () => Promise<unknown>][] = [
  [
    'Add loot',
    AddLootForm,
    async () => {
      await press('Coins')
      // A hoard is counted coin by coin.
      await user.keyboard('12 gp{Enter}')
      await screen.findByText('Party fund received 12 gp. Split it?')
      await user.keyboard('3 cp{Enter}')
    },
  ],
  [
    'an item called Dragon hoard',
    AddLootForm,
    async () => {
      await type('Holding name', 'Dragon hoard')
      await type('Holding value', '12 gp 3 cp{Enter}')
      await press('Add as coins')
    },
  ],
  [
    'a pasted hoard, whose other things follow',
    AddLootForm,
    async () => {
      await user.click(await screen.findByLabelText('Holding name'))
      await user.paste('12 gp 3 cp\nRuby 50 gp')
      await user.keyboard('{Enter}')
      await unhurried()
      await press('Add as coins')
      await screen.findByDisplayValue('Ruby')
      await press('Coins')
    },
  ],
  [
    'Payment',
    PartyPaymentForm,
    async () => {
      await type('Payment amount', '12 gp 3 cp')
      await type('Payment note', 'A hoard{Enter}')
      await screen.findByText('Did the money come in or go out?')
      expect(held()).toEqual([4710, 0, 0])
      await press('Receive funds')
    },
  ],
]
test.each(roads)('coins that were found are shared from where %s leads, and no others', async (_, Form, find) => {
  await open(Form)
  await find()
  await waitFor(() => expect(held()).toEqual([5913, 0, 0]))
  const offer = await screen.findByRole('region', { name: 'Split what came in' })
  await within(offer).findByText('Ana and Ben each get 6 gp, 1 cp.')
  await user.click(within(offer).getByRole('button', { name: 'Split coins' }))
  await waitFor(() => expect(held()).toEqual([4711, 601, 601]))
  expect(getSnapshot().table?.holdings).toEqual([])
})

test.each([
  ['a property', 'Hoard Hall', '900 gp', 'Property'],
  ['worth nothing', 'Wooden coins', '0', 'Item'],
])('nobody is asked whether it is money where it is %s', async (_, name, value, kind) => {
  await open(AddLootForm)
  await press(kind)
  await type('Holding name', name)
  await type('Holding value', `${value}{Enter}`)
  await waitFor(() => expect(getSnapshot().table?.holdings).toMatchObject([{ name }]))
  expect(held()).toEqual([4710, 0, 0])
})

test('once one of the sample’s people has another name, the others are offered to stay before a hoard is split', async () => {
  const hemi = purse({ id: 'hemi', name: 'Hemi', copper: 0 })
  await open(AddLootForm, [fund, purse({ copper: 0 }), hemi])
  await press('Coins')
  await user.keyboard('12 gp{Enter}')
  await press('Keep them')
  await screen.findByText('Ana and Hemi each get 6 gp.')
})

test.each([
  ['Put in 100 gp', 4710],
  ['Put in only the missing 52 gp, 9 sp', 0],
])('a split of more than there is offers “%s”', async (offer, left) => {
  await open(CoinSplitForm)
  await type('Amount to split', '100 gp{Enter}')
  expect(screen.queryByRole('region', { name: 'Split preview' })).toBeNull()
  expect(held()).toEqual([4710, 0, 0])
  await press(offer)
  await screen.findByText('Ana and Ben each get 50 gp.')
  await press('Split coins')
  await waitFor(() => expect(held()).toEqual([left, 5000, 5000]))
})

test('what was found needn’t come out of the fund because it could', async () => {
  await open(CoinSplitForm)
  await type('Amount to split', '12 gp')
  const offer = 'Just found? Put in 12 gp first'
  await press(offer)
  await screen.findByText('Ana and Ben each get 6 gp.')
  // It is in there now, and not to be put in again.
  await press('Back to edit')
  expect(screen.queryByRole('button', { name: offer })).toBeNull()
  await press('Review split')
  await press('Split coins')
  await waitFor(() => expect(held()).toEqual([4710, 600, 600]))
})

test('whoever has put in what was found, and splits it later, isn’t led to put it in once more', async () => {
  await open(CoinSplitForm)
  for (const copper of [1000, 200]) await moneyActions.post('fund', copper, 'Found coins')
  await type('Amount to split', '12 gp')
  await screen.findByRole('button', { name: 'Found another 12 gp? Put them in first' })
  await press('Review split')
  await press('Split coins')
  await waitFor(() => expect(held()).toEqual([4710, 600, 600]))
})

test('what is taken back before it is shared is not paid by the fund', async () => {
  await open(CoinSplitForm)
  await type('Amount to split', '12 gp')
  const offer = 'Just found? Put in 12 gp first'
  await press(offer)
  await screen.findByRole('button', { name: 'Split coins' })
  await moneyActions.undoLine(getSnapshot().table?.ledger.at(-1)?.id ?? '')
  await screen.findByRole('button', { name: offer })
  expect(held()).toEqual([4710, 0, 0])
})

test.each<[string, ComponentType<LinkedActionProps>, () => Promise<unknown>]>([
  [
    'Add loot',
    AddLootForm,
    async () => {
      await press('Coins')
      await user.keyboard('12 gp{Enter}')
    },
  ],
  [
    'Split coins',
    CoinSplitForm,
    async () => {
      await type('Amount to split', '12 gp')
      await press('Put in 12 gp')
    },
  ],
])('where there is no fund yet, what was found begins one: %s', async (_, Form, find) => {
  await open(Form, party.slice(1))
  await find()
  await screen.findByText('Ana and Ben each get 6 gp.')
  expect(getSnapshot().table?.purses.find(({ kind }) => kind === 'party')?.name).toBe('Party fund')
  await press('Split coins')
  await waitFor(() => expect(held()).toEqual([undefined, 600, 600]))
})

test('what a player chose outlives the moment in which the split has emptied their only purse', async () => {
  const purses = [purse({ copper: 100 }), purse({ id: 'ben', name: 'Ben' }), purse({ id: 'cleo', name: 'Cleo' })]
  await open(({ purses: [ana], ...props }) => <CoinSplitForm {...props} purses={ana ? [ana] : []} isLocked />, purses)
  await press('None')
  await user.click(screen.getByRole('checkbox', { name: 'Ben' }))
  for (const copper of [0, 90])
    await act(async () =>
      publishTable(await changeCampaign((table) => ({ ...table, purses: [purse({ copper }), ...purses.slice(1)] }))),
    )
  expect(screen.getAllByRole('checkbox', { checked: true })).toEqual([screen.getByRole('checkbox', { name: 'Ben' })])
})
