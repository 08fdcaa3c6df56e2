import { readMoney } from '#model/base/money/read-money.ts'
import { readNumber } from '#model/base/money/read-number.ts'
import { cutText } from '#model/base/text.ts'
import type { PastedGoods } from './pasted-goods.ts'

const inPounds = { max: 9999, step: 'any' } as const

/** A pasted thing where all of them are added at once. A price that can't be read stays in its notes. */
export function readPasted({ name, price, quantity, notes = '', weight }: PastedGoods, mostCopper?: number) {
  const { copper } = readMoney(price, 'gp', mostCopper)
  return {
    name: cutText(name, 120).trim() || 'Treasure',
    quantity: readNumber(quantity, { min: 1, max: 100_000 }).number ?? 1,
    unitCopper: copper ?? 0,
    notes: [copper === undefined && price, notes].filter(Boolean).join('\n'),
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
