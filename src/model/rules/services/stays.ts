import type { CampaignTable } from '../../records/campaign-table.ts'
import { parseFinance } from '../../records/finance/finance-state.ts'
import type { ServiceOrder } from '../../records/places/service-order.ts'
import type { ServiceProvider } from '../../records/places/service-provider.ts'
import { readServices } from '../../records/places/services-state.ts'

/** The guests of an inn for a day's night, or the animals in a stable's stalls. */
export function paidStays(orders: readonly ServiceOrder[], day: number, providerId: string): string[] {
  return orders.flatMap(({ providerId: at, status, paidDay = -Infinity, terms }) => {
    const { offer, units, beneficiaries, stabling } = terms
    const isTonight = at === providerId && offer.time.kind === 'per-night' && paidDay + units > day
    if (!isTonight || status === 'cancelled') return []
    return [...beneficiaries.map(({ purseId }) => purseId), ...(stabling?.animals ?? []).map((one) => one.holdingId)]
  })
}

/** Who has a place for tonight, whoever pays for it. */
export function stayingAt({ journal }: CampaignTable, { id, staying = [] }: ServiceProvider): ReadonlySet<string> {
  const { orders } = readServices(journal.services)
  return new Set([...staying, ...paidStays(orders, parseFinance(journal.finance).day, id)])
}
