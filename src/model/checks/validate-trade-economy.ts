/*
 * Refuses changes that leave commodities, exchanges, receipts, holdings or shop stock at odds with
 * each other. Identities are compared list by list, and a list that had duplicates before isn't
 * refused for them. Receipts are judged only when they are added, whereas the other records are
 * all examined each time, because removing a commodity or location can break a record that didn't
 * change. A fault found that way is excused if the record with the same id had the same one
 * before.
 */
import { findById } from '../base/index-of-id.ts'
import { listChange } from '../base/list-change.ts'
import { must, refuse } from '../base/refusal.ts'
import { remembered } from '../base/remembered.ts'
import type { CampaignTable } from '../records/campaign-table.ts'
import { readPropertyOperations } from '../records/estates/property-operations.ts'
import { allDistinct } from '../records/fields.ts'
import type { Holding } from '../records/items/holding.ts'
import type { StockLine } from '../records/shops/stock-line.ts'
import type { Commodity } from '../records/trade/commodity.ts'
import { readNextSeason } from '../records/trade/next-season.ts'
import { readPastSeasons } from '../records/trade/past-season.ts'
import { readTradeEconomy, type TradeEconomy } from '../records/trade/trade-economy.ts'
import type { TradeExchange } from '../records/trade/trade-exchange.ts'
import type { TradeReceipt } from '../records/trade/trade-receipt.ts'
import { isTreasuryPurse, treasurySentence } from '../rules/trade/exchange-movement.ts'
import { exchangeReceiptHolding } from '../rules/trade/trade-reversal.ts'
import type { CampaignCheck } from './assert-campaign.ts'
import { indexCampaign } from './world/campaign-index.ts'

/**
 * Goods, exchanges and receipts fit together. Only what just changed is judged: what was wrong before would otherwise
 * refuse everything, and the campaign would never open again.
 */
export const validateTradeEconomy: CampaignCheck = (table, { before }) => {
  // With no earlier campaign nothing counts as just changed, so nothing is judged.
  if (!before) return
  const [now, earlier] = [economyOf(table), economyOf(before)]
  const idOf = ({ id }: { id: string }) => id
  assertDistinct(now.commodities, earlier.commodities, idOf, 'commodity')
  assertDistinct(now.exchanges, earlier.exchanges, idOf, 'exchange')
  assertDistinct(now.exchanges, earlier.exchanges, ({ purseId }) => purseId, 'exchange treasury')
  assertDistinct(now.receipts, earlier.receipts, idOf, 'market receipt')
  // A draw is known by epoch and key together: the same key may come back in another epoch, but
  // not twice in one.
  assertDistinct(drawsOf(table), drawsOf(before), ({ epoch, key }) => `${epoch} ${key}`, 'seasonal draw')
  assertDistinct(pastSeasonsOf(table), pastSeasonsOf(before), idOf, 'seasonal settlement')
  // Keeps a receipt from being reversed twice, as no two receipts may name the same original.
  assertDistinct(now.receipts, earlier.receipts, ({ reversalOf }) => reversalOf, 'trade correction source')
  for (const receipt of listChange(earlier.receipts, now.receipts).added) assertSoundReceipt(now, receipt)
  assertDistinct(now.commodities, earlier.commodities, ({ materialKey }) => materialKey, 'commodity material')

  // Refuses the first fault that is new. The record is found again by its id and judged against
  // the campaign it was in then. If a commodity is deleted that a holding still names, the holding
  // has a fault now and had none before, so the deletion is refused.
  const assertNone = <T extends { readonly id: string }>(
    listOf: (of: CampaignTable) => readonly T[],
    faultOf: (record: T, of: CampaignTable) => string | undefined,
  ) => {
    for (const record of listOf(table)) {
      const fault = faultOf(record, table)
      const was = fault && findById(listOf(before), record.id)
      if (fault && !(was && faultOf(was, before) === fault)) refuse(fault)
    }
  }
  assertNone((of) => economyOf(of).commodities, commodityFault)
  assertNone((of) => economyOf(of).exchanges, exchangeFault)
  assertNone((of) => of.holdings, holdingFault)
  assertNone((of) => of.stock, stockFault)
}

const economyOf = ({ journal }: CampaignTable) => readTradeEconomy(journal.tradeEconomy)
const drawsOf = ({ journal }: CampaignTable) => readNextSeason(journal.nextSeason).draws
const pastSeasonsOf = ({ journal }: CampaignTable) => readPastSeasons(journal.pastSeasons)

