/*
 * Returns a copy of a campaign with 300 market events, 100 factions and richer merchants; the
 * given table is left unchanged, but its own events and factions are replaced.
 */
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { faction, marketEvent } from '#model/testing/campaign.ts'

/** The campaign where hundreds of events and factions move prices, and no merchant's purse shows. */
export function withBusyMarket(table: CampaignTable): CampaignTable {
  // Permilles run from 990 to 1010 and begin again at event 21. Five factions control each of
  // `shop-0` to `shop-19`; odd ones are hidden.
  return {
    ...table,
    shops: table.shops.map((shop) => ({ ...shop, merchantPurse: 50_000_000, merchantPurseRefill: 50_000_000 })),
    journal: {
      ...table.journal,
      marketEvents: Array.from({ length: 300 }, (_, index) =>
        marketEvent({ id: `event-${index}`, permille: 990 + (index % 21), ...(index % 2 && { secret: true }) }),
      ),
      factions: Array.from({ length: 100 }, (_, index) =>
        faction({
          id: `faction-${index}`,
          controls: { locationIds: [], shopIds: [`shop-${index % 20}`] },
          standing: { 'purse-3': [index * 10, 0] },
          ...(index % 2 && { hidden: true }),
        }),
      ),
    },
  }
}
