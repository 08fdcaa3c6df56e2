import { findById } from '../../../base/index-of-id.ts'
import { coinsToCopper } from '../../../base/money/coins.ts'
import { formatCopper } from '../../../base/money/money-text.ts'
import { piecesText } from '../../../base/text.ts'
import type { CampaignTable } from '../../../records/campaign-table.ts'
import type { Holding } from '../../../records/items/holding.ts'
import type { TradeSide } from '../../../records/npcs/barter-trade.ts'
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

const nameOf = (table: CampaignTable, { purseId }: Pick<TradeSide, 'purseId'>) => {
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

/** Who can't pay the coins that they offer; what their purse holds stays theirs. */
export function coinsFault(table: CampaignTable, side: TradeSide): string | undefined {
  const purse = findById(table.purses, side.purseId)
  if (purse && coinsToCopper(purse.coins) >= side.copper) return undefined
  return `${nameOf(table, side)} can't pay ${formatCopper(side.copper)}.`
}
