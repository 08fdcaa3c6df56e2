/*
 * Runs shop edits against the device's storage and reads the campaign back, to see which edits are
 * kept, which are refused, and what the history tells. Each test starts from an emptied device
 * with a fresh campaign.
 */
import { beforeEach, expect, test } from 'vitest'
import { deepFreeze } from '#model/base/frozen.ts'
import { campaign, shop } from '#model/testing/campaign.ts'
import { changeCampaign, readCampaign } from '../db/change-table.ts'
import { emptyDevice } from '../testing/empty-device.ts'
import { editCampaign } from './edit-campaign.ts'
import { saveShop } from './shop-edits.ts'

beforeEach(emptyDevice)
beforeEach(() => changeCampaign(() => campaign()))

const nowhere = shop({ locationId: 'nowhere' })

test('an edit is kept and told in the history', async () => {
  await editCampaign(saveShop(shop({ name: 'The Empty Sack', closed: true })))
  const { shops, journal } = await readCampaign()
  expect(shops).toHaveLength(1)
  expect(journal.events).toMatchObject([
    { summary: 'Updated shop: The Empty Sack (closed)', shopId: 'shop', change: { before: { closed: false } } },
  ])
})

test('an edit that would break a rule of the campaign changes nothing', async () => {
  const before = await readCampaign()
  await expect(editCampaign(saveShop(nowhere))).rejects.toThrow('A shop refers to a missing location.')
  // Asks for the very same object, which is stricter than equal contents.
  expect(await readCampaign()).toBe(before)
})

test('a campaign that was broken already can be edited, or it could never be mended', async () => {
  // Both shops point to missing places. After the first edit the second is still broken, so an
  // edit must pass while an old fault remains elsewhere.
  await changeCampaign((table) => deepFreeze({ ...table, shops: [nowhere, shop({ id: 'other', locationId: 'gone' })] }))
  await editCampaign(saveShop(shop()))
  await editCampaign(saveShop(shop({ id: 'other' })))
  expect((await readCampaign()).shops.map(({ locationId }) => locationId)).toEqual([undefined, undefined])
})
