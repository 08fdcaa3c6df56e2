import { deepFreeze } from '../../base/frozen.ts'
import type { Reader } from '../../base/reader.ts'
import { z } from '../../base/schema.ts'
import { id, key, storedCopper, storedId, trimmed } from '../fields.ts'
import { sectionReader } from '../section-reader.ts'
import { rarities } from './stock-line.ts'

export const mostListItems = 200

export const longestListNotes = 4000

/** One line of goods in a list, as a shop gets it. */
const shopListItemSchema = z.strictObject({
  name: z.string().trim().min(1, 'Every item needs a name.').max(200),
  copper: storedCopper,
  /** The price in the catalog that the line's own came from. */
  baseCopper: storedCopper,
  /** Null: the shop never runs out. */
  quantity: z.int().min(0).nullable(),
  notes: z.string().max(longestListNotes),
  rarity: z.enum(rarities),
  category: z.string().max(80).optional(),
  service: z.boolean().optional(),
  commodityId: key.optional(),
  tradeExchangeId: id.optional(),
  /** The line of stock that this was copied from: it comes back under the same id. */
  lineId: storedId.optional(),
})

export type ShopListItem = z.infer<typeof shopListItemSchema>

export const shopListName = z.string().trim().min(1, 'Give the list a name.').max(80)

/** Goods that the DM chose once, to be put into any shop: "Winter goods". */
export const shopListSchema = z.strictObject({
  id,
  name: shopListName,
  /** For the DM alone. */
  note: trimmed(0, 500).optional(),
  items: z.array(shopListItemSchema).max(mostListItems, `A shop list holds at most ${mostListItems} items.`),
})

export type ShopList = z.infer<typeof shopListSchema>

export const shopListLibrarySchema = z.strictObject({
  lists: z.array(shopListSchema).default([]),
  /** By the id of the shop: the list that its stock was last swapped for. */
  active: z.record(storedId, id).optional(),
})

export type ShopListLibrary = z.infer<typeof shopListLibrarySchema>

const readStoredLists = sectionReader(shopListLibrarySchema)

const noLists: ShopListLibrary = deepFreeze({ lists: [] })

/** The `shopLists` section of the journal; an absent one has no list. */
export const readShopLists: Reader<ShopListLibrary> = (value) => readStoredLists(value ?? noLists)
