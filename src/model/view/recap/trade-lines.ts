import { formatCopper } from '../../base/money/money-text.ts'
import { countOf } from '../../base/text.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import { approvedPayment, type LedgerLine } from '../../records/ledger/ledger-line.ts'
import { settled } from '../../rules/ledger/daily-summary.ts'
import type { RecapSource } from './recap-source.ts'

interface Dealings {
  bought: number
  paid: number
  sold: number
  received: number
}

/** What was bought, sold and paid for. In the draft for everybody, each character's own dealings stay private. */
export function recapTradeLines(source: RecapSource): string[] {
  const { viewer, table, usedLines, isFund } = source
  const lines = source.lines.filter(
    ({ id, purseId }) => !usedLines.has(id) && (viewer.kind !== 'party' || isFund(purseId)),
  )
  return [...listingLines(lines, source), ...shopLines(lines, table), ...paidLines(lines, source)]
}

/** Houses, ships and whatever else the DM offers by itself: a party remembers them by name. */
function listingLines(lines: readonly LedgerLine[], { nameOf }: RecapSource): string[] {
  return lines.flatMap(({ purseId, copper, listingPurchase: bought }) => {
    if (!bought) return []
    const what = `${bought.quantity > 1 ? `${bought.quantity} × ` : ''}${bought.holding.name}`
    return [`${nameOf(purseId)} bought ${what} for ${formatCopper(-copper)}.`]
  })
}

/** Bills that no shop wrote. What a player asked the DM to pay for may be a secret. */
function paidLines(lines: readonly LedgerLine[], { viewer, nameOf }: RecapSource): string[] {
  return lines.flatMap(({ transactionType, copper, summary, purseId }) => {
    if (transactionType !== 'payment' || copper >= 0 || summary.startsWith(settled)) return []
    const isAsked = viewer.kind === 'party' && summary.startsWith(approvedPayment)
    const what = isAsked ? '' : `: ${summary.replace(approvedPayment, '').replace(/\.$/, '')}`
    return [`${nameOf(purseId)} paid ${formatCopper(-copper)}${what}.`]
  })
}

/** What was traded, shop by shop. */
function shopLines(lines: readonly LedgerLine[], table: CampaignTable): string[] {
  const shops = new Map(table.shops.map(({ id, name }) => [id, name]))
  const merchants = new Map<string, Dealings>()
  for (const line of lines) {
    const direction = tradeOf(line)
    if (!direction || line.listingPurchase) continue
    const name = merchantOf(line, shops)
    const dealings = merchants.get(name) ?? { bought: 0, paid: 0, sold: 0, received: 0 }
    const copper = Math.abs(line.copper)
    if (direction === 'purchase') {
      dealings.bought += 1
      dealings.paid += copper
    } else {
      dealings.sold += 1
      dealings.received += copper
    }
    merchants.set(name, dealings)
  }
  return [...merchants].map(([name, { bought, paid, sold, received }]) => {
    const parts = [bought > 0 && `bought ${times(bought, paid)}`, sold > 0 && `sold ${times(sold, received)}`]
    return `${name}: ${parts.filter(Boolean).join('; ')}.`
  })
}

const times = (count: number, copper: number) => `${countOf(count, 'time')} for ${formatCopper(copper)}`

/** Lines from before they told their type go by their shop and by the direction of the money. */
function tradeOf(line: LedgerLine): 'purchase' | 'sale' | undefined {
  const { transactionType, split, award, loot, purchase, shopId, copper } = line
  if (split || award || loot) return undefined
  if (transactionType === 'purchase' || purchase) return 'purchase'
  if (transactionType === 'sale') return 'sale'
  if (transactionType || !shopId) return undefined
  return copper < 0 ? 'purchase' : 'sale'
}

function merchantOf({ shopId, trade, summary }: LedgerLine, shops: ReadonlyMap<string, string>): string {
  const shop = shops.get(shopId ?? '')
  if (shop) return shop
  if (summary.endsWith(' from the market')) return 'the property market'
  const exchange = trade && /^(.+?): (?:bought|sold) \d/.exec(summary)?.[1]
  if (exchange) return exchange
  return /^.* (?:from|to) (.+)$/s.exec(summary)?.[1] ?? 'a shop'
}
