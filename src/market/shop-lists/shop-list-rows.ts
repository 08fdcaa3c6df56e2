import { formatCopper } from '#model/base/money/money-text.ts'
import { readMoney } from '#model/base/money/read-money.ts'
import { countOf } from '#model/base/text.ts'
import { readNumber } from '#model/base/money/read-number.ts'
import type { ShopListItem } from '#model/records/shops/shop-lists.ts'
import { typedPrice } from '../editor/typed-stock.ts'

/** An item of a list while it is being edited. */
export interface ShopListRow {
  key: string
  name: string
  price: string
  /** Empty: unlimited. */
  quantity: string
  /** What it was before; a new one has none. */
  base?: ShopListItem
  /** The price that it was pasted with. */
  pasted?: string
}

export function shopListEditorRow(item: ShopListItem, index: number): ShopListRow {
  const { name, copper, quantity } = item
  return {
    key: `${index}-${name}`,
    name,
    price: formatCopper(copper),
    quantity: quantity === null ? '' : String(quantity),
    base: item,
  }
}

/** The items of all rows that aren't blank, or what is wrong with the first row that can't be read. */
export function parseShopListRows(rows: readonly ShopListRow[]): ShopListItem[] | string {
  const items: ShopListItem[] = []
  for (const row of rows) {
    const name = row.name.trim()
    const typed = row.quantity.trim()
    if (!name && !row.price.trim() && !typed) continue
    if (!name) return 'Every item needs a name.'
    const { copper } = readMoney(row.price, 'gp')
    if (copper === undefined) return `Enter a price for ${name}, such as 2 gp or 15 cp.`
    const price = typedPrice(row.price, row.base?.copper ?? row.pasted)
    if (typeof price === 'string') return `${name}: ${price}`
    const quantity = typed ? readNumber(typed).number : null
    if (quantity === undefined)
      return `Choose a whole quantity of zero or more for ${name}, or leave it blank for unlimited.`
    const { base = { notes: '', rarity: 'common' } as const } = row
    // Another price is the DM's own: it no longer follows from the catalog's.
    const baseCopper = 'copper' in base && base.copper === copper ? base.baseCopper : copper
    items.push({ ...base, name, copper, quantity, baseCopper })
  }
  return items
}

/** "1 item", "12 items". */
export function itemsText({ length }: readonly ShopListItem[]): string {
  return countOf(length, 'item')
}
