import { sameCanonical } from '../../base/canonical-json.ts'
import { must, refuse } from '../../base/refusal.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import type { Holding } from '../../records/items/holding.ts'
import type { LedgerLine } from '../../records/ledger/ledger-line.ts'
import type { StockLine } from '../../records/shops/stock-line.ts'
import { isLike } from '../items/like-lots.ts'
import { isServiceHolding, stockCategory } from '../market/merchant-buys.ts'

/** What the DM can do about a trade that can't be taken back. */
export const reversalGuidance =
  'Record a compensating payment or transfer and correct the exact holding and stock instead.'

export const unsafeReversal = 'This trade cannot be reversed safely from the ledger.'

export function refuseReversal(reason = unsafeReversal): never {
  return refuse(`${reason} ${reversalGuidance}`)
}

export const mustReverse: (condition: unknown, reason: string) => asserts condition = (condition, reason) => {
  if (!condition) refuseReversal(reason)
}

/** What a purchase brought and where it came from, as long as both still are as the purchase left them. */
interface RecordedPurchase {
  quantity: number
  stock: StockLine
  /** What can go back, from the first on; none for a service. */
  lots: readonly Holding[]
}

/** Older lines tell their purchase only in words. */
const olderPurchase = /^Bought (\d+) (.+) from (.+)$/

export function isPurchase({ purchase, transactionType = 'purchase', summary }: LedgerLine): boolean {
  return purchase !== undefined || (transactionType === 'purchase' && olderPurchase.test(summary))
}

export function recordedPurchase(table: CampaignTable, line: LedgerLine): RecordedPurchase {
  const [, told, item = ''] = olderPurchase.exec(line.summary) ?? []
  const quantity = line.purchase?.quantity ?? Number(told ?? 0)
  mustReverse(
    Number.isInteger(quantity) && quantity >= 1 && line.shopId && line.copper <= 0,
    'This purchase receipt is incomplete.',
  )
  mustReverse(told === undefined || Number(told) === quantity, 'This purchase receipt has conflicting quantities.')
  const found = line.purchase ? byReceipt(table, line, line.purchase) : byName(table, line, item, quantity)
  const { stock, lots } = found
  mustReverse(
    lots.every(({ custody, reservedFor }) => !custody && !reservedFor),
    'The purchased items have changed or left carried inventory.',
  )
  mustReverse(stock && stock.shopId === line.shopId, 'The original shop stock is missing or changed.')
  must(
    stock.quantity === null || Number.isSafeInteger(stock.quantity + quantity),
    'The returned stock quantity would be too large.',
  )
  return { quantity, stock, lots }
}

/** A lot as it is in the pack: whoever puts on what they got, or attunes to it, changes nothing about it. */
export function unworn({ equipped: _, attuned: _attuned, ...lot }: Holding): Holding {
  return lot
}

interface Found {
  stock: StockLine | undefined
  lots: readonly Holding[]
}

function byReceipt(table: CampaignTable, line: LedgerLine, receipt: NonNullable<LedgerLine['purchase']>): Found {
  const stock = table.stock.find(({ id }) => id === receipt.stockId)
  const { holding: bought } = receipt
  if (!bought) {
    mustReverse(!stock || isServiceHolding(stock), 'This purchase is missing its item receipt.')
    return { stock, lots: [] }
  }
  const itself = table.holdings.find(({ id }) => id === bought.id)
  // It may have gone on with such goods, or come back in parts: as many that nothing tells apart are as good.
  const isUntouched = itself && sameCanonical(unworn(itself), unworn(bought))
  const lots = isUntouched ? [itself] : table.holdings.filter((lot) => isLike(unworn(bought), unworn(lot)))
  mustReverse(
    bought.kind === 'item' &&
      bought.purseId === line.purseId &&
      bought.quantity === receipt.quantity &&
      lots.reduce((sum, lot) => sum + lot.quantity, 0) >= receipt.quantity,
    'The purchased items have changed or left this account.',
  )
  return { stock, lots }
}

function byName(table: CampaignTable, line: LedgerLine, item: string, quantity: number): Found {
  const isIt = ({ name }: { name: string }) => name.toLowerCase() === item.toLowerCase()
  const held = table.holdings.filter(
    (candidate) => candidate.purseId === line.purseId && candidate.kind === 'item' && isIt(candidate),
  )
  const stocked = table.stock.filter((candidate) => candidate.shopId === line.shopId && isIt(candidate))
  const [holding] = held
  const [stock] = stocked
  mustReverse(
    held.length === 1 && stocked.length === 1 && holding && stock,
    'This older purchase has ambiguous item or stock records.',
  )
  const shop = table.shops.find(({ id }) => id === line.shopId)
  mustReverse(
    shop &&
      holding.unitCopper === stock.copper &&
      holding.notes === stock.notes &&
      (!holding.category || holding.category === stockCategory(stock, shop)),
    'This older purchase no longer matches the remaining item and stock records.',
  )
  mustReverse(holding.quantity >= quantity, 'The purchased items are no longer in this account.')
  return { stock, lots: [holding] }
}
