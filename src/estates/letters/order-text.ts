/*
 * Puts a manager's order into a sentence and tells which orders buy something. An order holds only
 * ids, so the names come from the records passed in, with a general word wherever a record can't
 * be found.
 */
import { findById } from '#model/base/index-of-id.ts'
import { formatCopper } from '#model/base/money/money-text.ts'
import type { ManagerOrder } from '#model/records/estates/manager-order.ts'
import type { PropertyOperationsState } from '#model/records/estates/property-operations.ts'
import type { StockLine } from '#model/records/shops/stock-line.ts'
import type { TradeEconomy } from '#model/records/trade/trade-economy.ts'

/** Where the names stand that an order speaks of. */
export interface OrderNames {
  /**
   * Only the lists that are searched are asked for, so a caller may pass the whole state or just
   * these parts.
   */
  operations: Pick<PropertyOperationsState, 'jobs' | 'staff' | 'materials'>
  stock: readonly StockLine[]
  economy: Pick<TradeEconomy, 'commodities' | 'exchanges'>
}

/** Whether an order costs its owner more than wages. */
export function spendsMoney(order: ManagerOrder): boolean {
  // A sale brings money in and the other kinds buy nothing, so they give false.
  return order.kind === 'supply' || (order.kind === 'market' && order.direction === 'buy')
}

/** What an order tells a manager, as its owner would write it. */
export function orderText(order: ManagerOrder, budgetCopper: number, names: OrderNames): string {
  const { operations, stock, economy } = names
  const spend = `Spend at most ${formatCopper(budgetCopper)}.`
  // There is no default on purpose of the type check: with each kind returning a string, a kind
  // added later without a sentence here is reported.
  switch (order.kind) {
    case 'message':
      return order.text
    case 'report':
      return 'Tell me how things stand.'
    case 'project':
      return `${order.active ? 'Go on with' : 'Pause'} “${findById(operations.jobs, order.jobId)?.name ?? 'a lost project'}”.`
    case 'rent':
      return order.active ? 'Let the tenancy go on.' : 'Pause the tenancy.'
    case 'staff': {
      const name = findById(operations.staff, order.staffId)?.name ?? 'Somebody unknown'
      return order.active ? `${name} may work again.` : `${name} has to stop working for now.`
    }
    case 'supply': {
      // The stock line's name comes first, then the material's, then plain “goods”, so the
      // sentence stays whole even after either record is gone.
      const material = operations.materials.find(({ key }) => key === order.materialKey)
      return `Buy ${order.quantity} × ${findById(stock, order.stockId)?.name ?? material?.name ?? 'goods'}. ${spend}`
    }
    case 'market': {
      // Buying 5 of a commodity reads “Buy 5 × … at …, for at most … each.”, followed by the
      // spending cap. A sale says “at least” and leaves the cap out, as it spends nothing on
      // goods.
      const isPurchase = order.direction === 'buy'
      const goods = findById(economy.commodities, order.commodityId)?.name ?? 'goods'
      const place = findById(economy.exchanges, order.exchangeId)?.name ?? 'the exchange'
      const price = `for at ${isPurchase ? 'most' : 'least'} ${formatCopper(order.limitCopper)} each`
      return `${isPurchase ? 'Buy' : 'Sell'} ${order.quantity} × ${goods} at ${place}, ${price}.${isPurchase ? ` ${spend}` : ''}`
    }
  }
}
