import { derivedId } from '../../base/derived-id.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import { type PropertyOperationsState, readPropertyOperations } from '../../records/estates/property-operations.ts'
import type { PropertyRental } from '../../records/estates/property-rental.ts'
import type { PropertySite } from '../../records/estates/property-site.ts'
import type { FinanceRule } from '../../records/finance/finance-rule.ts'
import { parseFinance } from '../../records/finance/finance-state.ts'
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
  return needed.every(
    ({ role, minimum }) => working.filter((member) => trade(member.role) === trade(role)).length >= minimum,
  )
}

/** Roles are typed by hand, and phones begin them with a capital. */
const trade = (role: string) => role.trim().toLowerCase()

type Operations = Pick<PropertyOperationsState, 'templates' | 'staff'>

/** Why a property can neither produce something nor earn rent. */
function standstill(
  operations: Operations,
  rules: readonly FinanceRule[],
  site: PropertySite,
  property: Holding | undefined,
): string | undefined {
  const condition = property?.property?.condition
  if (!site.enabled) return "the property's operations aren't enabled"
  if (condition === 'repairs' || condition === 'ruin') return 'the property needs repairs'
  if (rules.some((rule) => rule.holdingId === site.propertyId && rule.estateOperation && rule.arrears > 0))
    return 'wages or upkeep are owed'
  return staffMinimumMet(operations, rules, site, 'operation') ? undefined : 'the property lacks staff'
}

/** Whether a property can produce something: in order, with the staff that it needs, and owing nobody. */
export function productionReady(...property: Parameters<typeof standstill>): boolean {
  return standstill(...property) === undefined
}

/** Why a tenant pays no rent; nothing when they pay. */
export function rentPause(
  { active, occupied }: Pick<PropertyRental, 'active' | 'occupied'>,
  ...property: Parameters<typeof standstill>
): string | undefined {
  if (!occupied) return 'nobody lives there'
  return active ? standstill(...property) : "the rental schedules aren't active"
}

/** Whether a schedule may bring in money now: rent needs a tenant, and a property that is fit to live in. */
export function rentCollectible(table: CampaignTable, { estateOperation, holdingId }: FinanceRule): boolean {
  if (estateOperation !== 'rent') return true
  const operations = readPropertyOperations(table.journal.propertyOperations)
  const site = operations.sites.find((candidate) => candidate.propertyId === holdingId)
  const rental = operations.rentals.find((candidate) => candidate.propertyId === holdingId)
  const property = table.holdings.find((holding) => holding.id === holdingId)
  const { rules } = parseFinance(table.journal.finance)
  return site !== undefined && rental !== undefined && !rentPause(rental, operations, rules, site, property)
}
