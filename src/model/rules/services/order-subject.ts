import type { CampaignTable } from '../../records/campaign-table.ts'
import type { Purse } from '../../records/characters/purse.ts'
import type { Npc } from '../../records/npcs/npc.ts'
import type { ServiceOffer } from '../../records/places/service-offer.ts'
import type { ServiceOrderRequest } from '../../records/places/service-order-request.ts'
import type { ServiceProvider } from '../../records/places/service-provider.ts'
import type { Shop } from '../../records/shops/shop.ts'

/** An order that is being worked out, with all whom and what it is about. */
export interface OrderSubject {
  table: CampaignTable
  provider: ServiceProvider
  offer: ServiceOffer
  npc: Npc
  shop: Shop
  payer: Purse
  request: ServiceOrderRequest
}
