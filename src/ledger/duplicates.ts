import type { StockLine } from '#model/records/shops/stock-line.ts'

const ending = ' (copy)'

/** What a copy of something is called. */
export function copyName(name: string, limit = 120): string {
  return (name.trim() || 'Untitled').slice(0, limit - ending.length).trimEnd() + ending
}

/** What a shop sells, as the shelves of another one. */
export function stockTemplateRows(stock: readonly StockLine[]): Omit<StockLine, 'id' | 'shopId'>[] {
  return stock.map(({ service, category, name, copper, baseCopper, quantity, rarity, notes }) => ({
    ...(service && { service }),
    ...(category && { category }),
    name,
    copper,
    baseCopper,
    quantity,
    rarity,
    notes,
  }))
}

/** A copy keeps no hours until the DM says so. */
export function cloneWithoutSchedule<T extends { schedule?: unknown }>(record: T, id: string, name: string) {
  const { schedule: _, ...rest } = record
  return { ...rest, id, name }
}
