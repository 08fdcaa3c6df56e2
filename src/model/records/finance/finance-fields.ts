import { maxCopper } from '../../base/money/coins.ts'
import { must } from '../../base/refusal.ts'
import { z } from '../../base/schema.ts'

/** Field types that loans, recurring agreements and downtime share. */

export const agreementName = z.string().trim().min(1).max(100)

/** The id of a purse or of goods; empty for none. */
export const optionalId = z.string().max(150).default('')

/** Days that already count towards the next period. */
export const carryDays = z.int().min(0).max(3649)

/** Every balance and running total of a settlement passes through here. */
export function checkFinanceAmount(amount: number): number {
  must(
    Number.isSafeInteger(amount) && amount >= 0 && amount <= maxCopper,
    'Finance amount exceeds the supported coin limit.',
  )
  return amount
}
