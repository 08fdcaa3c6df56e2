import { useLedgerValue, useSeat } from '#ledger/use-ledger.ts'
import { goodsInTruth, type ShownGoods } from '#model/rules/npcs/barter/trade-side.ts'

/** Players' requests have the names that players know: whoever lets a fortune go for a trinket has to know that they do. */
export function GoodsInTruth({ sides }: { sides: readonly ShownGoods[] }) {
  const { role } = useSeat()
  const truth = useLedgerValue((table) => goodsInTruth(table, ...sides))
  return role === 'dm' && truth ? <p className="small">Only you know: {truth}.</p> : null
}
