/*
 * Decides whether a property's store may take part in a trade, and hands back the property with
 * its site. The store must be usable, then open to the character, and then in the right place; the
 * first check that fails gives the refusal. The check for a usable store stands on its own, so it
 * can also be asked without a trade.
 */
import { findById } from '../../base/index-of-id.ts'
import { must } from '../../base/refusal.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import { readPropertyOperations } from '../../records/estates/property-operations.ts'
import type { PropertySite } from '../../records/estates/property-site.ts'
import type { Holding } from '../../records/items/holding.ts'
import { readMarket } from '../../records/places/market-state.ts'
import { isAtProperty, siteCapabilities } from '../estates/property-storage.ts'
import { canAccessPropertyStorage } from '../estates/storage-access.ts'
import type { Deal } from './exchange-goods.ts'
import { isBesideExchange } from './exchange-reach.ts'

/** Whoever trades for a property while its owner is elsewhere: they are where it stands. */
export interface TradeManager {
  /**
   * Null matches no property, not even one that has no location itself.
   */
  locationId: string | null
}

/** The property whose store takes part in somebody's trade, as long as it may. */
export function tradeStorageSite(
  { table, order, trader, exchange }: Pick<Deal, 'table' | 'order' | 'trader' | 'exchange'>,
  propertyId: string,
): { property: Holding; site: PropertySite } {
  const { actor, manager } = trader
  const operations = readPropertyOperations(table.journal.propertyOperations)
  const property = findById(table.holdings, propertyId)
  const site = operations.sites.find((candidate) => candidate.propertyId === propertyId)
  must(
    property?.kind === 'property' && site && isUsableStore(table, property, site),
    'The destination needs active usable property storage.',
  )
  // This applies to a manager's trade too: being at the property doesn't replace the right to use
  // its store.
  must(
    canAccessPropertyStorage(table, operations, propertyId, actor),
    'This character cannot access that property store.',
  )
  // A manager only has to share the property's location. Anybody else must be at the property,
  // which must also be beside the exchange. The order's override lifts only that last condition,
  // not the need to be at the property.
  const isThere = manager
    ? manager.locationId !== null && manager.locationId === property.locationId
    : isAtProperty(table, property, order.purseId, actor) &&
      (order.overrideLocation || isBesideExchange(readMarket(table.journal.market), exchange, property))
  must(isThere, "Stored goods can trade only at their property's location.")
  return { property, site }
}

/** Whether goods can be put into a property's store as it is by now. */
export function isUsableStore(table: CampaignTable, property: Holding, site: PropertySite): boolean {
  const operations = readPropertyOperations(table.journal.propertyOperations)
  // Only a ruin is ruled out by its condition; a property without property details passes that
  // part.
  return site.enabled && property.property?.condition !== 'ruin' && siteCapabilities(operations, site).has('storage')
}
