import { must } from '../../base/refusal.ts'
import { cutText } from '../../base/text.ts'
import type { FinanceRule, FinanceRuleTerms } from '../../records/finance/finance-rule.ts'
import type { EstateWork } from './estate-work.ts'
import { wageRuleId } from './operating-readiness.ts'

type Terms = Omit<FinanceRuleTerms, 'name' | 'purseId' | 'holdingId'> & { name: string }

/**
 * Brings the schedules of wages, rent and upkeep in step with contracts, tenancies and owners. None ever goes: what is
 * owed stays owed.
 */
export function syncEstateFinanceRules({ draft, operations, goods }: EstateWork, { mayRefuse = true } = {}): void {
  const rules = new Map(draft.journal.finance?.rules.map((rule) => [rule.id, rule]))
  const put = (propertyId: string, terms: Terms, isStarting: boolean): void => {
    const stored = rules.get(terms.id)
    const property = goods.find(propertyId)
    if (!property || terms.copper === 0) {
      if (stored?.active) stored.active = false
      return
    }
    if (!stored && !isStarting) return
    const next = { ...terms, name: cutText(terms.name, 100), purseId: property.purseId, holdingId: propertyId }
    if (stored) changeRule(stored, next, mayRefuse)
    else draft.journal.finance?.rules.push({ ...next, carryDays: 0, arrears: 0 })
  }

  for (const { id, propertyId, name, role, wageCopper, periodDays, status } of operations.staff) {
    const active = status === 'active'
    const terms = { id: wageRuleId(id), name: `${name}: ${role}`, copper: wageCopper, periodDays, active }
    // A hire that was only proposed owes nobody anything.
    put(propertyId, { ...terms, kind: 'expense', estateOperation: 'wage' }, active)
  }
  for (const { propertyId, occupied, active, incomeCopper, upkeepCopper, periodDays } of operations.rentals) {
    const name = goods.find(propertyId)?.name ?? ''
    const rent = { id: `estate-income-${propertyId}`, name: `${name}: rent`, copper: incomeCopper, periodDays }
    const upkeep = { id: `estate-expense-${propertyId}`, name: `${name}: upkeep`, copper: upkeepCopper, periodDays }
    put(propertyId, { ...rent, kind: 'income', estateOperation: 'rent', active: active && occupied }, true)
    put(propertyId, { ...upkeep, kind: 'expense', estateOperation: 'upkeep', active }, true)
  }
}

/** A period that has begun keeps its length. Passing days wait for its end; whoever changes terms is told. */
function changeRule(stored: FinanceRule, terms: FinanceRuleTerms, mayRefuse: boolean): void {
  const isBegun = stored.periodDays !== terms.periodDays && stored.carryDays > 0
  must(!isBegun || !mayRefuse, 'Finish the current wage or rental period before changing its length.')
  const next = isBegun ? { ...terms, periodDays: stored.periodDays } : terms
  const changed = Object.entries(next).some(([field, value]) => stored[field as keyof FinanceRuleTerms] !== value)
  if (changed) Object.assign(stored, next)
}
