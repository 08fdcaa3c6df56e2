import { render, screen } from '@testing-library/react'
import { expect, onTestFinished, test } from 'vitest'
import { followCampaign } from '#ledger/snapshot.ts'
import { campaign, purse } from '#model/testing/campaign.ts'
import { changeCampaign } from '#storage/db/change-table.ts'
import { writeTransaction } from '#storage/db/write-transaction.ts'
import { defaultSeat, setSeat } from '#storage/device/seat.ts'
import { emptyDevice } from '#storage/testing/empty-device.ts'
import { GiveHoldingForm } from './give-holding-form.tsx'

const ana = purse()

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
  await writeTransaction(['meta'], (transaction) => {
    for (const record of [{ id: 'roster', people }, { id: 'seeded' }]) transaction.objectStore('meta').put(record)
  })
  setSeat({ ...defaultSeat, role: 'player', purseIds: [ana.id], handedOver })
  onTestFinished(followCampaign())
  render(<GiveHoldingForm purses={[ana]} onDone={() => {}} />)
  const recipients = await screen.findByRole('combobox', { name: 'Give to' })
  expect(Array.from(recipients.children, ({ textContent }) => textContent)).toEqual(names)
})
