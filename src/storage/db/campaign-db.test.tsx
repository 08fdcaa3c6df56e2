/*
 * Tests how an open campaign database gives way: to another connection when its page is left, and
 * to a reload when the browser has cut the page off. Page events and browser faults are staged by
 * hand.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { campaignDatabaseName } from '../state/active-campaign.ts'
import { emptyDevice } from '../testing/empty-device.ts'
import { openCampaignDb, withDatabase } from './campaign-db.ts'
import { idbRequest, idbTransaction } from './idb.ts'

test('a page that was left, but is kept to be shown again, holds up no other', async () => {
  await emptyDevice()
  const meta = (await openCampaignDb()).transaction('meta', 'readwrite').objectStore('meta')
  meta.put({ id: 'half' })
  // Each read that succeeds asks for the next, so this transaction would not end by itself.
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

test('a page that Safari has cut off from its databases is loaded anew; one whose campaign was cleared away is kept', async () => {
  await emptyDevice()
  const reload = vi.spyOn(window.location, 'reload').mockReturnValue()
  onTestFinished(() => void vi.restoreAllMocks())
  const db = await openCampaignDb()
  db.close()
  await idbRequest(indexedDB.deleteDatabase(db.name))
  // `close()` fires no close event, so the handler is called by hand.
  db.onclose?.(new Event('close'))
  await expect.poll(() => indexedDB.databases()).toEqual([])
  expect(reload).not.toHaveBeenCalled()

  const again = await openCampaignDb()
  const message = 'Connection to Indexed Database server lost. Refresh the page to try again'
  const refused = { error: new DOMException(message, 'UnknownError') } as IDBOpenDBRequest
  vi.spyOn(indexedDB, 'open').mockReturnValue(refused)
  again.onclose?.(new Event('close'))
  // The reload is timed for 10,000 ms minus this clock; at 60,000 that is negative, so it comes
  // without a wait.
  vi.spyOn(performance, 'now').mockReturnValue(60_000)
  refused.onerror?.(new Event('error'))
  await expect.poll(() => reload.mock.calls).toHaveLength(1)
})
