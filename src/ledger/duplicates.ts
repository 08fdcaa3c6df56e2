import type { StockLine } from '#model/records/shops/stock-line.ts'

/** What a copy of something is called: "Lamp (copy)", or "Lamp (copy 2)" where that name is taken. */
export function copyName(name: string, limit = 120, taken: readonly string[] = []): string {
  for (let count = 1; ; count += 1) {
    const ending = count === 1 ? ' (copy)' : ` (copy ${count})`
    const copy = (name.trim() || 'Untitled').slice(0, limit - ending.length).trimEnd() + ending
    if (!taken.includes(copy)) return copy
  }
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
