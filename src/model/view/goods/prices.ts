/*
 * Builds the copy of the campaign from which shop prices are worked out. `today` draws the day
 * from the finance records, and `pricing` puts that day and the price-moving journal sections into
 * the table through `withPriceSections`, which blanks the other finance data.
 */
import { emptyFinance } from '../../records/finance/finance-state.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import type { Journal } from '../../records/journal/journal.ts'
import { campaignDay } from '../../rules/prices/market-events.ts'
import { setting } from '../setting.ts'
import { viewPart } from '../viewing.ts'

type PriceSections = Pick<
  Journal,
  'marketEvents' | 'marketAdjustments' | 'factions' | 'factionAdjustments' | 'settlements'
>

/**
 * A section that the caller leaves out stays as `table` has it. Finance is replaced whole: empty
 * but for the day.
 */
export function withPriceSections(table: CampaignTable, day: number, sections: PriceSections): CampaignTable {
  return { ...table, journal: { ...table.journal, ...sections, finance: { ...emptyFinance(), day } } }
}

export const today = viewPart(
  ({ table }) => [table.journal.finance],
  (finance) => campaignDay({ finance }),
)

/** The campaign as far as it moves shops' prices. It stays the same object while money and goods change hands. */
export const pricing = viewPart(
  (viewing) => {
    const { marketEvents, marketAdjustments, factions, factionAdjustments, settlements } = viewing.table.journal
    // The order must match the parameters of the function below.
    return [
      setting(viewing),
      today(viewing),
      marketEvents,
      marketAdjustments,
      factions,
      factionAdjustments,
      settlements,
    ]
  },
  (table, day, marketEvents, marketAdjustments, factions, factionAdjustments, settlements) =>
    withPriceSections(table, day, { marketEvents, marketAdjustments, factions, factionAdjustments, settlements }),
)
