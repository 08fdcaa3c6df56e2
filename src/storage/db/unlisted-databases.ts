import { anybodysKey, keepValue, valueKeys } from '#platform/device-values.ts'
import { storedCampaigns } from '../state/campaign-entries.ts'
import { deleteCampaignDb } from './campaign-db.ts'

/*
 * Years of play take a while to be copied into a new database, which no list names until then. Where the page closes
 * before, nobody would ever find it, or get the room back that it takes.
 */

const prefix = 'coinreckon.unlisted.v1.'

/** Notes that this page begins to fill a database. Its lock ends with the page. */
export async function noteUnlisted(name: string): Promise<void> {
  const key = anybodysKey(prefix + name)
  const locks = globalThis.navigator?.locks
  // Without locks, nobody could tell whether it is still being filled.
  if (!locks || !keepValue(key, '')) return
  await new Promise<void>((begin) => {
    const untilClosed = () => {
      begin()
      return new Promise<never>(() => {})
    }
    locks.request(key, untilClosed).catch(() => begin())
  })
}

/** Removes what closed pages left half filled. */
export async function removeUnlisted(): Promise<void> {
  for (const key of valueKeys(prefix))
    await globalThis.navigator?.locks?.request(key, { ifAvailable: true }, async (lock) => {
      const campaigns = storedCampaigns()
      if (!lock || !campaigns) return
      const name = key.slice(prefix.length)
      if (campaigns.every(({ db }) => db !== name)) await deleteCampaignDb(name)
      keepValue(key, null)
    })
}
