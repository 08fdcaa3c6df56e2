import { useState } from 'react'
import { findById } from '#model/base/index-of-id.ts'
import { formatCopper } from '#model/base/money/money-text.ts'
import { sameParts } from '#model/base/same-parts.ts'
import { cutText } from '#model/base/text.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { FinanceLoan } from '#model/records/finance/finance-loan.ts'
import { parseFinance } from '#model/records/finance/finance-state.ts'
import type { LoanRecord } from '#model/records/lists/loan-record.ts'
import { hasPendingDowntime } from '#model/rules/finance/pending-downtime.ts'
import { bankProviderForLoan, bankTermsFor } from '#model/rules/services/bank-loans.ts'
import { askConfirm } from '#platform/dialogs.ts'
import { useDraftGuard } from '#shell/drafts/use-draft-guard.ts'
import { FinanceReadinessNotice } from '#shell/finance-readiness-notice.tsx'
import { useCommandForm } from '#shell/use-command-form.ts'
import { Button } from '#ui/controls/button.tsx'
import { DeskBlock, deskSubject, deskTexts } from './desk-head.tsx'
import { FormBeside } from './form-beside.tsx'
import { blankLoan, type LoanDraft, LoanForm } from './loan-form.tsx'
import { LoanEntry } from './loan-entry.tsx'

const termsQuestion = 'Discard unsaved loan terms?'

const isSameDraft = (a: LoanDraft, b: LoanDraft) => a.principal === b.principal && sameParts(a.terms, b.terms)

/** Grants loans, follows them and takes what is paid back. */
export function LoanDesk({ table }: { table: CampaignTable }) {
  const { loans } = parseFinance(table.journal.finance)
  const isPending = hasPendingDowntime(table)
  const form = useCommandForm(deskTexts)
  const [saved, setSaved] = useState(blankLoan)
  const [draft, setDraft] = useState(saved)
  const [repayments, setRepayments] = useState<Readonly<Record<string, string>>>({})
  const isDirty = !isSameDraft(draft, saved)
  useDraftGuard(isDirty || Object.values(repayments).some((text) => text !== ''), deskSubject)

  const load = (next: LoanDraft) => {
    setSaved(next)
    setDraft(next)
    form.hush()
  }
  const open = async (next: LoanDraft, reason?: string) => {
    const body = reason === undefined ? {} : { body: reason }
    if (isDirty && !(await askConfirm({ title: termsQuestion, tone: 'discard', ...body }))) return
    load(next)
  }
  const edit = ({ id: loanId, principal, ...loan }: FinanceLoan) => {
    const { name, purseId, lenderId, rateBps, periodDays, compound, payment } = loan
    const terms = { name, purseId, lenderId, rateBps, periodDays, compound, payment }
    void open({ terms, principal, loanId, requestId: '' }, 'You are about to edit another loan.')
  }
  const trackExistingDebt = ({ id: requestId, note, copper, purseId }: LoanRecord) => {
    const terms = { ...blankLoan.terms, ...bankTermsFor(table, note), name: cutText(note, 100), purseId }
    void open({ terms, principal: copper, loanId: '', requestId }, 'You are about to record this existing debt.')
  }
  const isIdle = !form.isBusy && !isPending
  const owed = loans.filter(({ principal, interest }) => principal + interest > 0).length
  return (
    <DeskBlock title="Loans & repayments" table={table} className="finance">
      <FinanceReadinessNotice pendingDowntime={isPending} />
      <div className="finance-parts">
        <section aria-label={`${owed} outstanding`} className="finance-list">
          <h3 className="caps">Loans · {owed} outstanding</h3>
          {loans.length === 0 && (
            <p className="hint py-3">Nothing is lent. Loans that you grant stand here with what is still owed.</p>
          )}
          {loans.map((loan) => (
            <LoanEntry
              key={loan.id}
              loan={loan}
              table={table}
              isIdle={isIdle}
              amount={repayments[loan.id] ?? ''}
              onType={(text) => setRepayments((last) => ({ ...last, [loan.id]: text }))}
              onEdit={() => edit(loan)}
            />
          ))}
          <UntrackedLoans table={table} isIdle={isIdle} onTrack={trackExistingDebt} />
        </section>
        <FormBeside label="Create a campaign loan" loaded={draft.loanId || draft.requestId}>
          <LoanForm
            table={table}
            draft={draft}
            form={form}
            isIdle={isIdle}
            onChange={setDraft}
            onSaved={() => load(blankLoan)}
            onCancel={() => void open(blankLoan)}
          />
        </FormBeside>
      </div>
    </DeskBlock>
  )
}

interface UntrackedLoansProps {
  table: CampaignTable
  isIdle: boolean
  onTrack: (request: LoanRecord) => void
}

/** Loans that were granted before debts were kept. */
function UntrackedLoans({ table, isIdle, onTrack }: UntrackedLoansProps) {
  const { loans } = parseFinance(table.journal.finance)
  const untracked = table.loans.filter(
    ({ id, status, purseId }) =>
      status === 'approved' &&
      findById(table.purses, purseId) &&
      loans.every(({ sourceLoanId }) => sourceLoanId !== id),
  )
  return untracked.map((request) => {
    const bank = bankProviderForLoan(table, request.note)
    return (
      <div key={request.id} className="finance-entry">
        <p>
          Earlier approved loan: {request.note} · {formatCopper(request.copper)}
          {bank?.link?.loan && ` · names ${bank.name}: its terms fill the form`}
        </p>
        <Button variant="secondary" className="justify-self-start" disabled={!isIdle} onClick={() => onTrack(request)}>
          Track existing debt (no new coins)
        </Button>
      </div>
    )
  })
}
