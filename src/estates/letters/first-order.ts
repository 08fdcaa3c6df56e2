import type { ManagerOrder } from '#model/records/estates/manager-order.ts'
import type { PropertyOperationsState } from '#model/records/estates/property-operations.ts'
import type { TradeEconomy } from '#model/records/trade/trade-economy.ts'

export type ManagedRecords = ReturnType<typeof managedRecords>

/** What a property has that its manager may be told to look after. */
export function managedRecords(id: string, { jobs, staff, suppliers }: PropertyOperationsState) {
  const isOwn = ({ propertyId }: { propertyId: string }) => propertyId === id
  return {
    jobs: jobs.filter((job) => isOwn(job) && ['active', 'paused', 'blocked'].includes(job.status)),
    staff: staff.filter((contract) => isOwn(contract) && ['active', 'paused'].includes(contract.status)),
    suppliers: suppliers.filter(isOwn),
  }
}

/** What an order of a kind begins with. */
export function firstOrder(
  kind: ManagerOrder['kind'],
  { jobs, staff, suppliers }: ManagedRecords,
  { exchanges, commodities }: Pick<TradeEconomy, 'exchanges' | 'commodities'>,
): ManagerOrder {
  switch (kind) {
    case 'message':
      return { kind, text: '' }
    case 'report':
      return { kind }
    case 'project':
      return { kind, jobId: jobs[0]?.id ?? '', active: true }
    case 'rent':
      return { kind, active: true }
    case 'staff':
      return { kind, staffId: staff[0]?.id ?? '', active: true }
    case 'supply':
      return { kind, ...suppliedBy(suppliers[0]), quantity: 1 }
    case 'market': {
      const [exchangeId = '', commodityId = ''] = [exchanges[0]?.id, commodities[0]?.id]
      return { kind, exchangeId, commodityId, direction: 'buy', quantity: 1, limitCopper: 0 }
    }
  }
}

/** A supplier's terms, as an order repeats them: it is carried out only while they still hold. */
export function suppliedBy(supplier: ManagedRecords['suppliers'][number] | undefined) {
  const { stockId = '', materialKey = '', deliveryDays = 0, deliveryCopper = 0 } = supplier ?? {}
  return { stockId, materialKey, deliveryDays, deliveryCopper }
}
