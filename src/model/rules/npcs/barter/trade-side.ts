import { isAsSeen } from '../../../base/as-seen.ts'
import { findById } from '../../../base/index-of-id.ts'
import { coinsToCopper } from '../../../base/money/coins.ts'
import { formatCopper } from '../../../base/money/money-text.ts'
import { piecesText } from '../../../base/text.ts'
import { remembered } from '../../../base/remembered.ts'
import type { CampaignTable } from '../../../records/campaign-table.ts'
import type { Holding } from '../../../records/items/holding.ts'
import type { TradeSide } from '../../../records/npcs/barter-trade.ts'
import { usesForNewLot } from '../../items/lot-uses.ts'
import { toldHolding, toldHoldingJson } from '../../items/told-holding.ts'
import { hiddenName, publicName } from '../../party/public-name.ts'

/** A lot as it was recorded with an offer, where that can be read. */
export const readLot = (before: string): Holding | undefined => {
  try {
    const lot: unknown = JSON.parse(before)
    return typeof lot === 'object' && lot !== null && 'name' in lot ? (lot as Holding) : undefined
  } catch {
    return undefined
  }
}

/** Each change of anybody's goods asks again what was offered of theirs. */
const offeredLot = remembered(({ before }: TradeSide['items'][number]) => readLot(before))

/** All that one side of an offer gives. */
export function offerSummary({ items, copper }: TradeSide): string {
  const goods = items.map((item) => {
    const name = offeredLot(item)?.name ?? 'an item'
    return item.quantity > 1 ? `${item.quantity} × ${name}` : name
  })
  return [...goods, ...(copper > 0 ? [formatCopper(copper)] : [])].join(', ') || 'nothing'
}

/** Goods by the names that players know. */
export interface ShownGoods {
  items: readonly { holdingId: string }[]
}

/** What the unidentified ones of these truly are, as only the DM's table has them. */
export function goodsInTruth({ holdings }: CampaignTable, ...sides: readonly ShownGoods[]): string {
  const truths = sides
    .flatMap(({ items }) => items)
    .flatMap(({ holdingId }) => {
      const { unidentified, name, unitCopper } = findById(holdings, holdingId) ?? {}
      return unidentified ? `${unidentified.name} is ${name} (${formatCopper(unitCopper ?? 0)} each)` : []
    })
  return truths.join(', ')
}

/** Tells apart what the same two offer each other. */
export const dealText = (give: TradeSide, ask: TradeSide) => `${offerSummary(give)} for ${offerSummary(ask)}`

/** As the other side may know them. */
export const nameOf = (table: CampaignTable, { purseId }: Pick<TradeSide, 'purseId'>) => {
  const owner = findById(table.purses, purseId)
  return owner ? publicName(table, owner) : hiddenName
}

/** Whose goods are gone, and which: somebody else was faster. */
export function goodsFault(table: CampaignTable, ...sides: readonly Omit<TradeSide, 'copper'>[]): string | undefined {
  for (const side of sides) {
    const gone = side.items.filter(({ holdingId, quantity }) => {
      const lot = findById(table.holdings, holdingId)
      return lot?.purseId !== side.purseId || lot.quantity < quantity
    })
    const pieces = gone.map(({ quantity, before }) => piecesText(quantity, readLot(before)?.name ?? 'item'))
    if (pieces.length > 0) return `${nameOf(table, side)} no longer has ${pieces.join(', ')}.`
  }
  return undefined
}

/** What a lot is to whoever gets some of it. Who wears it, and how much else there is, are its owner's affair. */
function asOffered(lot: Holding | undefined, quantity: number) {
  if (!lot) return undefined
  const { id, name, kind, unitCopper, notes, category, commodityId, property } = lot
  const uses = usesForNewLot(lot, lot.quantity - quantity)
  return { id, name, kind, unitCopper, notes, category, commodityId, uses, property }
}

/** An offer with its goods as they are. Its device may say more of them than anybody compares, such as another picture. */
export function asLaidOut({ holdings }: CampaignTable, side: TradeSide): TradeSide {
  const items = side.items.map((item) => {
    const lot = findById(holdings, item.holdingId)
    return lot ? { ...item, before: toldHoldingJson(lot) } : item
  })
  return { ...side, items }
}

/** Which goods aren't what they were when they were laid out. */
export function changedGoods({ holdings }: CampaignTable, ...sides: readonly Pick<TradeSide, 'items'>[]): string[] {
  return sides
    .flatMap(({ items }) => items)
    .flatMap((item) => {
      const { holdingId, quantity } = item
      const [lot, offered] = [findById(holdings, holdingId), offeredLot(item)]
      const isSame = isAsSeen(asOffered(lot && toldHolding(lot), quantity), asOffered(offered, quantity))
      return isSame ? [] : (offered?.name ?? 'an item')
    })
}

/** Why nobody can accept an offer any more, whoever's answer it waits for. */
export function offerFault(table: CampaignTable, ...sides: readonly Omit<TradeSide, 'copper'>[]): string | undefined {
  const gone = goodsFault(table, ...sides)
  const changed = gone ? [] : changedGoods(table, ...sides)
  return changed.length > 0 ? `Changed since it was offered: ${changed.join(', ')}.` : gone
}

/** Who can't pay the coins that they offer; what their purse holds stays theirs. */
export function coinsFault(table: CampaignTable, side: TradeSide): string | undefined {
  const purse = findById(table.purses, side.purseId)
  if (purse && coinsToCopper(purse.coins) >= side.copper) return undefined
  return `${nameOf(table, side)} can't pay ${formatCopper(side.copper)}.`
}
