import { readMoney } from '#model/base/money/read-money.ts'
import { readNumber } from '#model/base/money/read-number.ts'
import { cutText } from '#model/base/text.ts'
import type { PastedGoods } from './pasted-goods.ts'

const inPounds = { max: 9999, step: 'any' } as const

/** "20 (silvered)" and "12 left" are so many; "50 ft" is one. */
const countWithRemark = /^(\d+)\s*(?:\(.*\)|left)$/i

/** A pasted thing where all of them are added at once. What more than figures tell of its price and count stays in its notes. */
export function readPasted({ name, price, quantity, notes = '', weight }: PastedGoods, mostCopper?: number) {
  const { copper } = readMoney(price, 'gp', mostCopper)
  const [remark, told = quantity] = countWithRemark.exec(quantity) ?? []
  const { number: count } = readNumber(told, { max: 100_000 })
  return {
    name: cutText(name, 120).trim() || 'Treasure',
    quantity: count ?? 1,
    unitCopper: copper ?? 0,
    notes: [copper === undefined && price, count === undefined ? quantity : remark, notes].filter(Boolean).join('\n'),
    ...(weight && {
      weight:
        readNumber(
          weight
            .normalize('NFKC')
            .replace('⁄', '/')
            .replace(/\s*(?:lbs?|pounds?)\.?$/i, ''),
          inPounds,
        ).number ?? 0,
    }),
  }
}
