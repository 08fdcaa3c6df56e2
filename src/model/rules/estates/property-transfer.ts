import { findById } from '../../base/index-of-id.ts'
import { must } from '../../base/refusal.ts'
import { joinNames } from '../../base/text.ts'
import type { CampaignTable, TableDraft } from '../../records/campaign-table.ts'
import { readPropertyOperations } from '../../records/estates/property-operations.ts'
import type { FinanceRule } from '../../records/finance/finance-rule.ts'
import { parseFinance } from '../../records/finance/finance-state.ts'
import { readFleet } from '../../records/fleet/fleet-state.ts'
import { isOpenVoyage } from '../../records/fleet/voyage.ts'
import type { Holding } from '../../records/items/holding.ts'
import { accessUnder } from './storage-access.ts'

/** Refuses to let a property go while people, goods, work or money still depend on it. */
export function assertPropertyTransferable({ holdings, journal }: CampaignTable, propertyId: string): void {
  const operations = readPropertyOperations(journal.propertyOperations)
  const { vessels, facilities, voyages, aboard } = readFleet(journal.fleet)
  const { rules } = parseFinance(journal.finance)
  const isHere = (record: { propertyId: string | null }) => record.propertyId === propertyId
  const isOpen = <T extends { propertyId: string; status: string }>(records: readonly T[], ...open: T['status'][]) =>
    records.some((record) => isHere(record) && open.includes(record.status))
  const berths = new Set<string | null>(facilities.filter(isHere).map(({ id }) => id))
  const agreed = rules.filter((rule) => rule.holdingId === propertyId)
  const hasStaff = isOpen(operations.staff, 'active', 'paused', 'proposed')
  const hasTenants = operations.rentals.some((rental) => isHere(rental) && (rental.active || rental.occupied))
  // What contracts and tenancies pay ends with them.
  const isScheduled = ({ active, estateOperation }: FinanceRule) =>
    active && !(estateOperation && (hasStaff || hasTenants))
  const left = {
    'people aboard': aboard.some(isHere),
    voyages: voyages.some((voyage) => isHere(voyage) && isOpenVoyage(voyage)),
    'unpaid ship expenses': vessels.some((vessel) => isHere(vessel) && vessel.arrearsCopper > 0),
    'ships in its yard': vessels.some(({ facilityId }) => berths.has(facilityId)),
    'stored goods': holdings.some(({ custody }) => custody?.propertyId === propertyId),
    work: operations.jobs.some((job) => isHere(job) && !['completed', 'cancelled', 'denied'].includes(job.status)),
    staff: hasStaff,
    tenants: hasTenants,
    orders:
      isOpen(operations.letters, 'in-transit', 'blocked') ||
      operations.standingOrders.some((order) => isHere(order) && order.active) ||
      isOpen(operations.withdrawals, 'pending', 'approved'),
    'unpaid expenses': agreed.some(({ arrears }) => arrears > 0),
    'its schedules in Financial Settings': agreed.some(isScheduled),
  }
  const reasons = Object.entries(left).flatMap(([what, isLeft]) => (isLeft ? what : []))
  must(
    reasons.length === 0,
    `${findById(holdings, propertyId)?.name ?? 'Property'}: Resolve ${joinNames(reasons)} before selling or giving this property. The DM can record an explicit handover that keeps its contents and agreements.`,
  )
}

/** Drops what a property was run by, and whoever asked to board it has their answer; the rest stays as history. */
export function removePropertyRecords(draft: TableDraft, propertyId: string): void {
  const { propertyOperations: operations, fleet } = draft.journal
  const isElsewhere = (record: { propertyId: string | null }) => record.propertyId !== propertyId
  if (fleet) {
    fleet.vessels = fleet.vessels.filter(isElsewhere)
    fleet.facilities = fleet.facilities.filter(isElsewhere)
    for (const request of fleet.boarding.filter((asked) => !isElsewhere(asked)))
      if (request.status === 'pending') request.status = 'denied'
  }
  if (operations) {
    operations.sites = operations.sites.filter(isElsewhere)
    operations.rentals = operations.rentals.filter(isElsewhere)
    // Shops couldn't part with what it bought there.
    operations.suppliers = operations.suppliers.filter(isElsewhere)
  }
}

/**
 * Lets in whom the new owner of a property stands for, and whoever `stays`: the former owner's other guests would read on
 * there and take goods out, and the new one doesn't see who they are.
 */
export function openToNewOwner(
  { purses, journal }: TableDraft,
  { id, purseId }: Pick<Holding, 'id' | 'purseId'>,
  stays: (guestId: string) => boolean = () => false,
): void {
  const site = journal.propertyOperations?.sites.find(({ propertyId }) => propertyId === id)
  const owner = purses.find((purse) => purse.id === purseId)
  if (!site) return
  site.accessPurseIds = site.accessPurseIds.filter(stays)
  site.access = accessUnder(owner, site.accessPurseIds.length > 0 ? site.access : 'owner')
}

/**
 * A property that changes hands gets a new id: all that ran it, drew it or tells of it follows. Its schedules, none of
 * which run by then, are its new owner's; they keep their ids, by which the ledger names them.
 */
export function repointProperty(draft: TableDraft, fromId: string, to: Pick<Holding, 'id' | 'purseId'>): void {
  const { propertyOperations: operations, fleet, world, finance, tradeEconomy, events } = draft.journal
  const records: readonly (readonly { propertyId?: string | null | undefined }[] | undefined)[] = [
    operations?.sites,
    operations?.withdrawals,
    operations?.jobs,
    operations?.staff,
    operations?.rentals,
    operations?.letters,
    operations?.shipments,
    operations?.standingOrders,
    operations?.suppliers,
    fleet?.vessels,
    fleet?.facilities,
    fleet?.voyages,
    fleet?.boarding,
    fleet?.work,
    tradeEconomy?.receipts,
    world?.maps,
    events,
  ]
  for (const list of records)
    for (const record of list?.filter(({ propertyId }) => propertyId === fromId) ?? []) record.propertyId = to.id
  openToNewOwner(draft, to)
  for (const rule of finance?.rules.filter(({ holdingId }) => holdingId === fromId) ?? [])
    Object.assign(rule, { holdingId: to.id, purseId: to.purseId })
  for (const map of world?.maps ?? []) {
    for (const token of map.tokens ?? []) if (token.kind === 'ship' && token.entityId === fromId) token.entityId = to.id
    for (const { record } of map.connected?.placements ?? [])
      if (record.kind === 'property' && record.id === fromId) record.id = to.id
  }
}
