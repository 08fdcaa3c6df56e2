import { findById } from '../../base/index-of-id.ts'
import { remembered } from '../../base/remembered.ts'
import type { LedgerLine } from '../../records/ledger/ledger-line.ts'

/** What shops are called, and what they sell. */
export interface ShopDirectory {
  shops: readonly { readonly id: string; readonly name: string }[]
  stock: readonly { readonly id: string; readonly name: string; readonly shopId: string }[]
}

/** A sentence about a trade that doesn't tell in which shop it was. */
export function merchantSummary(
  summary: string,
  { shops }: Pick<ShopDirectory, 'shops'>,
  shopId: string,
  fallback: string,
): string {
  const name = findById(shops, shopId)?.name
  if (name && names(summary, name)) return summary.replaceAll(name, 'a merchant')
  return names(summary, 'a merchant') ? summary : fallback
}

/** Whether that is the merchant's whole name there: a shop that was renamed may still stand with its longer old one. */
function names(summary: string, merchant: string): boolean {
  return [` from ${merchant}`, ` to ${merchant}`].some((words) => {
    const start = summary.lastIndexOf(words)
    return start >= 0 && /^(?:$| and split | \(void:)/.test(summary.slice(start + words.length))
  })
}

/** What is delivered to a property is told without the shop's name. */
const delivery = /^(?:Finance: )?Property materials: /

/** Ledger lines as players read them: a trade that a character made out of the others' reach names no shop. */
export function hiddenShopRedaction(
  table: Pick<ShopDirectory, 'shops'>,
  shownShopIds: ReadonlySet<string>,
): (line: LedgerLine) => LedgerLine {
  return remembered((line) => {
    const { hiddenShop, shopId, summary, copper } = line
    if (!hiddenShop || !shopId || shownShopIds.has(shopId) || delivery.test(summary)) return line
    if (!/^(?:Voided )?(?:Bought|Sold) /.test(summary)) {
      // Of a service it is still told what was paid for.
      const name = findById(table.shops, shopId)?.name
      return name && summary.includes(name) ? { ...line, summary: summary.replaceAll(name, 'a merchant') } : line
    }
    const fallback = copper < 0 ? 'Bought from a merchant' : 'Sold to a merchant'
    return { ...line, summary: merchantSummary(summary, table, shopId, fallback) }
  })
}
