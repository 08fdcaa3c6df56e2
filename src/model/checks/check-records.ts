import { remembered } from '../base/remembered.ts'
import { must } from '../base/refusal.ts'
import type { z } from '../base/schema.ts'
import { purseSchema } from '../records/characters/purse.ts'
import { holdingSchema } from '../records/items/holding.ts'
import { ledgerLineSchema } from '../records/ledger/ledger-line.ts'
import { shopSchema } from '../records/shops/shop.ts'
import { stockLineSchema } from '../records/shops/stock-line.ts'

const stores = {
  purses: checkedList(purseSchema),
  holdings: checkedList(holdingSchema),
  shops: checkedList(shopSchema),
  stock: checkedList(stockLineSchema),
  ledger: checkedList(ledgerLineSchema),
}

export type MoneyStores = { readonly [K in keyof typeof stores]: readonly { readonly id: string }[] }

/** Refuses a table whose money and goods are not wholly valid records with ids of their own. */
export function checkRecords(table: MoneyStores): void {
  for (const [store, check] of Object.entries(stores)) {
    const fault = check(table[store as keyof MoneyStores])
    must(fault !== 'invalid', `The ${store} contain invalid or missing data. The current campaign was not changed.`)
    must(fault !== 'duplicate', `The ${store} contain duplicate IDs. The current campaign was not changed.`)
  }
}

/** What is wrong with a list, remembered with it; in a changed list only the new records are looked at. */
function checkedList(schema: z.ZodType): (list: readonly { readonly id: string }[]) => 'invalid' | 'duplicate' | null {
  const isValid = remembered((record: object) => schema.safeParse(record).success)
  return remembered((list) => {
    if (!Array.isArray(list) || !list.every((record) => typeof record === 'object' && record && isValid(record)))
      return 'invalid'
    return new Set(list.map((record) => record.id)).size === list.length ? null : 'duplicate'
  })
}
