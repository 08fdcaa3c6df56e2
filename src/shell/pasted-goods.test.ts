import type { ClipboardEvent } from 'react'
import { expect, test } from 'vitest'
import { pastedGoods } from './pasted-goods.ts'

const paste = (text: string) =>
  pastedGoods({ clipboardData: { getData: () => text }, preventDefault: () => {} } as unknown as ClipboardEvent)?.map(
    ({ name, price, quantity }) => [name, price, quantity].join(' | '),
  )

test.each([
  ['Rope; silk', undefined],
  ['Rope\t1,50\t6', ['Rope | 1,50 | 6']],
  ['Rope\nTorch\n', ['Rope |  | ', 'Torch |  | ']],
  ['Seil;1 GM;6 Stück\r\nZelt;2 KM;2', ['Seil | 1 gp | 6 Stück', 'Zelt | 2 cp | 2']],
  ['Item\tStock\tWeight\tPrice (sp)\nRope\t6\t10\t15\nTent\t\t20\t2 gp', ['Rope | 15 sp | 6', 'Tent | 2 gp | ']],
  ['Ware;GM;Menge\n"Kerze ""lang""";0,5;3', ['Kerze "lang" | 0,5 gp | 3']],
  ['Loot of the tower\t\t\n\t\t\nItem\tQty\tValue\nPearl\t12\t100', ['Pearl | 100 | 12']],
  ['Rope\t\t\nTent\t2 gp\t3', ['Rope |  | ', 'Tent | 2 gp | 3']],
  ['Ware;Menge\nSeil;6', ['Seil |  | 6']],
])('%j as goods', (text, goods) => expect(paste(text)).toEqual(goods))
