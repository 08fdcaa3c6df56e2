import { render, screen, waitFor } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { expect, onTestFinished, test } from 'vitest'
import { followCampaign } from '#ledger/snapshot.ts'
import { useLedgerValue } from '#ledger/use-ledger.ts'
import { coinsToCopper } from '#model/base/money/coins.ts'
import { campaign, purse } from '#model/testing/campaign.ts'
import { PreferencesProvider } from '#platform/preferences/preferences-provider.tsx'
import { changeCampaign, readCampaign } from '#storage/db/change-table.ts'
import { ensureDeviceCampaignReady } from '#storage/ops/seed-campaign.ts'
import { emptyDevice } from '#storage/testing/empty-device.ts'
import { GiveHoldingForm } from './give-holding-form.tsx'

test('money goes to nobody before somebody is chosen', async () => {
  await emptyDevice()
  const chest = purse({ id: 'chest', name: 'An exchange’s chest', kind: 'party', copper: 0 })
  await ensureDeviceCampaignReady()
  await changeCampaign(() =>
    campaign({ purses: [chest, purse({ copper: 500 }), purse({ id: 'ben', name: 'Ben', copper: 0 })] }),
  )
  onTestFinished(followCampaign())
  const Form = () => <GiveHoldingForm purses={useLedgerValue(({ purses }) => purses) ?? []} onDone={() => {}} />
  render(<Form />, { wrapper: PreferencesProvider })
  const balances = async () => (await readCampaign()).purses.map(({ coins }) => coinsToCopper(coins))

  await userEvent.type(await screen.findByLabelText('Coins to give'), '1 gp')
  await userEvent.selectOptions(screen.getByLabelText('Give from'), 'Ana')
  const give = screen.getByRole('button', { name: 'Give' })
  await userEvent.click(give)
  const to = screen.getByLabelText<HTMLSelectElement>('Give to')
  expect([to.validity.valueMissing, await balances()]).toEqual([true, [0, 500, 0]])
  await userEvent.selectOptions(to, 'Ben')
  await userEvent.click(give)
  await waitFor(async () => expect(await balances()).toEqual([0, 400, 100]))
})
