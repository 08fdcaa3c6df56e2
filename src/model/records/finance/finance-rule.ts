import { z } from '../../base/schema.ts'
import { copper, id, periodDays } from '../fields.ts'
import { agreementName, carryDays, optionalId } from './finance-fields.ts'

/** What the DM sets for an income or expense that repeats. */
export const financeRuleTermsSchema = z.object({
  /** It follows a tenancy or a staff contract, and is never edited by itself. */
  estateOperation: z.enum(['rent', 'wage', 'upkeep']).optional(),
  /** A property's plan wrote it. */
  propertyManaged: z.boolean().optional(),
  id,
  name: agreementName,
  purseId: id,
  kind: z.enum(['income', 'expense']),
  copper: copper.min(1),
  periodDays,
  /** What the purse must own for as long as the rule is active. */
  holdingId: optionalId,
  active: z.boolean(),
})

export type FinanceRuleTerms = z.infer<typeof financeRuleTermsSchema>

export const financeRuleSchema = financeRuleTermsSchema.extend({
  carryDays,
  /** Expenses that fell due and could not be paid. */
  arrears: copper,
})

export type FinanceRule = z.infer<typeof financeRuleSchema>

export const ruleTermsOf = ({ carryDays: _, arrears: _arrears, ...terms }: FinanceRule): FinanceRuleTerms => terms
