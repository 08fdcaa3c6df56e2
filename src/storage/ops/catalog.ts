/*
 * Reads and changes two stores of the device's database, the goods and the generator names.
 * Additions of both kinds go through `addNew`, which compares names inside one write transaction;
 * invented goods are made first and then take that same path. Saving, removing and restoring go by
 * id instead and don't look at names.
 */
import { generatedBaseCopper } from '#model/rules/prices/generated-price.ts'
import type { MarketCategory } from '#model/records/trade/market-category.ts'
import { uniqueItemName } from '#model/rules/names/unique-item-name.ts'
import { rarities, type Rarity } from '#model/records/shops/stock-line.ts'
import { randomId } from '#contract/cryptography.ts'
import { compareNames } from '#model/base/compare-names.ts'
import { type DeviceRecords, readRecords } from '../db/device-records.ts'
import { idbRequest } from '../db/idb.ts'
import { writeTransaction } from '../db/write-transaction.ts'
import type { CatalogItem } from '../rules/catalog-item.ts'
import { starterCatalogItems } from '../rules/starter-catalog.ts'

/** This device's own goods, which the DM fills shops with, and its names for the generators. */

type LexiconEntry = DeviceRecords['lexicon']

const byName = (a: { name: string }, b: { name: string }) => compareNames(a.name, b.name)

export async function listCatalog(): Promise<CatalogItem[]> {
  return (await readRecords('catalog')).toSorted(byName)
}

export async function listLexicon(): Promise<LexiconEntry[]> {
  return (await readRecords('lexicon')).toSorted(byName)
}

/** Adds the goods whose names the catalog doesn't have yet, and tells how many. `check` throws when it may no longer. */
export function addCatalogGoods(items: readonly CatalogItem[], check?: () => void): Promise<number> {
  // Asked before a transaction is opened, and by `addNew` once more after its wait for the stored
  // records.
  check?.()
  return addNew('catalog', items, ({ name }) => name.toLowerCase(), check)
}

export function addLexiconNames(entries: readonly Omit<LexiconEntry, 'id'>[]): Promise<number> {
  const named = entries.map((entry) => ({ ...entry, id: randomId() }))
  // The kind is part of the key, so the same name can stand under two kinds, but is refused a
  // second time under one, whatever its capitals.
  return addNew('lexicon', named, ({ kind, name }) => `${kind}|${name.toLowerCase()}`)
}

function addNew<K extends 'catalog' | 'lexicon'>(
  storeName: K,
  records: readonly DeviceRecords[K][],
  keyOf: (record: DeviceRecords[K]) => string,
  check?: () => void,
): Promise<number> {
  return writeTransaction([storeName], async (transaction) => {
    const store = transaction.objectStore(storeName)
    // Read in the transaction that also writes, so that no other write to this store comes between
    // the comparison and the `put`.
    const taken = new Set((await idbRequest<DeviceRecords[K][]>(store.getAll())).map(keyOf))
    check?.()
    // Trimmed before the key is made, so that ' rope ' meets a stored 'rope'. A name of nothing
    // but spaces ends up empty and is left out.
    const added = records
      .map((record) => ({ ...record, name: record.name.trim() }))
      .filter((record) => record.name && !taken.has(keyOf(record)))
    for (const record of added) store.put(record)
    return added.length
  })
}

export interface Invention {
  category: MarketCategory
  /** The rarities to choose from. */
  flags: Partial<Record<Rarity, boolean>>
  /** From 1 to 24. */
  count: number
  /**
   * Decides rarity, name and price; the ids come from `randomId` all the same.
   */
  random?: () => number
}

/** Makes up goods with believable names and prices, and tells how many. */
export async function inventCatalogGoods({ category, flags, count, random = Math.random }: Invention): Promise<number> {
  const chosen = rarities.filter((rarity) => flags[rarity])
  if (chosen.length === 0) return 0
  // Read before the transaction that stores the goods. A name that is taken in between is turned
  // away by `addCatalogGoods`, so the number returned can be lower than the number made.
  const taken = new Set((await readRecords('catalog')).map(({ name }) => name.toLowerCase()))
  // Keeps the count whole and from 1 to 24: 40 gives 24, 2.9 gives 2, and 0, -3 or NaN give 1.
  const items = Array.from({ length: Math.min(24, Math.max(1, Math.floor(count) || 1)) }, (): CatalogItem => {
    // The fallback is for a `random` that returns 1, which would point just past the end of the
    // list.
    const rarity = chosen[Math.floor(random() * chosen.length)] ?? 'common'
    const name = uniqueItemName(category, rarity, taken, random)
    // Goods of one batch must differ from each other here, since `addNew` compares them only with
    // what is stored.
    taken.add(name.toLowerCase())
    return {
      id: randomId(),
      name,
      category,
      rarity,
      baseCopper: generatedBaseCopper(category, rarity, random),
      notes: 'Generated on this device.',
      origin: 'hand',
      service: false,
    }
  })
  return addCatalogGoods(items)
}

/**
 * Replaces the good with the same id, or adds it if there is none. Names aren't compared on this
 * way.
 */
export function saveCatalogGood(item: CatalogItem): Promise<void> {
  return writeTransaction(['catalog'], (transaction) => void transaction.objectStore('catalog').put(item))
}

export function removeCatalogGood(id: string): Promise<void> {
  return writeTransaction(['catalog'], (transaction) => void transaction.objectStore('catalog').delete(id))
}

export function removeLexiconName(id: string): Promise<void> {
  return writeTransaction(['lexicon'], (transaction) => void transaction.objectStore('lexicon').delete(id))
}

/** Puts the starter goods back that were deleted, and tells how many. */
export function restoreStarterCatalog(): Promise<number> {
  return writeTransaction(['catalog'], async (transaction) => {
    const store = transaction.objectStore('catalog')
    const stored = new Set(await idbRequest(store.getAllKeys()))
    // Compared by id, so a starter good that was renamed or given another price counts as present
    // and stays as it is.
    const missing = starterCatalogItems().filter(({ id }) => !stored.has(id))
    for (const item of missing) store.put(item)
    return missing.length
  })
}
