import { derivedId } from '../../base/derived-id.ts'
import { cutText } from '../../base/text.ts'
import type { FinanceRule, FinanceRuleTerms } from '../../records/finance/finance-rule.ts'
import { mostFinanceRules } from '../../records/finance/finance-state.ts'
import { carriedOver } from '../finance/settle-loan.ts'
import type { EstateWork } from './estate-work.ts'
import { wageRuleId } from './operating-readiness.ts'

const longestName = 100

type Terms = Omit<FinanceRuleTerms, 'purseId' | 'holdingId'>

/**
 * Brings the schedules of wages, rent and upkeep in step with contracts, tenancies and owners. They stay when these end:
 * what is owed stays owed.
 */
export function syncEstateFinanceRules({ draft, operations, goods }: EstateWork): void {
  const rules = draft.journal.finance?.rules ?? []
  const known = new Map(rules.map((rule) => [rule.id, rule]))
  /** Rent and upkeep that came with a property to its new owner: they keep the id of the property that it was. */
  const inherited = (propertyId: string, { estateOperation }: Terms) =>
    estateOperation === 'wage'
      ? undefined
      : rules.find((rule) => rule.holdingId === propertyId && rule.estateOperation === estateOperation)
  const put = (propertyId: string, terms: Terms, isStarting: boolean): void => {
    const stored = known.get(terms.id) ?? inherited(propertyId, terms)
    const property = goods.find(propertyId)
    if (!property || terms.copper === 0) {
      if (stored?.active) stored.active = false
      return
    }
    const next = {
      ...terms,
      id: stored?.id ?? terms.id,
      name: cutText(terms.name, longestName),
      purseId: property.purseId,
      holdingId: propertyId,
    }
    if (stored) changeRule(stored, next)
    else if (isStarting) {
      if (rules.length >= mostFinanceRules) dropEndedWages(rules, operations.staff)
      rules.push({ ...next, carryDays: 0, arrears: 0 })
    }
  }

  for (const { id, propertyId, name, role, wageCopper, periodDays, status } of operations.staff) {
    const active = status === 'active'
    const terms = { id: wageRuleId(id), name: `${name}: ${role}`, copper: wageCopper, periodDays, active }
    // A hire that was only proposed owes nobody anything.
    put(propertyId, { ...terms, kind: 'expense', estateOperation: 'wage' }, active)
  }
  for (const { propertyId, occupied, active, incomeCopper, upkeepCopper, periodDays } of operations.rentals) {
    const schedule = (kind: 'income' | 'expense', what: string, copper: number) => {
      const ending = `: ${what}`
      const name = cutText(goods.find(propertyId)?.name ?? '', longestName - ending.length) + ending
      return { id: derivedId(`estate-${kind}-${propertyId}`), name, kind, copper, periodDays }
    }
    const [rent, upkeep] = [schedule('income', 'rent', incomeCopper), schedule('expense', 'upkeep', upkeepCopper)]
    put(propertyId, { ...rent, estateOperation: 'rent', active: active && occupied }, true)
    put(propertyId, { ...upkeep, estateOperation: 'upkeep', active }, true)
  }
}

function changeRule(stored: FinanceRule, terms: FinanceRuleTerms): void {
  const changed = Object.entries(terms).some(([field, value]) => stored[field as keyof FinanceRuleTerms] !== value)
  if (changed) Object.assign(stored, terms, carriedOver(stored, terms))
}

/** In a full list, the oldest wages make room that nobody earns any more and that are paid. */
function dropEndedWages(rules: FinanceRule[], staff: EstateWork['operations']['staff']): void {
  const employed = new Set(
    staff.flatMap(({ id, status }) => (status === 'dismissed' || status === 'denied' ? [] : wageRuleId(id))),
  )
  const oldest = rules.findIndex(
    ({ id, estateOperation, active, arrears }) =>
      estateOperation === 'wage' && !active && arrears === 0 && !employed.has(id),
  )
  if (oldest >= 0) rules.splice(oldest, 1)
}
