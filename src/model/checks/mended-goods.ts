import { readEntries } from '../base/reader.ts'
import { isSameList } from '../base/settled.ts'
import type { CampaignTable } from '../records/campaign-table.ts'
import type { DowntimeReceipt } from '../records/finance/downtime-receipt.ts'
import type { Holding } from '../records/items/holding.ts'
import type { ActivityEvent } from '../records/journal/activity-event.ts'
import type { MapRecord } from '../records/world/map-record.ts'
import { isOpenOrder } from '../records/places/service-order.ts'
import type { SmithOrder } from '../records/smithing/smith-order.ts'
import { recordReferenceKey } from '../records/world/record-reference.ts'
import { normalizeShop, normalizeStockLine } from '../records/shops/read-defaults.ts'
import { decidedQuote } from '../rules/finance/decided-quote.ts'
import { settledLines } from '../rules/finance/pending-downtime.ts'
import { withoutToldIds } from '../rules/items/identity-index.ts'
import { takenOffInFunds } from '../rules/items/worn-in-funds.ts'
import { lostRecordKeys } from '../rules/maps/placed-records.ts'
import { withOpenDoors } from './mended-doors.ts'
import { forgeFault, isCommissionLost } from './validate-blacksmith.ts'

/** A stored campaign as today's rules want its money and goods, wherever they are kept. `mendedTable` does it whole. */
export function mendedGoods(stored: CampaignTable): CampaignTable {
  const { purses, holdings, shops, stock } = stored
  return {
    ...stored,
    // What came in while its purse or shop was being removed: nobody sees it, and no backup with it could be restored.
    holdings: withoutToldIds(
      takenOffInFunds({ purses, holdings: remaining(belonging(holdings, purses, ({ purseId }) => purseId)) }),
    ),
    stock: readEntries(
      belonging(stock, shops, ({ shopId }) => shopId),
      normalizeStockLine,
    ),
    shops: readEntries(shops, normalizeShop),
    journal: withShortDays(
      withoutOldCovers(holdings, withStandingForges(stored, withOpenDoors(withoutLostPins(stored)))),
    ),
  }
}

/** Each day that passed once kept all agreements, also those that moved nothing: they filled campaigns. */
function withShortDays(journal: CampaignTable['journal']): CampaignTable['journal'] {
  const { finance } = journal
  const isLong = ({ status, quote }: DowntimeReceipt) =>
    status !== 'pending' && settledLines(quote).length < quote.lines.length
  if (!finance?.downtime.some(isLong)) return journal
  const downtime = finance.downtime.map((days) => (isLong(days) ? { ...days, quote: decidedQuote(days.quote) } : days))
  return { ...journal, finance: { ...finance, downtime } }
}

/** What noted that an unidentified item left once noted what it was split off as well: that stayed, and covers itself. */
function withoutOldCovers(holdings: readonly Holding[], journal: CampaignTable['journal']): CampaignTable['journal'] {
  if (!journal.events.some(({ identityEnded }) => identityEnded && identityEnded.holdingIds.length > 1)) return journal
  const present = new Set(holdings.map(({ id }) => id))
  const after = journal.events.map((event): ActivityEvent => {
    const [gone, ...others] = event.identityEnded?.holdingIds ?? []
    if (!event.identityEnded || !gone || !others.some((id) => present.has(id))) return event
    const holdingIds = [gone, ...others.filter((id) => !present.has(id))]
    return { ...event, identityEnded: { ...event.identityEnded, holdingIds } }
  })
  return isSameList(after, journal.events) ? journal : { ...journal, events: after }
}

/** Pins of what was removed before maps held on to it. */
function withoutLostPins(table: CampaignTable): CampaignTable['journal'] {
  const { journal } = table
  const lost = lostRecordKeys(table)
  if (!journal.world || lost.size === 0) return journal
  const maps = journal.world.maps.map((map): MapRecord => {
    const { connected } = map
    const placements = connected?.placements.filter(({ record }) => !lost.has(recordReferenceKey(record)))
    return connected && placements ? { ...map, connected: { ...connected, placements } } : map
  })
  return { ...journal, world: { ...journal.world, maps } }
}

/** Forges without a shop or a smith, and commissions that nobody could fetch: both could once be left behind. */
function withStandingForges(table: CampaignTable, journal: CampaignTable['journal']): CampaignTable['journal'] {
  const { blacksmith } = journal
  if (!blacksmith) return journal
  const isLost = (order: SmithOrder) => isOpenOrder(order) && isCommissionLost(table, order)
  const profiles = blacksmith.profiles.filter((profile) => forgeFault(table, profile) === undefined)
  if (profiles.length === blacksmith.profiles.length && !blacksmith.orders.some(isLost)) return journal
  const orders = blacksmith.orders.map((order): SmithOrder => {
    return isLost(order) ? { ...order, status: 'cancelled', message: 'Its customer or its forge is gone.' } : order
  })
  return { ...journal, blacksmith: { profiles, orders } }
}

/**
 * What was used up could once stay behind, where its player couldn't remove it. An item that nobody identified still covers
 * what was written of it: it goes with the next change of its character's sheet, which notes what to cover from then on.
 */
function remaining(holdings: readonly Holding[]): readonly Holding[] {
  const isUsedUp = ({ kind, quantity, unidentified }: Holding) => kind === 'item' && quantity === 0 && !unidentified
  return holdings.some(isUsedUp) ? holdings.filter((holding) => !isUsedUp(holding)) : holdings
}

function belonging<T>(
  goods: readonly T[],
  owners: readonly { readonly id: string }[],
  ownerOf: (record: T) => string,
): readonly T[] {
  const ids = new Set(owners.map(({ id }) => id))
  const belongs = (record: T) => ids.has(ownerOf(record))
  return goods.every(belongs) ? goods : goods.filter(belongs)
}
