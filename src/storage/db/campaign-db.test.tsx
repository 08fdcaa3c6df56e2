import { expect, test } from 'vitest'
import { campaignDatabaseName } from '../state/active-campaign.ts'
import { emptyDevice } from '../testing/empty-device.ts'
import { openCampaignDb, withDatabase } from './campaign-db.ts'
import { idbTransaction } from './idb.ts'

test('a page that was left, but is kept to be shown again, holds up no other', async () => {
  await emptyDevice()
  const meta = (await openCampaignDb()).transaction('meta', 'readwrite').objectStore('meta')
  meta.put({ id: 'half' })
  const goOn = () => {
    meta.get('half').onsuccess = goOn
  }
  goOn()
  window.dispatchEvent(Object.assign(new Event('pagehide'), { persisted: true }))

  const kept = await withDatabase(campaignDatabaseName(), async (db) => {
    const writing = db.transaction('meta', 'readwrite')
    writing.objectStore('meta').put({ id: 'whole' })
    const keys = writing.objectStore('meta').getAllKeys()
    await idbTransaction(writing)
    return keys.result
  })
  expect(kept).toEqual(['whole'])
})
