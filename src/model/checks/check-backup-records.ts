import { listChange } from '../base/list-change.ts'
import { indexOfId } from '../base/index-of-id.ts'
import { refuse } from '../base/refusal.ts'
import { remembered } from '../base/remembered.ts'
import type { z } from '../base/schema.ts'
import { listContains } from '../base/text.ts'
import { type Purse, purseSchema } from '../records/characters/purse.ts'
import { type Holding, holdingSchema } from '../records/items/holding.ts'
import { ledgerLineSchema } from '../records/ledger/ledger-line.ts'
import { shopSchema } from '../records/shops/shop.ts'
import { stockLineSchema } from '../records/shops/stock-line.ts'
import { attunementError, attunementLimitError } from '../rules/items/attunement.ts'
import { usesError } from '../rules/items/item-details.ts'
import { toldName } from '../rules/items/told-holding.ts'

type RecordList = readonly { readonly id: string }[]

const stores = {
  purses: checkedList('purses', purseSchema, purseFault),
  holdings: checkedList('holdings', holdingSchema, holdingFault),
  shops: checkedList('shops', shopSchema),
  stock: checkedList('stock', stockLineSchema),
  ledger: checkedList('ledger', ledgerLineSchema),
}

const storeNames = Object.keys(stores) as (keyof typeof stores)[]

type MoneyStores = { readonly [K in keyof typeof stores]: RecordList }

/**
 * Refuses a table whose money and goods are not wholly valid records, each with an id of its own. With the table it
 * came from at hand, only what changed since is looked at.
 */
export function checkBackupRecords(table: MoneyStores, before?: MoneyStores): void {
  for (const store of storeNames) {
    const fault = stores[store](table[store], before?.[store])
    if (fault) refuse(`${fault} The current campaign was not changed.`)
  }
}

/** Finds a list's first fault. `faultOf` tells of rules that bind several fields of a valid record. */
function checkedList<S extends z.ZodType<{ id: string }>>(
  name: string,
  schema: S,
  faultOf?: (record: z.output<S>) => string | undefined,
): (list: RecordList, before?: RecordList) => string | undefined {
  const sound = new WeakSet<RecordList>()
  const invalid = listContains(name, 'invalid or missing data')
  const inspect = remembered((record: object): string | undefined => {
    const read = schema.safeParse(record)
    return read.success ? faultOf?.(record as z.output<S>) : invalid
  })

  const faultIn = (list: RecordList, before: RecordList | undefined): string | undefined => {
    if (!Array.isArray(list)) return invalid
    const { added: changed, removed } =
      before && sound.has(before) ? listChange(before, list) : { added: list, removed: [] }
    const faults = changed.map((record: unknown) =>
      typeof record === 'object' && record !== null ? inspect(record) : invalid,
    )
    if (faults.includes(invalid)) return invalid
    return hasDuplicate(list, changed, removed) ? listContains(name, 'duplicate IDs') : faults.find(Boolean)
  }

  return (list, before) => {
    if (sound.has(list)) return undefined
    const fault = faultIn(list, before)
    if (!fault && Object.isFrozen(list)) sound.add(list)
    return fault
  }
}

/** Whether a changed record's id stands twice. A few ids are quicker looked up one by one than all ids gathered. */
function hasDuplicate(list: RecordList, changed: RecordList, removed: RecordList): boolean {
  if (changed.length > 4) return new Set(list.map((record) => record.id)).size < list.length
  if (new Set(changed.map(({ id }) => id)).size < changed.length) return true
  // Each id was there once: a record that takes the place of its last version has no other namesake.
  return changed.some(({ id }) => indexOfId(removed, id) < 0 && indexOfId(list, id, indexOfId(list, id) + 1) >= 0)
}

function holdingFault(holding: Holding): string | undefined {
  const { deed, unidentified } = holding
  if (deed && (holding.kind !== 'property' || deed.ownerId !== holding.purseId))
    return 'A deed must belong to its property owner.'
  if (unidentified && (holding.kind !== 'item' || deed || holding.property || holding.service))
    return 'Only an item can be unidentified.'
  const fault = usesError(holding) ?? attunementError(holding)
  return fault && `${toldName(holding)}: ${fault}`
}

function purseFault(purse: Purse): string | undefined {
  const fault = attunementLimitError(purse)
  return fault && `${purse.name}: ${fault}`
}
