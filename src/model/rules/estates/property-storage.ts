import { findById } from '../../base/index-of-id.ts'
import { must, refuse } from '../../base/refusal.ts'
import type { Rights } from '../../records/actor.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import type { PropertyOperationsState } from '../../records/estates/property-operations.ts'
import type { PropertySite } from '../../records/estates/property-site.ts'
import type { PropertyCapability, PropertyTemplate } from '../../records/estates/property-template.ts'
import type { Holding } from '../../records/items/holding.ts'
import { isAtPlaceOf, isAtShip } from '../fleet/ship-presence.ts'
import { toldWeight } from '../items/told-holding.ts'
import { remedied } from './remedies.ts'

/** Whether a purse, or without one the party, is at a property: where it stands, or aboard. */
export function isAtProperty(
  table: CampaignTable,
  property: Pick<Holding, 'id' | 'locationId'>,
  purseId?: string,
  actor?: Rights,
): boolean {
  return isAtShip(table, property, purseId, actor) ?? isAtPlaceOf(table, property, purseId, actor)
}

/** The same for whoever looks at it: players by their own characters, the DM by the whole party. */
export function isSeatAtProperty(
  table: CampaignTable,
  property: Pick<Holding, 'id' | 'locationId'>,
  seat: Rights,
): boolean {
  if (seat.role === 'dm') return isAtProperty(table, property)
  return seat.purseIds.some((purseId) => {
    return findById(table.purses, purseId)?.kind === 'character' && isAtProperty(table, property, purseId)
  })
}

/** What a property is run as: its own template, then those that finished projects added. */
export function siteTemplates(
  { templates }: Pick<PropertyOperationsState, 'templates'>,
  { templateKey, completedTemplates }: PropertySite,
): PropertyTemplate[] {
  return [templateKey, ...completedTemplates].flatMap((key) => templates.find((template) => template.key === key) ?? [])
}

export function siteCapabilities(
  operations: Pick<PropertyOperationsState, 'templates'>,
  site: PropertySite,
): ReadonlySet<PropertyCapability> {
  return new Set(siteTemplates(operations, site).flatMap(({ capabilities }) => capabilities))
}

/** Whether goods can lie at a property at all. */
export function canStore(operations: Pick<PropertyOperationsState, 'templates'>, site: PropertySite): boolean {
  const capabilities = siteCapabilities(operations, site)
  return capabilities.has('storage') || capabilities.has('construction-site')
}

/** Whether goods lie in a property, rather than on their way there. */
export function isStoredAt({ custody }: Pick<Holding, 'custody'>, propertyId: string): boolean {
  return custody?.kind === 'property' && custody.propertyId === propertyId
}

interface StorageLoad {
  weight: number
  pieces: number
  /** Something there has no weight yet. */
  unknown: boolean
}

/** What the goods weigh that lie in a property; those on their way don't count. */
export function storageLoad({ holdings }: Pick<CampaignTable, 'holdings'>, propertyId: string): StorageLoad {
  return loadOf(holdings.filter((holding) => isStoredAt(holding, propertyId)))
}

function loadOf(stored: readonly Weighed[]): StorageLoad {
  return {
    weight: toThousandth(stored.reduce((sum, goods) => sum + (toldWeight(goods) ?? 0) * goods.quantity, 0)),
    pieces: stored.reduce((sum, { quantity }) => sum + quantity, 0),
    unknown: stored.some((goods) => toldWeight(goods) === undefined),
  }
}

type Weighed = Pick<Holding, 'weight' | 'quantity' | 'unidentified'>

/** Refuses goods that a property with these stored ones has no room for. */
export function assertStorageCapacity(
  { capacityWeight }: Pick<PropertySite, 'capacityWeight'>,
  stored: readonly Weighed[],
  goods: Weighed,
): void {
  if (capacityWeight === null) return
  const load = loadOf(stored)
  const weight = toldWeight(goods)
  if (weight === undefined || load.unknown)
    refuse(remedied('The DM must set the missing item weights before using weight-limited storage.'))
  must(
    toThousandth(load.weight + weight * goods.quantity) <= capacityWeight,
    remedied('This storage has insufficient remaining capacity.'),
  )
}

/** Weights are added up as people write them: three times 0.1 is 0.3. */
export function toThousandth(weight: number): number {
  return Math.round(weight * 1000) / 1000
}
