import { useSeat } from '#ledger/use-ledger.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { goodsInTruth, type ShownGoods } from '#model/rules/npcs/barter/trade-side.ts'

interface GoodsInTruthProps {
  table: CampaignTable
  sides: readonly ShownGoods[]
}

/** Players' requests have the names that players know: whoever lets a fortune go for a trinket has to know that they do. */
export function GoodsInTruth({ table, sides }: GoodsInTruthProps) {
  const { role } = useSeat()
  const truth = role === 'dm' && goodsInTruth(table, ...sides)
  return truth ? <p className="small">Only you know: {truth}.</p> : null
}
