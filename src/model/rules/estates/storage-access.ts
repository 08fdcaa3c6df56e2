import { deepFreeze } from '../../base/frozen.ts'
import { findById } from '../../base/index-of-id.ts'
import type { Rights } from '../../records/actor.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import type { Purse } from '../../records/characters/purse.ts'
import type { PropertySite, StorageWithdrawal } from '../../records/estates/property-site.ts'
import type { PropertyOperationsState } from '../../records/estates/property-operations.ts'
import { readPropertyOperations } from '../../records/estates/property-operations.ts'
import type { ShipFacility } from '../../records/fleet/ship-facility.ts'
import type { Holding } from '../../records/items/holding.ts'
import { isInParty } from '../party/character-placement.ts'

/** Whom a property lets in under its owner. Nobody plays a fund: what it owns is the party's, or no player would see it. */
export function accessUnder(
  owner: Pick<Purse, 'kind'> | undefined,
  access: PropertySite['access'] = 'owner',
): PropertySite['access'] {
  return access === 'owner' && owner?.kind === 'party' ? 'party-members' : access
}

/** Whether somebody may use what a property stores: its owner, and whomever its site lets in. */
export function canAccessPropertyStorage(
  table: CampaignTable,
  operations: Pick<PropertyOperationsState, 'sites'>,
  propertyId: string,
  actor: Rights,
): boolean {
  if (actor.role === 'dm') return true
  // Most properties have no site: the long list of holdings is searched only for the others.
  const site = operations.sites.find((candidate) => candidate.propertyId === propertyId)
  const property = site && findById(table.holdings, propertyId)
  if (!property) return false
  const purses = table.purses.filter((purse) => actor.purseIds.includes(purse.id))
  if (purses.length === 0) return false
  if (purses.some((purse) => purse.id === property.purseId)) return true
  if (site.access === 'selected') return purses.some((purse) => site.accessPurseIds.includes(purse.id))
  const owner = findById(table.purses, property.purseId)
  return site.access === 'party-members' && owner?.kind === 'party' && purses.some((purse) => isInParty(table, purse))
}

/**
 * The campaign when somebody takes a character's seat: what the character asked to have out of a storage is theirs to
 * collect. The seat that asked may be gone, as every one is in a room that is made anew.
 */
export function withWithdrawalsFor(table: CampaignTable, purseId: string, seatId: string): CampaignTable {
  const { journal } = table
  const { propertyOperations } = journal
  const isOfEarlierSeat = (request: StorageWithdrawal) =>
    (request.askedBy ?? request.purseId) === purseId && request.requestedBy !== seatId
  if (!propertyOperations?.withdrawals.some(isOfEarlierSeat)) return table
  const withdrawals = propertyOperations.withdrawals.map((request) =>
    isOfEarlierSeat(request) ? { ...request, requestedBy: seatId } : request,
  )
  return deepFreeze({ ...table, journal: { ...journal, propertyOperations: { ...propertyOperations, withdrawals } } })
}

/** The DM looks after all properties, players after their own and those whose stores they may use. */
export function propertiesOf(table: CampaignTable, actor: Rights): Holding[] {
  return table.holdings.filter((holding) => looksAfter(table, actor, holding))
}

/** Whether a property is among them. */
export function looksAfter(table: CampaignTable, actor: Rights, property: Holding | undefined): boolean {
  if (property?.kind !== 'property' || property.quantity <= 0) return false
  const { id, purseId } = property
  const operations = readPropertyOperations(table.journal.propertyOperations)
  return actor.purseIds.includes(purseId) || canAccessPropertyStorage(table, operations, id, actor)
}

/** Whether somebody may berth a ship at a dock or have it worked on in a yard. */
export function canUseFacility(
  table: CampaignTable,
  facility: Pick<ShipFacility, 'public' | 'accessPurseIds' | 'propertyId'>,
  actor: Rights,
): boolean {
  if (actor.role === 'dm' || facility.public) return true
  if (facility.accessPurseIds.some((purseId) => actor.purseIds.includes(purseId))) return true
  const operations = readPropertyOperations(table.journal.propertyOperations)
  return facility.propertyId !== null && canAccessPropertyStorage(table, operations, facility.propertyId, actor)
}
