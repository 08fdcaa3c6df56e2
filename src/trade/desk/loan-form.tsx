/*
 * Runs the sheet in which a loan is created, its terms are changed, or the debt of an earlier
 * request is recorded. Which of the three it is follows from loanId and requestId in the draft,
 * and decides the title, the locked fields and the command. Fields show terms derived from the
 * draft and write back through change, which merges into the draft that the caller holds. On
 * submit, build makes the command, and the callback given to form.send tells the outcome before
 * onSaved is called.
 */
import { maxCopper } from '#model/base/money/coins.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { type LoanTerms, loanTermsOf } from '#model/records/finance/finance-loan.ts'
import { tellOutcome } from '#ledger/run.ts'
import { accountsToChoose } from '#shell/accounts-to-choose.ts'
import type { Draft } from '#shell/drafts/use-draft.ts'
import type { CommandForm } from '#shell/use-command-form.ts'
import type { DeviceCommand } from '#storage/ops/run-command.ts'
import { Button } from '#ui/controls/button.tsx'
import { chosenOrOnly } from '#ui/controls/chosen-or-only.ts'
import { Form } from '#ui/controls/form.tsx'
import { inputsFor } from '#ui/controls/inputs-for.ts'
import { NumberField } from '#ui/controls/number-input.tsx'
import { SwitchRow } from '#ui/controls/switch-row.tsx'
import { TextField } from '#ui/controls/text-field.tsx'
import { RowSheet } from '#ui/lists/rows-with-sheet.tsx'
import { CoinAmountField } from '#ui/money/coin-amount-field.tsx'
import { GreatWorth } from '#ui/money/worth.tsx'
import { AccountSelect } from './account-select.tsx'
import { DeskFault, deskTexts } from './desk-head.tsx'

/** What the form holds: a new loan, one whose terms change, or a granted request whose debt isn't kept yet. */
export interface LoanDraft extends LoanTerms {
  /**
   * In copper. It stands apart from the terms and goes out only with finance-loan, so a change of
   * terms doesn't carry it.
   */
  principal: number
  /** The loan whose terms change; empty for none. */
  loanId: string
  /** The request that is kept from now on; empty for none. */
  requestId: string
}

/**
 * With loanId and requestId both empty, this draft makes the form one for a new loan. A rate of 0
 * means no interest, and a payment of 0 leaves repaying to be done by hand.
 */
export const blankLoan: LoanDraft = {
  name: '',
  purseId: '',
  lenderId: '',
  rateBps: 0,
  periodDays: 30,
  compound: false,
  payment: 0,
  principal: 1000,
  loanId: '',
  requestId: '',
}

interface LoanFormProps {
  table: CampaignTable
  /** The draft, and what it was made of. */
  edited: Draft<LoanDraft>
  form: CommandForm
  isIdle: boolean
  onSaved: () => void
  onCancel: () => void
}

export function LoanForm({ table, edited, form, isIdle, onSaved, onCancel }: LoanFormProps) {
  const purses = accountsToChoose(table)
  // base is what the draft was made of, and supplies the earlier terms when an edit is sent.
  // isClashing blocks sending altogether.
  const { draft, base, setDraft, isClashing } = edited
  const { loanId, requestId, principal } = draft
  // chosenOrOnly can settle on a purse that the draft doesn't name, so its id goes into the terms
  // that are shown and sent, while the draft itself stays as it is. If it finds none, the id from
  // the draft is kept.
  const terms = { ...loanTermsOf(draft), purseId: chosenOrOnly(purses, draft.purseId)?.id ?? draft.purseId }
  // Merges into the last draft, not into the one of this render, so that two changes made before
  // the next render both hold.
  const change = (changes: Partial<LoanDraft>) => {
    form.hush()
    setDraft((last) => ({ ...last, ...changes }))
  }
  // loanId is asked first, here and in build, so the title and the command agree even if both ids
  // were set.
  const [title, label] = loanId
    ? ['Edit loan terms', 'Save loan terms']
    : requestId
      ? ['Record existing debt', 'Record existing debt']
      : ['Create a campaign loan', 'Approve & fund loan']
  // Joined, the two ids are empty only if both are. If either is set, borrower and lender are
  // locked, and a cancel button takes the place of the large sum.
  const isOpenTerms = loanId + requestId !== ''
  // An edit sends the new terms with those it started from. The other two cases share
  // finance-loan; sourceLoanId is added only for a request, since spreading an empty string adds
  // nothing.
  const build = (): DeviceCommand =>
    loanId
      ? { kind: 'finance-terms', loanId, terms, before: loanTermsOf(base) }
      : { kind: 'finance-loan', terms, principal, ...(requestId && { sourceLoanId: requestId }) }
  // Principal and rate are wired by hand instead. The rate is shown in percent but kept in
  // hundredths of one, so 2.5 becomes 250. It is rounded because a product such as 0.07 * 100
  // comes out as 7.000000000000001.
  const { field, tick } = inputsFor(terms, change)
  return (
    <RowSheet title={title} onClose={onCancel}>
      <Form
        aria-label={title}
        className="desk-fields"
        onSend={() => {
          // Repeats two conditions of the submit button, so that a submit which doesn't come from
          // a click on it sends nothing either.
          if (!isIdle || isClashing) return
          void form.send(build, (outcome) => {
            // The sheet goes, and with it what it could tell.
            tellOutcome(outcome, deskTexts.done)
            onSaved()
          })
        }}
      >
        <fieldset disabled={!isIdle} className="desk-fields">
          <TextField label="Loan name" required maxLength={100} {...field('name')} />
          <AccountSelect label="Borrower" purses={purses} {...field('purseId')} disabled={isOpenTerms} />
          <AccountSelect
            label="Lender"
            none="External / NPC lender"
            // One that became the borrower stays in sight, since it has to be changed.
            purses={purses.filter(({ id }) => id !== terms.purseId || id === terms.lenderId)}
            {...field('lenderId')}
            disabled={isOpenTerms}
          />
          {!loanId && (
            <CoinAmountField
              label="Principal (cp)"
              min={1}
              max={maxCopper}
              value={principal}
              onChange={(copper) => change({ principal: copper })}
              disabled={requestId !== ''}
            />
          )}
          <div className="desk-pair">
            <NumberField
              label="Interest per period (%)"
              max={1000}
              step={0.01}
              value={terms.rateBps / 100}
              onChange={(percent) => change({ rateBps: Math.round(percent * 100) })}
            />
            <NumberField label="Period (in-game days)" min={1} max={3650} {...field('periodDays')} />
          </div>
          <CoinAmountField label="Scheduled repayment per period (cp)" max={maxCopper} {...field('payment')} />
          <SwitchRow label="Compound unpaid interest each period" {...tick('compound')} />
        </fieldset>
        <p className="small hint">
          Simple interest uses remaining principal. A zero installment requires manual repayment. Creating a new loan
          transfers its principal immediately; recording an earlier approved loan does not credit coins again. Inventory
          is never sold or seized automatically.
        </p>
        <div className="rows-foot">
          <DeskFault edited={edited} form={form} clash="These terms changed elsewhere, too. Nothing was saved." />
          {isOpenTerms ? (
            <Button variant="ghost" onClick={onCancel}>
              Cancel editing
            </Button>
          ) : (
            principal > 0 && <GreatWorth copper={principal} className="great--mid" />
          )}
          <Button type="submit" disabled={!isIdle || isClashing || purses.length === 0}>
            {label}
          </Button>
        </div>
      </Form>
    </RowSheet>
  )
}
