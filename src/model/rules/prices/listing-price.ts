import { charismaPrice } from '../../base/money/charisma-price.ts'
import { charismaLine } from './negotiator.ts'
import type { Negotiator, PriceBreakdown } from './price-breakdown.ts'

/** What a buyer pays for what the DM lists on the market; party funds and whoever has no Charisma pay what is asked. */
export function listingPriceBreakdown(
  listedCopper: number,
  charisma: number | null,
  quantity = 1,
  { negotiator }: { negotiator?: Negotiator | undefined } = {},
): PriceBreakdown {
  const copper = Math.max(0, Math.round(listedCopper))
  const discount = charismaLine(copper, charisma, negotiator?.name)
  const unit = charismaPrice(copper, charisma)
  return {
    base: { label: 'Listed price', copper },
    factors: discount ? [discount] : [],
    unit,
    quantity,
    total: unit * quantity,
    ...(negotiator && { negotiator }),
  }
}
