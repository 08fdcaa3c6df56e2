/*
 * Shows one finance loan as an article with its amounts and terms, and offers editing and repaying
 * as long as something is owed. LoanEntry looks up the borrower, the lender and the source request
 * in the campaign table, and passes the borrower's coins, turned into copper, to Repayment.
 * Repayment reads the typed text as copper, has splitLoanRepayment divide it between interest and
 * principal, and builds the repayment command from it. The typed text lives with the parent: it
 * comes in as amount and goes back through onType, so neither component keeps a copy.
 */
import { findById } from '#model/base/index-of-id.ts'
import { coinsToCopper, emptyCoins } from '#model/base/money/coins.ts'
import { formatCopper } from '#model/base/money/money-text.ts'
import { countOf } from '#model/base/text.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { FinanceLoan } from '#model/records/finance/finance-loan.ts'
import { splitLoanRepayment } from '#model/rules/finance/loan-repayment.ts'
import { FormMessages } from '#shell/form-messages.tsx'
import { loanAnchorId, loanRequestAnchorId } from '#shell/links/anchors.ts'
import { AppLink } from '#shell/links/app-link.tsx'
import { useCommandForm } from '#shell/use-command-form.ts'
import { Button } from '#ui/controls/button.tsx'
import { Disclosure } from '#ui/controls/disclosure.tsx'
import { CoinAmountField } from '#ui/money/coin-amount-field.tsx'
import { Worth } from '#ui/money/worth.tsx'
import { useAddressed } from '#ui/use-addressed.ts'
import { deskTexts } from './desk-head.tsx'

interface LoanEntryProps {
  loan: FinanceLoan
  table: CampaignTable
  /** Nothing is on its way, and no days wait for the DM. */
  isIdle: boolean
  /** The repayment, as it is typed. */
  amount: string
  /**
   * Gets the raw text on each change, and the empty string from the callback that Repayment hands
   * to send.
   */
  onType: (amount: string) => void
  onEdit: () => void
}

/** One loan of the campaign, with what is owed on it. */
export function LoanEntry({ loan, table, isIdle, amount, onType, onEdit }: LoanEntryProps) {
  const { id, name, purseId, lenderId, principal, interest, due, paid, sourceLoanId = '' } = loan
  const nameOf = (purse: string) => findById(table.purses, purse)?.name ?? 'Missing account'
  // The article carries this same id, so links to the anchor and useAddressed have to go on
  // sharing one value.
  const anchorId = loanAnchorId(id)
  useAddressed(anchorId)
  // Interest alone keeps a loan open: principal 0 with interest 40 still counts as owed. Once both
  // are 0, the edit button and the repayment form are gone.
  const isOwed = principal + interest > 0
  // The link to this request is drawn only if its purse is also the borrower of this loan. A
  // request that isn't found has no purse to match, so there is no link then.
  const request = findById(table.loans, sourceLoanId)
  return (
    <article id={anchorId} className="finance-entry" aria-label={name}>
      <div>
        <h4 className="name">{name}</h4>
        <p className="meta">
          {nameOf(purseId)} · Principal {formatCopper(principal)} · Interest {formatCopper(interest)} · Repaid{' '}
          {formatCopper(paid)} · <span className={due > 0 ? 'loss' : undefined}>Overdue {formatCopper(due)}</span>
        </p>
        <p className="meta">
          {termsText(loan)} · Lender: {lenderId ? nameOf(lenderId) : 'External / NPC lender'}
        </p>
        {request?.purseId === purseId && (
          <AppLink href={`/features/bank#${loanRequestAnchorId(request.id)}`} className="link">
            View original loan request
          </AppLink>
        )}
      </div>
      {isOwed ? <Worth copper={principal + interest} /> : <strong className="cash">Paid in full</strong>}
      {isOwed && (
        <Button variant="outline" disabled={!isIdle} onClick={onEdit}>
          Edit terms
        </Button>
      )}
      {isOwed && (
        <Disclosure variant="inline" summary="Record a repayment">
          <Repayment
            loan={loan}
            coins={coinsToCopper(findById(table.purses, purseId)?.coins ?? emptyCoins())}
            isIdle={isIdle}
            amount={amount}
            onType={onType}
          />
        </Disclosure>
      )}
    </article>
  )
}

function termsText({ rateBps, compound, periodDays, payment, carryDays }: FinanceLoan): string {
  // rateBps counts hundredths of a percent, so 250 reads as 2.5%.
  return `${rateBps / 100}% ${compound ? 'compound' : 'simple'} every ${countOf(periodDays, 'day')} · Installment ${formatCopper(payment)} · ${countOf(carryDays, 'day')} carried`
}

type RepaymentProps = Pick<LoanEntryProps, 'loan' | 'isIdle' | 'amount' | 'onType'> & {
  /** What the borrower has. */
  coins: number
}

function Repayment({ loan, coins, isIdle, amount, onType }: RepaymentProps) {
  const { isBusy, error, notice, send, hush } = useCommandForm(deskTexts)
  // Only digits count as an amount, with blanks around them allowed: "12" gives 12, while "1.5",
  // "-3" and an empty field give 0. Without the pattern, Number would let "1.5" and "1e3" through.
  const copper = /^\d+$/.test(amount.trim()) ? Number(amount) : 0
  // A falsy result disables the button, stops the submit and turns the status line into a hint. It
  // is worked out on each render, so it follows changes to the loan or the purse while an amount
  // stands in the field.
  const parts = splitLoanRepayment(copper, loan, coins)
  return (
    <form
      className="finance-repay"
      noValidate
      onSubmit={(event) => {
        // Keeps the browser from submitting the form itself, which would load the page anew.
        event.preventDefault()
        if (parts && isIdle)
          void send(
            () => ({ kind: 'finance-repay', loanId: loan.id, copper }),
            () => onType(''),
          )
      }}
    >
      <CoinAmountField
        label={`Repayment in copper for ${loan.name}`}
        value={amount}
        min={1}
        max={loan.principal + loan.interest}
        disabled={!isIdle || isBusy}
        onChange={(text) => {
          hush()
          onType(text)
        }}
      />
      {amount !== '' && (
        <p className="small" role="status">
          {parts
            ? `Interest first ${formatCopper(parts.towardInterest)} · Principal ${formatCopper(parts.towardPrincipal)} · Remaining debt ${formatCopper(parts.remainingDebt)}. The final operation checks available funds.`
            : 'Choose a whole-copper amount within available coins and outstanding debt. No money has moved.'}
        </p>
      )}
      <FormMessages error={error} notice={notice} />
      <Button type="submit" variant="secondary" className="justify-self-start" disabled={!parts || !isIdle || isBusy}>
        Record repayment
      </Button>
    </form>
  )
}
