import { derivedId } from '../../base/derived-id.ts'
import { findById } from '../../base/index-of-id.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import type { EstateStaff } from '../../records/estates/estate-staff.ts'
import { type PropertyOperationsState, readPropertyOperations } from '../../records/estates/property-operations.ts'
import type { PropertyRental } from '../../records/estates/property-rental.ts'
import type { PropertySite } from '../../records/estates/property-site.ts'
import type { FinanceRule } from '../../records/finance/finance-rule.ts'
import type { Holding } from '../../records/items/holding.ts'
import { siteTemplates } from './property-storage.ts'

/** The wages of somebody who works at a property. */
export const wageRuleId = (staffId: string) => derivedId(`estate-wage-${staffId}`)

/** Whether somebody's wages are behind: nobody works, or decides, for nothing. */
export function isUnpaid(rules: readonly FinanceRule[], staffId: string): boolean {
  const id = wageRuleId(staffId)
  return rules.some((rule) => rule.id === id && rule.arrears > 0)
}

/** Whether a property has the paid staff that it needs to run, or to run by itself. */
export function staffMinimumMet(
  operations: Pick<PropertyOperationsState, 'templates' | 'staff'>,
  rules: readonly FinanceRule[],
  site: PropertySite,
  purpose: 'operation' | 'automation',
): boolean {
  const needed = siteTemplates(operations, site)
    .flatMap(({ staff = [] }) => staff)
    .filter((need) => need.purpose === purpose && need.minimum > 0)
  if (needed.length === 0) return true
  const working = operations.staff.filter(
    ({ id, propertyId, status }) => propertyId === site.propertyId && status === 'active' && !isUnpaid(rules, id),
  )
  return needed.every(({ role, minimum }) => working.filter((member) => fills(member, trade(role))).length >= minimum)
}

/** Whoever decides for the owner is the manager, also as "steward" or "castellan". */
const fills = ({ role, manager }: EstateStaff, needed: string) =>
  trade(role) === needed || (manager && needed === 'manager')

/** Roles are typed by hand, and phones begin them with a capital. */
const trade = (role: string) => role.trim().toLowerCase()

type Operations = Pick<PropertyOperationsState, 'templates' | 'staff'>

/** Why a property can neither produce something nor earn rent; nothing when it is in order, staffed, and owes nobody. */
export function standstill(
  operations: Operations,
  rules: readonly FinanceRule[],
  site: PropertySite,
  property: Pick<Holding, 'property'> | undefined,
): string | undefined {
  const condition = property?.property?.condition
  if (!site.enabled) return "the property's operations aren't enabled"
  if (condition === 'repairs' || condition === 'ruin') return 'the property needs repairs'
  if (rules.some((rule) => rule.holdingId === site.propertyId && rule.estateOperation && rule.arrears > 0))
    return 'wages or upkeep are owed'
  return staffMinimumMet(operations, rules, site, 'operation') ? undefined : 'the property lacks staff'
}

/**
 * Why a tenant pays no rent; nothing when they pay. Whoever owes something as the period begins gets none. What falls due
 * within it, the rent may pay: else whoever spent the last coin on a house would never get any.
 */
export function rentPause(
  { active, occupied }: Pick<PropertyRental, 'active' | 'occupied'>,
  operations: Operations,
  rules: readonly FinanceRule[],
  site: PropertySite,
  property: Pick<Holding, 'property'> | undefined,
): string | undefined {
  if (!occupied) return 'nobody lives there'
  if (!active) return "the rental schedules aren't active"
  const rent = rules.find((rule) => rule.holdingId === site.propertyId && rule.estateOperation === 'rent')
  return standstill(operations, rent && rent.carryDays > 0 ? [] : rules, site, property)
}

/** What schedules live on, as it is on a day. */
export interface ScheduleGrounds {
  readonly operations: Pick<PropertyOperationsState, 'templates' | 'staff' | 'sites' | 'rentals'>
  readonly find: (holdingId: string) => Pick<Holding, 'purseId' | 'quantity' | 'property'> | undefined
}

/** Why a schedule stands still by itself: its source is gone, or no tenant pays. Nothing when it goes on. */
export function schedulePause(
  { estateOperation, holdingId, purseId }: FinanceRule,
  rules: readonly FinanceRule[],
  { operations, find }: ScheduleGrounds,
): string | undefined {
  if (!holdingId) return undefined
  const source = find(holdingId)
  // A player's copy can't tell the one from the other: it has no goods of others.
  if (!source || source.quantity === 0 || source.purseId !== purseId)
    return 'what it lives on is gone or with somebody else'
  if (estateOperation !== 'rent') return undefined
  const site = operations.sites.find((candidate) => candidate.propertyId === holdingId)
  const rental = operations.rentals.find((candidate) => candidate.propertyId === holdingId)
  return site && rental ? rentPause(rental, operations, rules, site, source) : 'the property has no tenancy'
}

/** The same for the campaign as it stands. */
export function schedulePauseNow(table: CampaignTable, rule: FinanceRule): string | undefined {
  return schedulePause(rule, table.journal.finance?.rules ?? [], scheduleGrounds(table))
}

export function scheduleGrounds({ holdings, journal }: CampaignTable): ScheduleGrounds {
  return {
    operations: readPropertyOperations(journal.propertyOperations),
    find: (holdingId) => findById(holdings, holdingId),
  }
}

/**
 * Whether a schedule is over for good: its purse, its property or its contract is gone. It stays for the ledger, which names
 * it, but nothing comes of it any more.
 */
export function isOver({ purses, holdings, journal }: CampaignTable, rule: FinanceRule): boolean {
  const { id, purseId, holdingId, estateOperation, propertyManaged, active, arrears } = rule
  if (active || arrears > 0) return false
  if (!findById(purses, purseId)) return true
  if (!estateOperation && !propertyManaged) return false
  const { staff } = readPropertyOperations(journal.propertyOperations)
  const isFormer = ({ propertyId, status }: EstateStaff) =>
    propertyId === holdingId && (status === 'dismissed' || status === 'denied')
  return !findById(holdings, holdingId) || staff.some((one) => isFormer(one) && wageRuleId(one.id) === id)
}