/** What has no such key doesn't count. */
function assertDistinct<T>(
  list: readonly T[],
  earlier: readonly T[],
  keyOf: (record: T) => string | undefined,
  what: string,
): void {
  // The same list object can hold no new duplicates, which spares the comparison for whatever a
  // change left alone.
  if (list === earlier) return
  // A missing key becomes an empty list, which flatMap drops. Receipts with the sources undefined,
  // "a" and undefined are compared as ["a"] and pass.
  const areDistinct = (records: readonly T[]) => allDistinct(records.flatMap((record) => keyOf(record) ?? []))
  must(areDistinct(list) || !areDistinct(earlier), `Duplicate ${what} identities.`)
}

/**
 * Remembered by the list of commodities, so that looking up many holdings and stock lines builds
 * the set once for each list.
 */
const knownGoods = remembered((commodities: TradeEconomy['commodities']) => new Set(commodities.map(({ id }) => id)))
const isGood = (table: CampaignTable, commodityId: string) => knownGoods(economyOf(table).commodities).has(commodityId)

function assertSoundReceipt({ receipts }: TradeEconomy, receipt: TradeReceipt): void {
  const { settlement, origin, purseId, reversalOf, reversalReason } = receipt
  if (settlement) {
    must(
      origin !== 'shop' && settlement.treasuryPurseId !== purseId,
      'An exchange settlement needs a separate treasury and exchange origin.',
    )
    // Only whether this call goes through matters here, as its result isn't kept.
    exchangeReceiptHolding(receipt)
  }
  must(
    (reversalOf === undefined) === (reversalReason === undefined),
    'A market reversal must identify its original receipt and reason.',
  )
  // Looked up among all present receipts, so an original that was added by the same change is
  // found as well.
  const original = reversalOf === undefined ? undefined : findById(receipts, reversalOf)
  must(
    reversalOf === undefined || (original && isReversalOf(receipt, original)),
    'A market reversal must preserve the original trade and reverse its direction.',
  )
}

/**
 * What a reversal must share with its original. The comparison is strict, so an optional field has
 * to be absent from both or equal in both. Thanks to satisfies, a name that TradeReceipt doesn't
 * have fails the type check.
 */
const keptByReversals = [
  'exchangeId',
  'commodityId',
  'name',
  'unit',
  'purseId',
  'quantity',
  'copper',
  'origin',
  'propertyId',
  'operationId',
] as const satisfies readonly (keyof TradeReceipt)[]

/**
 * A receipt of 5 units for 200 copper is reversed by one of 5 units for 200 copper in the other
 * direction, in the same epoch or a later one. A reversal can't be reversed in turn.
 */
function isReversalOf(receipt: TradeReceipt, original: TradeReceipt): boolean {
  return (
    original.reversalOf === undefined &&
    original.direction !== receipt.direction &&
    original.epoch <= receipt.epoch &&
    keptByReversals.every((field) => original[field] === receipt[field])
  )
}

/**
 * Key and unit must match on the same material: the right key with another unit is a fault.
 * Commodities without a material pass.
 */
function commodityFault({ materialKey, unit }: Commodity, { journal }: CampaignTable): string | undefined {
  if (materialKey === undefined) return undefined
  const { materials } = readPropertyOperations(journal.propertyOperations)
  const isMaterial = materials.some((material) => material.key === materialKey && material.unit === unit)
  return isMaterial ? undefined : "A commodity's material must use the same reviewed property unit."
}

function exchangeFault({ purseId, locationId, offers }: TradeExchange, table: CampaignTable): string | undefined {
  const { purses, locations } = indexCampaign(table)
  if (!isTreasuryPurse(purses.get(purseId))) return treasurySentence
  // Null means that the exchange has no location, which is allowed; only an id that leads nowhere
  // is a fault.
  if (locationId !== null && !locations.has(locationId)) return 'The exchange location is missing.'
  if (!areDistinctOffers(offers)) return 'Duplicate exchange offer identities.'
  return offers.every(({ commodityId }) => isGood(table, commodityId))
    ? undefined
    : 'The exchange commodity is missing.'
}

const areDistinctOffers = remembered((offers: TradeExchange['offers']) =>
  allDistinct(offers.map(({ commodityId }) => commodityId)),
)

/**
 * A holding that names a commodity must be of kind "item" as well as name a known one.
 */
function holdingFault({ commodityId, kind }: Holding, table: CampaignTable): string | undefined {
  return commodityId === undefined || (kind === 'item' && isGood(table, commodityId))
    ? undefined
    : 'An inventory commodity reference is invalid.'
}

/**
 * Stock with neither reference passes at once. As soon as one is set, both are needed, and both
 * must be found in the economy of the same table.
 */
function stockFault({ commodityId, tradeExchangeId }: StockLine, table: CampaignTable): string | undefined {
  if (commodityId === undefined && tradeExchangeId === undefined) return undefined
  const exchange = findById(economyOf(table).exchanges, tradeExchangeId ?? '')
  return commodityId !== undefined && exchange && isGood(table, commodityId)
    ? undefined
    : 'Shop activity needs both a reviewed commodity and an exchange.'
}
