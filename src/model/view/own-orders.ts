import { customerOf } from '../rules/party/hidden-shop-mark.ts'
import { shownShopIds } from './goods/shops.ts'
import { ownPurses } from './setting.ts'
import { viewPart } from './viewing.ts'

interface Order {
  readonly purseId: string
  readonly askedBy?: string | undefined
  readonly terms: { readonly shopId: string }
}

/** Whether an order is the viewer's: one that was placed in secret is also read by whoever comes to its shop with the purse. */
export const isOwnOrder = viewPart(
  (viewing) => [ownPurses(viewing), shownShopIds(viewing)],
  (own, shopIds) => (order: Order) =>
    own.has(customerOf(order)) || (own.has(order.purseId) && shopIds.has(order.terms.shopId)),
)

/** Whether money was asked for by the viewer, or for their purse: whoever no longer spends from a fund still gets their answer. */
export const isOwnRequest = viewPart(
  (viewing) => [ownPurses(viewing)],
  (own) => (request: Pick<Order, 'purseId' | 'askedBy'>) => own.has(request.purseId) || own.has(customerOf(request)),
)
