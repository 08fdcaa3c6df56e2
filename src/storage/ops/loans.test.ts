/*
 * Takes one loan through asking and deciding on an emptied device, repeating each step to show
 * that the repeat adds nothing.
 */
import { beforeEach, expect, test } from 'vitest'
import { campaign } from '#model/testing/campaign.ts'
import { changeCampaign } from '../db/change-table.ts'
import { emptyDevice } from '../testing/empty-device.ts'
import { editCampaign } from './edit-campaign.ts'
import { decideLoan, requestLoan } from './loans.ts'

beforeEach(emptyDevice)

test('a loan is asked for once and decided once, and both are told', async () => {
  await changeCampaign(() => campaign())
  const wish = { purseId: 'ana', copper: 500, note: ' A boat ', requestId: 'l' }
  await editCampaign(requestLoan(wish))
  await editCampaign(requestLoan(wish))
  // The id stays and the amount differs, so this is no repeat and is refused.
  await expect(editCampaign(requestLoan({ ...wish, copper: 600 }))).rejects.toThrow('already identifies a different')

  await decideLoan('l', 'approved')
  const { loans, notes, purses } = await decideLoan('l', 'denied')
  expect(loans).toMatchObject([{ id: 'l', status: 'approved', note: 'A boat' }])
  // From 100 gp, one payout of 500 cp gives 105; a second would give 110, and a denial that undid
  // it 100.
  expect(purses[0]?.coins.gp).toBe(105)
  expect(notes.map(({ text }) => text).toSorted()).toEqual([
    'Ana asked for a loan of 5 gp. A boat',
    'Loan of 5 gp approved.',
  ])
})
