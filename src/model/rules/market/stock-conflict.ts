import { formatCopper } from '../../base/money/money-text.ts'
import type { StockLine } from '../../records/shops/stock-line.ts'

/** What a line of stock says by now, for somebody who edited an older version of it. */
const told = {
  quantity: ({ quantity }: StockLine) => `quantity is now ${quantity ?? 'unlimited'}`,
  copper: ({ copper }: StockLine) => `price is now ${formatCopper(copper)}`,
  name: ({ name }: StockLine) => `it is now named ${name}`,
}

export type EditedStockField = keyof typeof told

export const stockLineGone = 'This item was removed from the shop elsewhere. Nothing was saved.'

export function isEditedStockField(field: string): field is EditedStockField {
  return field in told
}

/** `shownName` is what the editor still called it. */
export function stockConflictText(shownName: string, field: EditedStockField, now: StockLine): string {
  return `${shownName} changed while you were editing: ${told[field](now)}. Nothing was saved; check the new value and edit again.`
}
