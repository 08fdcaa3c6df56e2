import { formatCopper } from '#model/base/money/money-text.ts'
import { readNumber } from '#model/base/money/read-number.ts'
import { loadItemValuer } from '#model/rules/worth/load-item-valuer.ts'
import type { PastedGoods } from '#shell/pasted-goods.ts'

/** Lists of treasure seldom say what a potion or a wand is worth: the rules do. */
export async function valueByRules(): Promise<(good: PastedGoods) => PastedGoods> {
  const valuer = await loadItemValuer()
  return (good) => {
    const { name, price, quantity, notes = '' } = good
    const lot = { name, quantity: readNumber(quantity).number || 1, weight: 0, equipped: false, notes }
    const [line] = price ? [] : valuer([lot], '2014').equipment
    if (!line?.unitCopper) return good
    // "10 days of rations" are one thing here, and ten on a sheet.
    return { ...good, price: formatCopper((line.unitCopper * line.quantity) / lot.quantity), notes: line.notes }
  }
}
