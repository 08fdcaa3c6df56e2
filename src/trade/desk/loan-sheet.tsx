/*
 * Shows one finance loan in a sheet: its sums, its terms, and either the repayment form or the
 * closing words from loanEnd once nothing is owed. LoanSheet finds the borrower's purse and hands
 * its coins, as copper, to Repayment, which has splitLoanRepayment check and divide the amount
 * before it can be sent. The amount belongs to the parent and travels through amount and onType.
 * While no amount above 0 is entered, the place of the large sum is taken by WriteOff for the
 * whole debt.
 */
import { removedPurse } from '#model/records/characters/purse.ts'
import { findById } from '#model/base/index-of-id.ts'
import { coinsToCopper, emptyCoins } from '#model/base/money/coins.ts'
import { formatCopper } from '#model/base/money/money-text.ts'
import { countOf, periodText } from '#model/base/text.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { FinanceLoan } from '#model/records/finance/finance-loan.ts'
import { loanEnd, splitLoanRepayment } from '#model/rules/finance/loan-repayment.ts'
import { FormMessages } from '#shell/form-messages.tsx'
import { loanRequestAnchorId } from '#shell/links/anchors.ts'
import { TextLink } from '#shell/links/text-link.tsx'
import { useCommandForm } from '#shell/use-command-form.ts'
import { Button } from '#ui/controls/button.tsx'
import { Form } from '#ui/controls/form.tsx'
import { LinkButton } from '#ui/controls/text-button.tsx'
import { AccountPicture } from '#ui/icons/account-picture.tsx'
import { RowSheet } from '#ui/lists/rows-with-sheet.tsx'
import { CoinAmountField } from '#ui/money/coin-amount-field.tsx'
import { GreatWorth } from '#ui/money/worth.tsx'
import { MoneySums } from '../finances/money-sums.tsx'
import { deskTexts } from './desk-head.tsx'
import { WriteOff } from './write-off.tsx'

interface LoanSheetProps {
  loan: FinanceLoan
  table: CampaignTable
  /** Nothing is on its way, and no days wait for the DM. */
  isIdle: boolean
  /** The repayment, as it is typed. */
  amount: number | undefined
  /**
   * undefined stands for an emptied field, which is not the same as a typed 0: only undefined
   * hides the status line.
   */
  onType: (amount: number | undefined) => void
  onEdit: () => void
  onClose: () => void
}

/** One loan of the campaign: its terms, what is owed on it, and what is paid back. */
export function LoanSheet({ loan, table, isIdle, amount, onType, onEdit, onClose }: LoanSheetProps) {
  const { name, purseId, lenderId, principal, interest, due, paid, sourceLoanId = '' } = loan
  const nameOf = (purse: string) => findById(table.purses, purse)?.name ?? removedPurse
  // Stays undefined if the purse is no longer in the table. The sheet still opens then, with the
  // name from removedPurse and a borrower who counts as having no coins.
  const borrower = findById(table.purses, purseId)
  // Linked only if the request was made for the same purse that borrows here.
  const request = findById(table.loans, sourceLoanId)
  // The sum is also the Outstanding line. Overdue is listed beside it and not added: principal
  // 900, interest 50 and due 200 show 950 outstanding and 200 overdue.
  const isOwed = principal + interest > 0
  return (
    <RowSheet
      title={name}
      picture={<AccountPicture account={borrower} />}
      about={`${nameOf(purseId)} · Lender: ${lenderId ? nameOf(lenderId) : 'External / NPC lender'}`}
      onClose={onClose}
    >
      <MoneySums
        sums={[
          { label: 'Principal', copper: principal },
          { label: 'Interest', copper: interest },
          { label: 'Outstanding', copper: principal + interest, className: 'total summed' },
          ...(due > 0 ? [{ label: 'Overdue', copper: due, className: 'loss' }] : []),
          ...(paid > 0 ? [{ label: 'Repaid', copper: paid }] : []),
        ]}
      />
      <p className="small hint">{termsText(loan)}</p>
      {(isOwed || request?.purseId === purseId) && (
        <div className="flex flex-wrap gap-x-5">
          {isOwed && (
            <LinkButton disabled={!isIdle} onClick={onEdit}>
              Edit terms
            </LinkButton>
          )}
          {request?.purseId === purseId && (
            <TextLink href={`/features/bank#${loanRequestAnchorId(request.id)}`}>View original loan request</TextLink>
          )}
        </div>
      )}
      {isOwed ? (
        <Repayment
          loan={loan}
          coins={coinsToCopper(borrower?.coins ?? emptyCoins())}
          isIdle={isIdle}
          amount={amount}
          onType={onType}
        />
      ) : (
        <strong>{loanEnd(loan)}</strong>
      )}
    </RowSheet>
  )
}

