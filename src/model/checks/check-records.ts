import { listChange } from '../base/list-change.ts'
import { isFrozen } from '../base/frozen.ts'
import { indexOfId } from '../base/index-of-id.ts'
import { must } from '../base/refusal.ts'
import { remembered } from '../base/remembered.ts'
import type { z } from '../base/schema.ts'
import { purseSchema } from '../records/characters/purse.ts'
import { holdingSchema } from '../records/items/holding.ts'
import { ledgerLineSchema } from '../records/ledger/ledger-line.ts'
import { shopSchema } from '../records/shops/shop.ts'
import { stockLineSchema } from '../records/shops/stock-line.ts'

type RecordList = readonly { readonly id: string }[]
type Fault = 'invalid' | 'duplicate' | null

const stores = {
  purses: checkedList(purseSchema),
  holdings: checkedList(holdingSchema),
  shops: checkedList(shopSchema),
  stock: checkedList(stockLineSchema),
  ledger: checkedList(ledgerLineSchema),
}

const storeNames = Object.keys(stores) as (keyof typeof stores)[]

export type MoneyStores = { readonly [K in keyof typeof stores]: RecordList }

/**
 * Refuses a table whose money and goods are not wholly valid records, each with an id of its own. With the table it
 * came from at hand, only what changed since is looked at.
 */
export function checkRecords(table: MoneyStores, before?: MoneyStores): void {
  for (const store of storeNames) {
    const fault = stores[store](table[store], before?.[store])
    must(fault !== 'invalid', `The ${store} contain invalid or missing data. The current campaign was not changed.`)
    must(fault !== 'duplicate', `The ${store} contain duplicate IDs. The current campaign was not changed.`)
  }
}

function checkedList(schema: z.ZodType): (list: RecordList, before?: RecordList) => Fault {
  const sound = new WeakSet<RecordList>()
  const isValid = remembered((record: object) => schema.safeParse(record).success)

  const faultIn = (list: RecordList, before: RecordList | undefined): Fault => {
    if (!Array.isArray(list)) return 'invalid'
    const changed = before && sound.has(before) ? listChange(before, list).added : list
    if (!changed.every((record) => typeof record === 'object' && record !== null && isValid(record))) return 'invalid'
    return hasDuplicate(list, changed) ? 'duplicate' : null
  }

  return (list, before) => {
    if (sound.has(list)) return null
    const fault = faultIn(list, before)
    if (!fault && isFrozen(list)) sound.add(list)
    return fault
  }
}

/** Whether a changed record's id stands twice. A few ids are quicker looked up one by one than all ids gathered. */
function hasDuplicate(list: RecordList, changed: RecordList): boolean {
  if (changed.length > 4) return new Set(list.map((record) => record.id)).size < list.length
  return changed.some(({ id }) => indexOfId(list, id, indexOfId(list, id) + 1) >= 0)
}
