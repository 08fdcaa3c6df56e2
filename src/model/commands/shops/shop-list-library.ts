/*
 * The shop-list commands share these checks, and all their writing goes through here. `listTerms`
 * and `stockTerms` pair the present fingerprint with the one the DM saw, under the sentence that
 * refuses a mismatch. `writeShopLists` takes the whole new library, tidies it, checks its limits
 * and only then puts it in the draft.
 */
import { findById } from '../../base/index-of-id.ts'
import { must, refuse } from '../../base/refusal.ts'
import { z } from '../../base/schema.ts'
import { countOf } from '../../base/text.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import {
  longestListNotes,
  mostListItems,
  readShopLists,
  type ShopListItem,
  type ShopListLibrary,
} from '../../records/shops/shop-lists.ts'
import type { Shop } from '../../records/shops/shop.ts'
import { shopListFingerprint, shopStockFingerprint } from '../../rules/market/shop-lists.ts'
import type { CommandContext } from '../command-context.ts'
import type { Terms } from '../terms.ts'

/** What all commands for shop lists check and write. */

export const seenFingerprint = z.string().min(1).max(40)

export const onlyDm = 'Only the DM can manage shop lists.'

/**
 * A missing list gives undefined instead of a fingerprint. The tests show that this is not refused
 * as a change, so a command must deal with a missing list itself.
 */
export function listTerms({ journal }: CampaignTable, listId: string, seen: string | null): Terms {
  const list = findById(readShopLists(journal.shopLists).lists, listId)
  return { 'This shop list changed elsewhere. Refresh; nothing was saved.': [list && shopListFingerprint(list), seen] }
}

export const stockTerms = (table: CampaignTable, shopId: string, seen: string): Terms => ({
  "This shop's stock changed elsewhere. Review it again; nothing was changed.": [
    shopStockFingerprint(table, shopId),
    seen,
  ],
})

/**
 * The shop comes from `before`, so it is for reading; changes belong in the draft.
 */
export const listedShop = ({ before }: CommandContext, shopId: string): Shop =>
  findById(before.shops, shopId) ?? refuse('This shop no longer exists. Refresh.')

/**
 * A list must be able to hold the stock in full, so too many lines or overlong notes refuse the
 * command and nothing is cut off.
 */
export function assertListableStock(items: readonly ShopListItem[]): void {
  must(
    items.length <= mostListItems,
    `This shop has ${countOf(items.length, 'stock line')}; a shop list holds at most ${mostListItems}. Nothing was changed.`,
  )
  // The message below is built even when no notes are too long, hence the `?.` on the name.
  const long = items.find(({ notes }) => notes.length > longestListNotes)
  must(
    !long,
    `${long?.name}'s notes are too long to save in a list (over ${longestListNotes} characters). Shorten them first; nothing was changed.`,
  )
}

/** Keeps the section only while there is a list, and forgets shops and lists that are gone. */
export function writeShopLists({ draft, before }: CommandContext, { lists, active = {} }: ShopListLibrary): void {
  // The lists looked at are those about to be written, so deleting a list also ends its link to
  // any shop.
  const shown = Object.entries(active).filter(
    ([shopId, listId]) => findById(before.shops, shopId) && findById(lists, listId),
  )
  const library: ShopListLibrary = { lists, ...(shown.length > 0 && { active: Object.fromEntries(shown) }) }
  assertShopListLimits(library)
  if (lists.length > 0) draft.journal.shopLists = library
  else delete draft.journal.shopLists
}

/** Every device carries the whole library along. */
function assertShopListLimits(library: ShopListLibrary): void {
  const { lists } = library
  must(
    lists.length <= 60,
    'The shop list library holds at most 60 lists. Delete lists you no longer need; nothing was changed.',
  )
  // Counted over all lists: ten lists of 200 items reach the limit, and one more item is refused.
  must(
    lists.reduce((sum, { items }) => sum + items.length, 0) <= 2000,
    'All shop lists together hold at most 2000 items. Delete lists you no longer need; nothing was changed.',
  )
  // Long notes can fill the library well before the other limits: 60 items with 4000 characters of
  // notes each come to over 240,000.
  must(
    JSON.stringify(library).length <= 200_000,
    'The shop list library is full. Delete lists you no longer need or shorten item notes; nothing was changed.',
  )
}

export function tellOfLists(context: CommandContext, summary: string): void {
  context.writeEvent({ summary, dmOnly: true })
}