function termsText({ rateBps, compound, periodDays, payment, carryDays }: FinanceLoan): string {
  // The rate is kept in hundredths of a percent, so 1250 is shown as 12.5%.
  return `${rateBps / 100}% ${compound ? 'compound' : 'simple'} every ${periodText(periodDays)} · Installment ${formatCopper(payment)} · ${countOf(carryDays, 'day')} carried`
}

type RepaymentProps = Pick<LoanSheetProps, 'loan' | 'isIdle' | 'amount' | 'onType'> & {
  /** What the borrower has. */
  coins: number
}

function Repayment({ loan, coins, isIdle, amount, onType }: RepaymentProps) {
  // isBusy belongs to this form alone, unlike isIdle, which comes from outside. The field, the
  // button and WriteOff each need both to allow them, so a write-off can't be started while this
  // repayment is being sent.
  const { isBusy, error, notice, send, hush } = useCommandForm(deskTexts)
  // An empty field counts as 0 for the split and for the choice between the large sum and
  // WriteOff.
  const copper = amount ?? 0
  // Nothing is sent while this is falsy. Otherwise its parts fill the preview, and the command
  // carries just the copper, not the split, along with loan.paid, the total repaid as this sheet
  // knows it.
  const parts = splitLoanRepayment(copper, loan, coins)
  return (
    <Form
      className="desk-fields"
      noValidate
      onSend={() =>
        parts &&
        isIdle &&
        send(
          () => ({ kind: 'finance-repay', loanId: loan.id, copper, paid: loan.paid }),
          () => onType(undefined),
        )
      }
    >
      <CoinAmountField
        label={`Repayment in copper for ${loan.name}`}
        nullable
        value={amount}
        min={1}
        max={loan.principal + loan.interest}
        disabled={!isIdle || isBusy}
        onChange={(next) => {
          // Called before the new amount is passed on. The hook that supplies it also supplies the
          // error and the notice below the field.
          hush()
          onType(next)
        }}
      />
      {amount !== undefined && (
        <p ref={showWhole} className="say desk-outcome" role="status">
          {parts
            ? `Interest first ${formatCopper(parts.towardInterest)} · Principal ${formatCopper(parts.towardPrincipal)} · Remaining debt ${formatCopper(parts.remainingDebt)}. The final operation checks available funds.`
            : 'Choose a whole-copper amount within available coins and outstanding debt. No money has moved.'}
        </p>
      )}
      <FormMessages error={error} notice={notice} />
      <div className="rows-foot">
        {copper > 0 ? (
          <GreatWorth copper={copper} className="great--mid" />
        ) : (
          <WriteOff agreementId={loan.id} copper={loan.principal + loan.interest} isIdle={isIdle && !isBusy} />
        )}
        <Button type="submit" disabled={!parts || !isIdle || isBusy}>
          Record repayment
        </Button>
      </div>
    </Form>
  )
}

/** On a phone it would appear behind the button. */
function showWhole(text: HTMLElement | null): void {
  // React calls this with the element when the line appears and with null when it goes, hence the
  // optional call. As the function stands outside the component, it is the same on each render, so
  // typing on doesn't scroll again. With "nearest", a line that is already in full view doesn't
  // move the page.
  text?.scrollIntoView({ block: 'nearest' })
}
