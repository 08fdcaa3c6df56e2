import type { CampaignTable } from '../records/campaign-table.ts'
import { mendedEstates } from './mended-estates.ts'
import { mendedGoods } from './mended-goods.ts'

/**
 * A stored campaign as today's rules want its money, its goods and what runs at properties. Whatever reads one passes it
 * through here before the checks see it: from the database, a backup, a room or an ended session. Everything else is
 * mended by its own reader.
 *
 * What was mended is stored with the campaign's next change, so that it stays as it is, whatever happens to others.
 */
export function mendedTable(stored: CampaignTable): CampaignTable {
  return mendedEstates(mendedGoods(stored))
}
