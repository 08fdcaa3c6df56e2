import type { Holding } from '#model/records/items/holding.ts'
import { LedgerArt } from '#party/ledger-art.tsx'
import { itemIconRules } from '#ui/icons/item-icon-rules.ts'
import { iconOfName } from '#ui/icons/resolve-fantasy-icon.ts'
import { TradeGoodIcon } from '#ui/icons/trade-good-icon.tsx'
import { tradeGoodRules } from '#ui/icons/trade-good-rules.ts'

/** What lies in a store. Goods by the sack and the bale have the emblem that an exchange gives them. */
export function LotArt({ lot, size = 40 }: { lot: Holding; size?: number }) {
  const { name, image, deed, commodityId, materialKey } = lot
  const isTraded = commodityId !== undefined || materialKey !== undefined || !iconOfName(itemIconRules, name)
  return !image && !deed && isTraded && iconOfName(tradeGoodRules, name) ? (
    <TradeGoodIcon name={name} size={size} />
  ) : (
    <LedgerArt holding={lot} size={size} />
  )
}
