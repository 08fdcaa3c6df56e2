/*
 * Three commands manage the library of shop lists: one writes or changes a list, one deletes it,
 * one makes a list from a shop's present stock. Each reads the library from `context.before`,
 * builds a new array of lists and passes it to `writeShopLists`, which checks and stores it. The
 * rest of the library is carried along, so links between shops and lists survive where they still
 * apply. No stock is changed here.
 */
import { findById } from '../../base/index-of-id.ts'
import { must } from '../../base/refusal.ts'
import { z } from '../../base/schema.ts'
import { countOf } from '../../base/text.ts'
import { id, storedId } from '../../records/fields.ts'
import { readShopLists, type ShopList, shopListName, shopListSchema } from '../../records/shops/shop-lists.ts'
import { isListNameTaken } from '../../rules/market/plan-shop-list-swap.ts'
import { shopListItemFromStock, shopStockLines } from '../../rules/market/shop-lists.ts'
import { defineCommand, nothingChanged } from '../define-command.ts'
import {
  assertListableStock,
  listedShop,
  listTerms,
  onlyDm,
  seenFingerprint,
  stockTerms,
  tellOfLists,
  writeShopLists,
} from './shop-list-library.ts'

/** The DM writes a list of goods, or changes one. */
export const saveShopList = defineCommand({
  kind: 'shop-list-save',
  onlyDm,
  schema: z.strictObject({
    listId: id,
    /** Null for a new one. */
    before: seenFingerprint.nullable(),
    list: shopListSchema.omit({ id: true }),
  }),
  describe: ({ before, list: { name, items } }) =>
    `${before === null ? 'Add' : 'Edit'} shop list: ${name} (${countOf(items.length, 'item')})`,
  // A new list comes with a null `before`, so an id that turns out to be in use is refused as
  // changed.
  terms: (table, { listId, before }) => listTerms(table, listId, before),
  run(context, { listId, list: { name, note, items } }) {
    const library = readShopLists(context.before.journal.shopLists)
    const stored = findById(library.lists, listId)
    // The list itself is left out, so it may keep its name or change only the case of it.
    const others = library.lists.filter((list) => list !== stored)
    assertFreeName(others, name)
    // An empty note isn't stored; the key is left out instead.
    const list: ShopList = { id: listId, name, ...(note && { note }), items }
    // A changed list keeps its place, and a new one goes to the end.
    const lists = stored ? library.lists.map((known) => (known === stored ? list : known)) : [...others, list]
    writeShopLists(context, { ...library, lists })
    const what = !stored
      ? `created: ${name}`
      : stored.name === name
        ? `edited: ${name}`
        : `renamed: ${stored.name} → ${name}`
    tellOfLists(context, `Shop list ${what} (${countOf(items.length, 'item')})`)
  },
})

/** The DM throws a list away; shops keep what they have. */
export const deleteShopList = defineCommand({
  kind: 'shop-list-delete',
  onlyDm,
  schema: z.strictObject({ listId: id, before: seenFingerprint }),
  describe: ({ listId }) => `Delete shop list · ${listId}`,
  terms: (table, { listId, before }) => listTerms(table, listId, before),
  run(context, { listId }) {
    const library = readShopLists(context.before.journal.shopLists)
    const stored = findById(library.lists, listId)
    // A list that is already gone is no error: a repeated deletion changes nothing and writes no
    // event.
    if (!stored) return nothingChanged
    // Shops that had this list as their active one lose that link in `writeShopLists`.
    writeShopLists(context, { ...library, lists: library.lists.filter((list) => list !== stored) })
    return tellOfLists(context, `Shop list deleted: ${stored.name}`)
  },
})

/** The DM keeps what a shop has as a list. */
export const captureShopList = defineCommand({
  kind: 'shop-list-capture',
  onlyDm,
  schema: z.strictObject({ shopId: storedId, before: seenFingerprint, name: shopListName }),
  describe: ({ name, shopId }) => `Save shop stock as list: ${name} · shop ${shopId}`,
  terms: (table, { shopId, before }) => stockTerms(table, shopId, before),
  // The command's own id becomes the id of the list, which is how a repeat can be recognised.
  run(context, { id: listId, shopId, name }) {
    const library = readShopLists(context.before.journal.shopLists)
    const shop = listedShop(context, shopId)
    // This must come before the name check, or a repeated capture would be refused because of the
    // list it made itself.
    if (findById(library.lists, listId)) return nothingChanged
    // Items are taken from the stock with their line ids, so a later swap can bring the same lines
    // back.
    const items = shopStockLines(context.before.stock, shopId).map(shopListItemFromStock)
    must(items.length > 0, `${shop.name} has no stock to save.`)
    assertListableStock(items)
    assertFreeName(library.lists, name)
    writeShopLists(context, { ...library, lists: [...library.lists, { id: listId, name, items }] })
    return tellOfLists(context, `Shop list saved from ${shop.name}: ${name} (${countOf(items.length, 'item')})`)
  },
})

/**
 * Names that differ only in case count as the same: `winter goods` is refused beside `Winter
 * goods`.
 */
function assertFreeName(lists: readonly ShopList[], name: string): void {
  must(
    !isListNameTaken(lists, name),
    `Another shop list is already called "${name}". Choose another name; nothing was saved.`,
  )
}
