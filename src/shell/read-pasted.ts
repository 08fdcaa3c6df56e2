import { readMoney } from '#model/base/money/read-money.ts'
import { readNumber } from '#model/base/money/read-number.ts'
import { cutText } from '#model/base/text.ts'
import { counted } from '#model/rules/items/line-of-list.ts'
import type { PastedGoods } from './pasted-goods.ts'

const inPounds = { max: 9999, step: 'any' } as const

/** "4 vials", "12 left" and "20 (silvered)" are so many; "50 ft" is one, and so is what has "7 charges". */
function countIn(quantity: string): string {
  const [, count] = /^(\d+)\s*\(/.exec(quantity) ?? []
  return count ?? (/\b(?:dozen|charges?|uses?)\b/i.test(quantity) ? '' : counted(quantity, false).quantity)
}

/** A pasted thing where all of them are added at once. What more than figures tell of it stays in its notes. */
export function readPasted({ name, price, quantity, notes = '', weight }: PastedGoods, mostCopper?: number) {
  const { copper } = readMoney(price, 'gp', mostCopper)
  const told = countIn(quantity) || quantity
  const { number: count } = readNumber(told, { max: 100_000 })
  const isPlain = count !== undefined && told === quantity
  const { number: pounds } = readNumber((weight ?? '').replace(/(?:lbs?|pounds?|pfund|pfd)\.?$/i, ''), inPounds)
  /** Kilograms, such as in French books; a dash only says that there is none. */
  const isOther = pounds === undefined && /\d/.test(weight ?? '')
  const called = cutText(name, 120).trim()
  return {
    name: called || 'Treasure',
    quantity: count ?? 1,
    unitCopper: copper ?? 0,
    notes: [called !== name && name, copper === undefined && price, !isPlain && quantity, isOther && weight, notes]
      .filter(Boolean)
      .join('\n'),
    ...(weight && { weight: pounds ?? 0 }),
  }
}
