/*
 * Decides whether a finance schedule may collect now, by reading the journal and changing nothing.
 * Schedules other than rent pass at once. Rent passes through a chain that stops at the first
 * failure: site and tenant, then condition and debts, then staff. Finance rules count twice there,
 * as debts of the property and as wages that keep a worker from counting.
 */
import type { CampaignTable } from '../../records/campaign-table.ts'
import { type PropertyOperationsState, readPropertyOperations } from '../../records/estates/property-operations.ts'
import type { PropertySite } from '../../records/estates/property-site.ts'
import type { FinanceRule } from '../../records/finance/finance-rule.ts'
import { parseFinance } from '../../records/finance/finance-state.ts'

/** Whether a schedule may bring in money now: rent needs a tenant, and a property that is fit to live in. */
export function rentCollectible(table: CampaignTable, { estateOperation, holdingId }: FinanceRule): boolean {
  if (estateOperation !== 'rent') return true
  const operations = readPropertyOperations(table.journal.propertyOperations)
  const site = operations.sites.find((candidate) => candidate.propertyId === holdingId)
  const rental = operations.rentals.find((candidate) => candidate.propertyId === holdingId)
  return Boolean(site && rental?.active && rental.occupied && productionReady(table, operations, site))
}

/** Whether a property runs: in order, with the staff that it needs, and owing nobody. */
function productionReady(table: CampaignTable, operations: PropertyOperationsState, site: PropertySite): boolean {
  const condition = table.holdings.find((holding) => holding.id === site.propertyId)?.property?.condition
  // Arrears on any estate schedule of this property stop its rent, whatever that schedule is for.
  const owes = parseFinance(table.journal.finance).rules.some(
    (rule) => rule.holdingId === site.propertyId && rule.estateOperation && rule.arrears > 0,
  )
  // Only these two conditions rule a property out; one with no condition recorded passes.
  const isUsable = site.enabled && condition !== 'repairs' && condition !== 'ruin'
  return isUsable && !owes && hasOperatingStaff(table, operations, site)
}

function hasOperatingStaff(
  { journal }: CampaignTable,
  { templates, staff }: PropertyOperationsState,
  { propertyId, templateKey, completedTemplates }: PropertySite,
): boolean {
  // Wage schedules are tied to staff by id alone: `estate-wage-` and the worker's id. Changing
  // that form elsewhere would let unpaid staff count as working.
  const unpaid = new Set(parseFinance(journal.finance).rules.flatMap((rule) => (rule.arrears > 0 ? rule.id : [])))
  const working = staff.filter(
    ({ id, propertyId: workplace, status }) =>
      workplace === propertyId && status === 'active' && !unpaid.has(`estate-wage-${id}`),
  )
  // Each requirement is checked by itself, not added up: if two templates ask for one and two
  // guards, two guards meet both. A key without a template asks for nobody.
  return [templateKey, ...completedTemplates]
    .flatMap((key) => templates.find((template) => template.key === key)?.staff ?? [])
    .filter(({ purpose }) => purpose === 'operation')
    .every(({ role, minimum }) => working.filter((member) => member.role === role).length >= minimum)
}
