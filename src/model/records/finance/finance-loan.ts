import { z } from '../../base/schema.ts'
import { derivedId } from '../../base/derived-id.ts'
import { cutText } from '../../base/text.ts'
import { told } from '../who-reads.ts'
import { copper, id, periodDays } from '../fields.ts'
import { agreementName, carryDays, optionalId } from './finance-fields.ts'

/** What the DM sets for a loan. */
export const loanTermsSchema = z.object({
  name: agreementName,
  /** The borrower. */
  purseId: id,
  /** Empty: the money comes from outside the campaign's purses. */
  lenderId: optionalId,
  /** Interest per period, in hundredths of a percent. */
  rateBps: z.int().min(0).max(100_000),
  periodDays,
  /** Unpaid interest bears interest too. */
  compound: z.boolean(),
  /** The instalment per period; 0: it is repaid by hand only. */
  payment: copper,
})

export type LoanTerms = z.infer<typeof loanTermsSchema>

export function loanTermsOf(loan: LoanTerms): LoanTerms {
  const { name, purseId, lenderId, rateBps, periodDays, compound, payment } = loan
  return { name, purseId, lenderId, rateBps, periodDays, compound, payment }
}

/** A loan. Once nothing is owed it stays, and settlements pass over it. */
export const financeLoanSchema = loanTermsSchema.extend({
  id,
  /** The request to a bank that it came from. */
  sourceLoanId: id.optional(),
  principal: copper,
  interest: copper,
  /** Instalments that fell due and aren't paid yet. */
  due: copper,
  carryDays,
  /** Interest below a copper that the next period starts with, in ten-thousandths. */
  interestRemainder: z.int().min(0).max(9999),
  paid: copper,
  /** As the lender was called then: players' copies lack people whom they don't meet, and who died. */
  lenderName: told(z.string().optional()),
  /** What the DM let go. */
  writtenOff: told(copper.optional()),
})

export type FinanceLoan = z.infer<typeof financeLoanSchema>

/** The loan that keeps track of a request once it is approved. */
export function debtFromLoanRequest(request: {
  readonly id: string
  readonly purseId: string
  readonly copper: number
  readonly note: string
}): FinanceLoan {
  return {
    id: derivedId(`debt-${request.id}`),
    sourceLoanId: request.id,
    name: cutText(request.note, 100),
    purseId: request.purseId,
    lenderId: '',
    principal: request.copper,
    interest: 0,
    due: 0,
    carryDays: 0,
    interestRemainder: 0,
    paid: 0,
    rateBps: 0,
    periodDays: 30,
    compound: false,
    payment: 0,
  }
}
