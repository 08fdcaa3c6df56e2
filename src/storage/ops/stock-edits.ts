/*
 * Builds the edits that put goods on a shop's shelves, change them and take them off again. Each
 * exported function returns a closure that first checks for the DM, then reads the state from
 * `context.before` and writes through `putRecord`, `context.remove` or `context.draft`. Adding or
 * changing one line goes through `withBase` for its base price and `tellPrice` for the price
 * event. The two bulk edits share `namesIn`, so that goods the shop has by name are left as they
 * are.
 */
import { findById } from '#model/base/index-of-id.ts'
import { must, refuse } from '#model/base/refusal.ts'
import { countOf } from '#model/base/text.ts'
import type { CommandContext } from '#model/commands/command-context.ts'
import type { StockLine } from '#model/records/shops/stock-line.ts'
import { type EditedStockField, stockConflictText, stockLineGone } from '#model/rules/market/stock-conflict.ts'
import { stockOfShop } from '#model/rules/market/stock-of-shop.ts'
import { randomId } from '#contract/cryptography.ts'
import type { CampaignEdit } from '../rules/apply-edit.ts'
import { type CatalogItem, goodsByName } from '../rules/catalog-item.ts'
import { type PrintedPrice, printedStockLine } from '../rules/printed-price.ts'
import { putRecord } from '../rules/put-record.ts'
import { withBasePrice } from '../rules/written-price.ts'
import { shopGone } from './shop-edits.ts'

function assertDm({ actor }: CommandContext): void {
  must(actor.role === 'dm', 'Only the DM can manage shop stock.')
}

export function addStockLine(line: StockLine, catalog: readonly CatalogItem[]): CampaignEdit {
  return (context) => {
    assertDm(context)
    // A line whose id is stored already is replaced, and only then is there an old price to
    // compare with. A new id gives no price event.
    const stored = context.before.stock.find(({ id }) => id === line.id)
    putRecord(context, 'stock', withBase(context, line, catalog))
    if (stored) tellPrice(context, stored, line)
  }
}

/** One field of a line, as the editor showed it when the edit began and as it is to be. */
export type StockFieldEdit = {
  /**
   * Mapped over the field names and then indexed by them, so that the three parts belong together:
   * a copper amount can't be paired with the field 'name'.
   */
  [Field in EditedStockField]: { field: Field; value: StockLine[Field]; shown: StockLine[Field] }
}[EditedStockField]

export function editStockLine(
  lineId: string,
  { field, value, shown }: StockFieldEdit,
  catalog: readonly CatalogItem[],
): CampaignEdit {
  return (context) => {
    assertDm(context)
    const stored = context.before.stock.find(({ id }) => id === lineId) ?? refuse(stockLineGone)
    // The edit holds only while the stored value is still the one the editor saw. Shown 50 and
    // stored 60 by now, it is refused instead of writing over the 60. In a clash over the name,
    // the message uses the name that was shown, since the stored one is different.
    must(stored[field] === shown, stockConflictText(field === 'name' ? String(shown) : stored.name, field, stored))
    // Comes after the conflict check, so that even an edit that would change nothing is refused
    // when its view was stale.
    if (stored[field] === value) return
    const line = { ...stored, [field]: value }
    // The stored base belongs to the old price, so it is cleared to 0 before `withBasePrice` gets
    // the line. Edits of other fields leave the base alone.
    putRecord(context, 'stock', field === 'copper' ? withBase(context, { ...line, baseCopper: 0 }, catalog) : line)
    tellPrice(context, stored, line)
  }
}

function withBase({ before }: CommandContext, line: StockLine, catalog: readonly CatalogItem[]): StockLine {
  // A line whose shop can't be found goes through unchanged, without a base worked out for it.
  const shop = findById(before.shops, line.shopId)
  return shop ? withBasePrice(line, shop, before.realm, goodsByName(catalog)) : line
}

function tellPrice(context: CommandContext, before: StockLine, { id, shopId, name, copper }: StockLine): void {
  // An edit of another field writes no event. A price that goes from 50 to 60 reads "50 cp → 60
  // cp".
  if (before.copper === copper) return
  context.writeEvent({
    kind: 'prices',
    summary: `${name}: ${before.copper} cp → ${copper} cp`,
    shopId,
    change: { entity: 'stock', entityId: id, before: { copper: before.copper }, after: { copper } },
  })
}

/** Gives the line, in case it shall come back. */
export function removeStockLine(lineId: string): CampaignEdit<StockLine | undefined> {
  return (context) => {
    assertDm(context)
    context.remove('stock', lineId)
    // `before` still has the line after its removal from the draft; an unknown id gives undefined.
    return findById(context.before.stock, lineId)
  }
}

/** Puts priced goods of the catalog into a shop, except those it has by name, and tells how many. */
export function addCatalogStockLines(
  shopId: string,
  lines: readonly Omit<StockLine, 'id' | 'shopId'>[],
): CampaignEdit<number> {
  return (context) => {
    assertDm(context)
    const shop = context.before.shops.find(({ id }) => id === shopId) ?? refuse(shopGone)
    // The whole batch is checked before the first push, so one blank name or one negative or
    // fractional base price refuses all of it. A base price of 0 passes.
    must(
      lines.every(({ name, baseCopper }) => name.trim() && Number.isSafeInteger(baseCopper) && baseCopper >= 0),
      'Choose catalog items with valid names and prices.',
    )
    const taken = namesIn(context, shopId)
    let added = 0
    for (const line of lines) {
      const name = line.name.trim()
      if (taken.has(name.toLowerCase())) continue
      // Noted at once, so that a batch with "Rope" and " rope " adds only the first of them.
      taken.add(name.toLowerCase())
      context.draft.stock.push({ ...line, name, id: randomId(), shopId })
      added += 1
    }
    if (added > 0)
      context.writeEvent({
        summary: `Added ${countOf(added, 'catalog item')} to ${shop.name}; existing stock preserved`,
        shopId,
      })
    return added
  }
}

/** Puts goods of a printed price list into a shop, except those it has by name, and tells how many. */
export function addPrintedStock(
  shopId: string,
  items: readonly PrintedPrice[],
  catalog: readonly CatalogItem[],
): CampaignEdit<number> {
  return (context) => {
    assertDm(context)
    const shop = findById(context.before.shops, shopId) ?? refuse(shopGone)
    const goodNamed = goodsByName(catalog)
    const taken = namesIn(context, shopId)
    // Names are trimmed before they are compared and stored. A blank name is dropped here, where
    // the catalog edit refuses the batch.
    const lines = items
      .map((item) => ({ ...item, name: item.name.trim() }))
      .filter(({ name }) => name && !taken.has(name.toLowerCase()))
      .map((item) => withBasePrice(printedStockLine(item), shop, context.before.realm, goodNamed))
      .map((line): StockLine => ({ ...line, id: randomId(), shopId }))
    if (lines.length > 0) context.draft.stock.push(...lines)
    return lines.length
  }
}

/**
 * Trimmed and in lower case, which callers must match when they look a name up. It reads `before`,
 * so goods pushed during the same edit are not in it.
 */
function namesIn({ before }: CommandContext, shopId: string): Set<string> {
  return new Set(stockOfShop(before.stock, shopId).map(({ name }) => name.trim().toLowerCase()))
}
