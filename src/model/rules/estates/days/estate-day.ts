import { must } from '../../../base/refusal.ts'
import type { EstateStaff } from '../../../records/estates/estate-staff.ts'
import type { PropertyOperationsQuote } from '../../../records/estates/property-operations-quote.ts'
import type { PropertySite } from '../../../records/estates/property-site.ts'
import type { EstateWork } from '../estate-work.ts'
import { isUnpaid, staffMinimumMet } from '../operating-readiness.ts'

/** Hours of an evening, during which properties go on. */
export interface EveningHours {
  minutes: number
  /** Characters work on projects meanwhile, too. */
  allowDowntime: boolean
  /** Names what is written of these hours. */
  receiptId: string
}

export type EstateNotice = PropertyOperationsQuote['notices'][number] & {
  /** How a ship fares, which each day tells anew. */
  isProgress?: true
}

/** One day at the campaign's properties, or some hours of it. */
export interface EstateDay extends EstateWork {
  readonly evening: EveningHours | undefined
  /** Whether a purse is at a property, or without one the party. */
  readonly isAt: (propertyId: string, purseId?: string) => boolean
  readonly notices: EstateNotice[]
  /** The days that characters gave to projects, with fractions. */
  readonly workDays: Map<string, number>
  /** By ship, and by what holds it up. */
  readonly shipReports: Map<string, ShipReport>
}

/** What the DM reads of a ship over some days. */
export interface ShipReport {
  notice: EstateNotice
  paid: number
  /** The last that was said of its voyage. */
  news: string
}

export const rulesOf = ({ draft }: EstateWork) => draft.journal.finance?.rules ?? []

export function siteOf({ operations }: EstateWork, propertyId: string): PropertySite | undefined {
  return operations.sites.find((site) => site.propertyId === propertyId)
}

/** Who acts for a property's owner in something, if anybody may and is paid. */
export function managerFor(
  today: EstateDay,
  propertyId: string,
  duty: EstateStaff['duties'][number],
): EstateStaff | undefined {
  return today.operations.staff.find(
    (member) => member.propertyId === propertyId && isActingManager(today, member) && member.duties.includes(duty),
  )
}

export function isActingManager(today: EstateDay, { id, manager, status }: EstateStaff): boolean {
  return manager && status === 'active' && !isUnpaid(rulesOf(today), id)
}

/** Whether a property has the staff to run while nobody of the party is there. */
export function runsByItself(today: EstateDay, site: PropertySite): boolean {
  return staffMinimumMet(today.operations, rulesOf(today), site, 'automation')
}

/** Refuses what a manager may not spend any more in this period. */
export function assertWithinBudget(manager: EstateStaff, day: number, copper: number, sentence: string): void {
  const periods = Math.floor((day - manager.budgetStartDay) / manager.budgetPeriodDays)
  if (periods > 0) {
    manager.budgetStartDay += periods * manager.budgetPeriodDays
    manager.budgetSpentCopper = 0
  }
  must(copper === 0 || manager.budgetSpentCopper + copper <= manager.budgetCopper, sentence)
}
