import { formatCopper } from '#model/base/money/money-text.ts'
import type { EstateStaff } from '#model/records/estates/estate-staff.ts'

/** What a manager may do and spend; nothing for anybody else. */
export function managerTerms({ manager, duties, budgetSpentCopper, budgetCopper }: EstateStaff): string {
  if (!manager) return ''
  const budget = `${formatCopper(budgetSpentCopper)} / ${formatCopper(budgetCopper)}`
  return `Manager duties: ${duties.join(', ') || 'none'} · Budget ${budget}`
}
