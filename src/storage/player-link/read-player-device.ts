/*
 * Collects the parts of a report from the player's device: the current campaign, the baseline that
 * openPlayerFile stored, and the recorded gifts and sales.
 */
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { fieldsOf } from '#model/records/lists/stored-list.ts'
import { readMeta } from '../db/campaign-db.ts'
import { readCampaign } from '../db/change-table.ts'
import { idbRequest } from '../db/idb.ts'
import { loadPlayerLinkRecords } from '../db/player-link-records.ts'
import type { PlayerDevice } from './activity-report.ts'

/** Everything on a player's own device that a report is made of. */
export async function readPlayerDevice(): Promise<PlayerDevice> {
  const meta = await readMeta()
  // Without a stored record shareBase ends up undefined, which readBaseline answers with its
  // request for a fresh link.
  const base = fieldsOf(await idbRequest<unknown>(meta.get('shareBase')))
  const [gifts, sales] = await Promise.all([loadPlayerLinkRecords('gifts'), loadPlayerLinkRecords('sales')])
  const table: CampaignTable = await readCampaign()
  return { table, shareBase: base?.['value'], gifts, sales }
}
