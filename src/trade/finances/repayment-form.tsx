/*
 * Lets a borrower pay back part or all of one loan, counted in copper. The amount lives in a draft
 * kept per loan, and each render passes it through `splitLoanRepayment`. The split it returns
 * decides whether the preview shows, whether the button is enabled and whether a send goes out. A
 * successful payment drops the draft and renews the command id.
 */
import { clsx } from 'clsx'
import { useCommandId } from '#ledger/use-command-id.ts'
import { formatCopper } from '#model/base/money/money-text.ts'
import type { FinanceLoan } from '#model/records/finance/finance-loan.ts'
import { splitLoanRepayment } from '#model/rules/finance/loan-repayment.ts'
import { DraftNotice } from '#shell/drafts/draft-notice.tsx'
import { useDraft } from '#shell/drafts/use-draft.ts'
import { useCommandForm } from '#shell/use-command-form.ts'
import { Button } from '#ui/controls/button.tsx'
import { Form } from '#ui/controls/form.tsx'
import { ErrorLine } from '#ui/messages/error-line.tsx'
import { CoinAmountField } from '#ui/money/coin-amount-field.tsx'
import { GreatWorth } from '#ui/money/worth.tsx'

interface RepaymentFormProps {
  loan: FinanceLoan
  /** What the borrower has. */
  coins: number
  locked: boolean
}

/** Pays back as much of a loan as its borrower likes. */
export function RepaymentForm({ loan, coins, locked }: RepaymentFormProps) {
  const { id: loanId, principal, interest, due, paid } = loan
  // Interest counts towards the debt: a principal of 1000 and interest of 50 make 1050, which is
  // both the field's maximum and what the second fill button asks for.
  const debt = principal + interest
  const edit = useDraft<{ amount?: number | undefined }>({
    form: `repayment/${loanId}`,
    subject: 'repayment',
    blank: () => ({}),
  })
  const { amount } = edit.draft
  const { commandId, renew } = useCommandId(String(amount))
  const { isBusy, error, notice, send, hush } = useCommandForm({
    done: 'Repayment recorded.',
    failed: 'Repayment failed.',
  })
  // An empty field is split as 0, while `amount` itself stays undefined so that the status line
  // can tell "nothing entered" from a number.
  const copper = amount ?? 0
  const parts = splitLoanRepayment(copper, loan, coins)
  const isIdle = !isBusy && !locked
  const fill = (wanted: number) => {
    hush()
    // Capped by the purse: with a debt of 500 and 300 coins, 300 is filled in.
    edit.change({ amount: Math.min(wanted, coins) })
  }
  // The command carries `paid` as this render saw it, beside the amount. Draft and id are dealt
  // with in the second callback, not before sending, so a refused payment keeps what was entered.
  const pay = () =>
    send(
      () => ({ kind: 'bank-repay', id: commandId, loanId, copper, paid }),
      () => {
        edit.discard()
        renew()
      },
    )
  return (
    <Form className="repay" noValidate onSend={() => parts && isIdle && pay()}>
      <CoinAmountField
        label="Repayment in copper"
        nullable
        value={amount}
        onChange={(next) => {
          hush()
          edit.change({ amount: next })
        }}
        min={1}
        max={debt}
        disabled={!isIdle}
      />
      <div className="repay-fills">
        <Button variant="secondary" disabled={!isIdle || coins === 0 || due === 0} onClick={() => fill(due)}>
          Pay overdue amount
        </Button>
        <Button variant="secondary" disabled={!isIdle || coins === 0} onClick={() => fill(debt)}>
          Pay remaining debt
        </Button>
      </div>
      <p className="say" role="status">
        {parts
          ? `Preview: ${formatCopper(parts.towardInterest)} interest + ${formatCopper(parts.towardPrincipal)} principal. Remaining debt ${formatCopper(parts.remainingDebt)}; available coins afterward ${formatCopper(parts.remainingCoins)}.`
          : notice && amount === undefined
            ? notice
            : 'Choose a whole-copper amount within available coins and outstanding debt. No money has moved.'}
      </p>
      <div className={clsx('repay-foot', parts && 'is-ready')}>
        <DraftNotice of={edit} />
        <ErrorLine>{error}</ErrorLine>
        <GreatWorth copper={parts ? copper : 0} className="great--mid" />
        <Button type="submit" variant={parts ? 'primary' : 'secondary'} disabled={!parts || !isIdle}>
          Make repayment
        </Button>
      </div>
    </Form>
  )
}
