import { refuse } from '../../base/refusal.ts'
import type { Journal } from '../../records/journal/journal.ts'
import type { FactionPriceEntry, PriceEvent } from './price-rates.ts'
import type { SettlementLimit } from './sell-payout-breakdown.ts'

/**
 * What moves a shop's prices on the campaign's present day. A campaign that has such rules from elsewhere is not traded
 * in at wrong prices: until this version knows them, its shops stay shut.
 */
export interface DayPrices {
  events: readonly PriceEvent[]
  factions: readonly FactionPriceEntry[]
  settlementLimit?: SettlementLimit
}

const none: DayPrices = { events: [], factions: [] }

type PriceSections = Pick<
  Journal,
  'marketEvents' | 'marketAdjustments' | 'factions' | 'factionAdjustments' | 'settlements'
>

export function dayPrices(journal: PriceSections): DayPrices {
  const { marketEvents, marketAdjustments, factions, factionAdjustments, settlements } = journal
  const holdsAny = [marketEvents, marketAdjustments, factions, factionAdjustments].some(
    (list) => Object.keys(list ?? {}).length > 0,
  )
  // Of what is known of its towns, a campaign's prices go only by what happens to a sale above their limit.
  const isUnknown = holdsAny || settlements?.limits?.sale !== undefined
  return isUnknown ? refuse('This version of Coinreckoner can’t work out this campaign’s prices yet.') : none
}
