/*
 * Checks and hands out the campaign's finances. The schema bounds each field by itself, and
 * assertAgreements then tests what no single field can show, such as ids shared between loans and
 * rules. A stored object passes through withKnownParts, the schema and those checks, in that
 * order; a missing section becomes one shared frozen state.
 */
import { deepFreeze } from '../../base/frozen.ts'
import { maxCopper } from '../../base/money/coins.ts'
import type { Reader } from '../../base/reader.ts'
import { must } from '../../base/refusal.ts'
import { remembered } from '../../base/remembered.ts'
import { z } from '../../base/schema.ts'
import { allDistinct, minuteOfDay } from '../fields.ts'
import { sectionReader, withKnownParts } from '../section-reader.ts'
import { downtimeReceiptSchema } from './downtime-receipt.ts'
import { financeLoanSchema } from './finance-loan.ts'
import { financeRuleSchema } from './finance-rule.ts'

export const mostFinanceRules = 1000

/** The campaign's clock, its loans and recurring agreements, and its downtime. Lists are settled in their order. */
export const financeSchema = z.strictObject({
  day: z.int().min(0).max(1_000_000_000).default(0),
  minuteOfDay: minuteOfDay.optional(),
  loans: z.array(financeLoanSchema).max(1000).default([]),
  rules: z.array(financeRuleSchema).max(mostFinanceRules).default([]),
  downtime: z.array(downtimeReceiptSchema).default([]),
})

export type FinanceState = z.infer<typeof financeSchema>

const readParts = sectionReader(financeSchema)

/**
 * Parts that the schema doesn't know must go first: strictObject would refuse a section that still
 * has an old key such as `bank`.
 */
const readStoredFinance = remembered((stored: object): FinanceState => {
  const finance = readParts(withKnownParts(financeSchema, stored))
  assertAgreements(finance)
  return finance
})

/** Finances to be written to: the campaign's first day, with nothing agreed. */
export function emptyFinance(): FinanceState {
  // New arrays at each call, so that writing to one state can't change another.
  return { day: 0, loans: [], rules: [], downtime: [] }
}

/**
 * Frozen because each reader of an absent section gets this same object.
 */
const noFinance = deepFreeze(emptyFinance())

/** The `finance` section of the journal; an absent one stands at the first day. */
export const parseFinance: Reader<FinanceState> = (value = noFinance) =>
  typeof value === 'object' && value !== null ? readStoredFinance(value) : readParts(value)

/**
 * Loans and rules share one set of ids, so a rule can't reuse a loan's.
 */
function assertAgreements({ loans, rules, downtime }: FinanceState): void {
  const agreements = [...loans, ...rules]
  must(allDistinct(agreements.map((agreement) => agreement.id)), 'Finance agreement IDs must be unique.')
  // Loans without a request add nothing to the list, so any number of them may exist.
  must(allDistinct(loans.flatMap((loan) => loan.sourceLoanId ?? [])), 'A loan request cannot be tracked twice.')
  must(allDistinct(downtime.map((receipt) => receipt.id)), 'Downtime receipt IDs must be unique.')
  const pending = downtime.filter((receipt) => receipt.status === 'pending')
  must(pending.length <= 1, 'Only one downtime preview may be pending.')
  for (const { principal, interest, due, purseId, lenderId } of loans) {
    // Each part may fit the coin limit while the sum doesn't. With 500 principal and no interest,
    // 500 may be due but not 501.
    must(principal + interest <= maxCopper && due <= principal + interest, 'Invalid debt balance.')
    must(purseId !== lenderId, 'Borrower and lender must be different accounts.')
  }
  // Six days carried of a seven-day period pass; seven would be a whole period that was never
  // settled.
  must(
    agreements.every((agreement) => agreement.carryDays < agreement.periodDays),
    'Carried days must be shorter than the finance period.',
  )
}
