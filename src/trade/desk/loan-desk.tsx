/*
 * Lists the campaign's loans, unfolds one sheet at a time, and lets the DM grant or edit loans,
 * take repayments and record earlier approved requests as debts. What begun holds decides which
 * form was started, the draft built on it keeps what is typed, and openId says what is unfolded.
 * The form appears only where draft and openId name the same subject, so it can wait unseen while
 * another loan is looked at. Replacing a draft goes through open or close, which ask first if
 * terms are unsaved, and only then load the next one.
 */
import { removedPurse } from '#model/records/characters/purse.ts'
import { useLocation } from '@tanstack/react-router'
import { Plus } from 'lucide-react'
import { Fragment, useId, useState } from 'react'
import { findById } from '#model/base/index-of-id.ts'
import { formatCopper } from '#model/base/money/money-text.ts'
import { countOf, cutText } from '#model/base/text.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { type FinanceLoan, loanTermsOf } from '#model/records/finance/finance-loan.ts'
import { parseFinance } from '#model/records/finance/finance-state.ts'
import type { LoanRecord } from '#model/records/lists/loan-record.ts'
import { loanEnd } from '#model/rules/finance/loan-repayment.ts'
import { hasPendingDowntime } from '#model/rules/finance/pending-downtime.ts'
import { bankProviderForLoan, bankTermsFor } from '#model/rules/services/bank-loans.ts'
import { askConfirm } from '#platform/dialogs.ts'
import { useChanged } from '#platform/use-changed.ts'
import { useDraft } from '#shell/drafts/use-draft.ts'
import { loanAnchorId } from '#shell/links/anchors.ts'
import { useCommandForm } from '#shell/use-command-form.ts'
import { Button } from '#ui/controls/button.tsx'
import { FoldButton } from '#ui/controls/fold-button.tsx'
import { AccountPicture } from '#ui/icons/account-picture.tsx'
import { FigureUnits } from '#ui/lists/figure-table.tsx'
import { RowsWithSheet, SheetRow } from '#ui/lists/rows-with-sheet.tsx'
import { columnsFor, Worth } from '#ui/money/worth.tsx'
import { useAddressed } from '#ui/use-addressed.ts'
import { AwaitingApproval, deskAnchor, deskSubject, deskTexts } from './desk-head.tsx'
import { blankLoan, type LoanDraft, LoanForm } from './loan-form.tsx'
import { LoanSheet } from './loan-sheet.tsx'

const termsQuestion = 'Discard unsaved loan terms?'

/**
 * Takes the place of an id for a loan that has none yet, both in openId and in the name its draft
 * is kept under.
 */
const newLoan = 'new'
/** What the form stands for in the list: a loan, a request, or none of them yet. */
const subjectOf = ({ loanId, requestId }: LoanDraft) => loanId || requestId || newLoan

/**
 * With loanId filled, subjectOf names the loan itself, so the form opens in that loan's row. The
 * request stays empty, as the debt is already being followed.
 */
const draftOf = (loan: FinanceLoan): LoanDraft => ({
  ...loanTermsOf(loan),
  principal: loan.principal,
  loanId: loan.id,
  requestId: '',
})

/**
 * Interest counts too: with the principal down to 0 and 5 copper of interest left, the loan is
 * still owed.
 */
const isOwed = ({ principal, interest }: FinanceLoan) => principal + interest > 0

/** Grants loans, follows them and takes what is paid back. */
export function LoanDesk({ table }: { table: CampaignTable }) {
  const { loans } = parseFinance(table.journal.finance)
  const isPending = hasPendingDowntime(table)
  const form = useCommandForm(deskTexts)
  const [begun, setBegun] = useState(blankLoan)
  // Looked up on each render, so the draft is compared with the loan as it is now. A new loan or a
  // request finds nothing here and starts from begun instead.
  const stored = findById(loans, begun.loanId)
  const edited = useDraft({
    form: `loan/${subjectOf(begun)}`,
    subject: deskSubject,
    stored: stored && draftOf(stored),
    blank: () => begun,
  })
  const { draft, isDirty } = edited
  // One draft holds the amounts for all loans under their ids, so what was typed for one is still
  // there after looking at another.
  const repayments = useDraft<Partial<Record<string, number>>>({
    form: 'repayments',
    subject: deskSubject,
    blank: () => ({}),
  })
  /** The loan, the request or the new loan whose sheet is open. A draft waits while another one is looked at. */
  const [openId, setOpenId] = useState('')
  const [showsPaid, setShowsPaid] = useState(false)
  useAddressed(deskAnchor)
  const titleId = useId()

  const hash = useLocation({ select: (location) => location.hash })
  const linked = loans.find(({ id }) => loanAnchorId(id) === hash)
  const timesLinked = useAddressed(linked && hash)
  // What useAddressed returns is part of the value, so that when it changes, the same loan opens
  // again even if its sheet was closed in the meantime.
  const link = linked && `${linked.id} ${timesLinked}`
  // The hook has to stand first: behind linked it would be skipped in some renders. Setting the
  // state while rendering makes React render again before anything is shown.
  if (useChanged(link, null) && linked) {
    setOpenId(linked.id)
    // Being open already keeps a repaid loan in sight; unfolding the others as well keeps its row
    // there once its sheet is closed.
    if (!isOwed(linked)) setShowsPaid(true)
  }

  // Drops what was typed without asking, so the callers have to ask before. The next render then
  // uses the new subject's name for the draft, and the shared command form is hushed for it.
  const load = (next: LoanDraft) => {
    edited.discard()
    setBegun(next)
    form.hush()
  }
  // Without unsaved terms there is no question. If the question is declined, both the draft and
  // the open sheet stay as they are.
  const open = async (next: LoanDraft, reason?: string) => {
    const body = reason === undefined ? {} : { body: reason }
    if (isDirty && !(await askConfirm({ title: termsQuestion, tone: 'discard', ...body }))) return
    load(next)
    setOpenId(subjectOf(next))
  }
  const close = async () => {
    if (isDirty && !(await askConfirm({ title: termsQuestion, tone: 'discard' }))) return
    leaveForm()
  }
  /** Back to the loan that was edited, if there is one. */
  const leaveForm = () => {
    // Reads the draft of this render, before it is replaced. An edited loan goes back to its
    // sheet, whereas a new loan or a request has no loanId, which closes the form altogether.
    setOpenId(draft.loanId)
    load(blankLoan)
  }
  const edit = (loan: FinanceLoan) => {
    void open(draftOf(loan), 'You are about to edit another loan.')
  }
  // The order of the parts matters: the bank's terms replace the blank ones, and the request's own
  // name, purse and amount come after them and win. The name is the note, cut to 100 characters.
  // The requestId makes the form open under that request.
  const trackExistingDebt = ({ id: requestId, note, copper, purseId }: LoanRecord) => {
    const terms = { ...bankTermsFor(table, note), name: cutText(note, 100), purseId }
    void open({ ...blankLoan, ...terms, principal: copper, requestId }, 'You are about to record this existing debt.')
  }
  const create = () => {
    // If a new loan is already begun, it is only unfolded again with all that was typed. Loading a
    // blank one would throw that away.
    if (subjectOf(draft) === newLoan) setOpenId(newLoan)
    else void open(blankLoan)
  }

  // Days that wait for approval lock the forms, the sheets and the tracking buttons in the same
  // way as a command under way.
  const isIdle = !form.isBusy && !isPending
  const owed = loans.filter(isOwed)
  const paid = loans.filter((loan) => !isOwed(loan))
  // Gives false for any other subject, which lets a row fall back to its sheet. With loan A open
  // and a draft for loan B, A shows its sheet, and B shows the form again once it is chosen.
  const formFor = (subject: string) =>
    subject === openId &&
    subject === subjectOf(draft) && (
      <LoanForm
        key={`form ${subject}`}
        table={table}
        edited={edited}
        form={form}
        isIdle={isIdle}
        onSaved={leaveForm}
        onCancel={() => void close()}
      />
    )
  // Choosing the open row folds it up. That only changes openId, so a begun draft isn't lost and
  // nothing needs asking.
  const row = (loan: FinanceLoan) => (
    <Fragment key={loan.id}>
      <LoanRow
        loan={loan}
        table={table}
        isChosen={loan.id === openId}
        onChoose={() => setOpenId(loan.id === openId ? '' : loan.id)}
      />
      {formFor(loan.id) ||
        (loan.id === openId && (
          <LoanSheet
            key={loan.id}
            loan={loan}
            table={table}
            isIdle={isIdle}
            amount={repayments.draft[loan.id]}
            onType={(copper) => repayments.change({ [loan.id]: copper })}
            onEdit={() => edit(loan)}
            onClose={() => setOpenId('')}
          />
        ))}
    </Fragment>
  )
  // The columns are made for the largest debt: 1200 and 350 give 1200. The 0 is there for an empty
  // list, where Math.max alone would return minus infinity.
  return (
    <section id={deskAnchor} aria-labelledby={titleId} className="desk-part">
      <header className="section-head">
        <h2 id={titleId} className="heading">
          Loans &amp; repayments
          <AwaitingApproval table={table} />
        </h2>
        <span className="small hint">{owed.length} outstanding</span>
        <Button variant="secondary" onClick={create}>
          <Plus className="ico" aria-hidden />
          Create a campaign loan
        </Button>
      </header>
      <RowsWithSheet
        className="desk-loans"
        style={columnsFor(Math.max(0, ...owed.map(({ principal, interest }) => principal + interest)))}
      >
        {formFor(newLoan)}
        {owed.length > 0 ? (
          <div className="rows-heads is-wide" aria-hidden>
            <span className="caps">Loan / borrower</span>
            <span className="caps">Interest</span>
            <span className="rows-units">
              <span className="caps">Installment</span>
              <FigureUnits />
            </span>
            <span className="rows-units">
              <span className="caps">Owed</span>
              <FigureUnits />
            </span>
          </div>
        ) : (
          <p className="hint py-3">Nothing is lent. Loans that you grant are listed here with what is still owed.</p>
        )}
        {owed.map(row)}
        {paid.length > 0 && (
          <FoldButton className="desk-paid" isOpen={showsPaid} onFold={setShowsPaid}>
            {paid.some(({ writtenOff }) => writtenOff) ? 'No longer owed' : 'Paid in full'} · {paid.length}
          </FoldButton>
        )}
        {/* One that has just been paid back stays in sight. */}
        {paid.filter(({ id }) => showsPaid || id === openId).map(row)}
        {untrackedLoans(table).map((request) => {
          // There may be no bank for the note. The hint about filled-in terms appears only if one
          // is found and its link has a loan.
          const bank = bankProviderForLoan(table, request.note)
          return (
            <Fragment key={request.id}>
              <div className="desk-earlier">
                <p className="small">
                  Earlier approved loan: {request.note} · {formatCopper(request.copper)}
                  {bank?.link?.loan && ` · names ${bank.name}: its terms fill the form`}
                </p>
                <Button variant="ghost" disabled={!isIdle} onClick={() => trackExistingDebt(request)}>
                  Track existing debt (no new coins)
                </Button>
              </div>
              {formFor(request.id)}
            </Fragment>
          )
        })}
      </RowsWithSheet>
    </section>
  )
}

/** Loans that were granted before debts were kept. */
function untrackedLoans(table: CampaignTable): LoanRecord[] {
  const { loans } = parseFinance(table.journal.finance)
  // A request leaves this list as soon as a loan names it as its source, so it isn't offered
  // twice. It is also left out if its purse no longer exists, as there would be no borrower to
  // record.
  return table.loans.filter(
    ({ id, status, purseId }) =>
      status === 'approved' &&
      findById(table.purses, purseId) &&
      loans.every(({ sourceLoanId }) => sourceLoanId !== id),
  )
}

interface LoanRowProps {
  loan: FinanceLoan
  table: CampaignTable
  isChosen: boolean
  onChoose: () => void
}

function LoanRow({ loan, table, isChosen, onChoose }: LoanRowProps) {
  const { id, name, purseId, lenderId, principal, interest, due, paid, rateBps, compound, periodDays, payment } = loan
  // Undefined if the purse was removed; the row then shows the wording for a removed purse in
  // place of a name.
  const borrower = findById(table.purses, purseId)
  // The lender's purse comes first, so a new name shows at once; the name kept in the loan serves
  // where no such purse is found.
  const lender = findById(table.purses, lenderId)?.name ?? loan.lenderName
  // The rate is in hundredths of a percent: 250 reads "2.5%". The period shows if there is an
  // installment or interest, since either makes it matter; with both at 0 it says "by hand". A
  // loan without installments still gets an empty cell, which keeps the debt in its column.
  return (
    <SheetRow
      name={name}
      id={loanAnchorId(id)}
      picture={<AccountPicture account={borrower} small />}
      about={
        <>
          {borrower?.name ?? removedPurse}
          {lender && ` · lent by ${lender}`}
          {due > 0 && <span className="loss"> · overdue {formatCopper(due)}</span>}
        </>
      }
      isChosen={isChosen}
      onChoose={onChoose}
    >
      {isOwed(loan) ? (
        <>
          <p className="is-wide small">
            {rateBps > 0 ? `${rateBps / 100}% ${compound ? 'compound' : 'simple'}` : 'no interest'}
            <span className="hint block">{payment + rateBps > 0 ? countOf(periodDays, 'day') : 'by hand'}</span>
          </p>
          <span className="read-aloud">Installment</span>
          {payment > 0 ? (
            <Worth copper={payment} ruled className="is-wide" />
          ) : (
            <span className="cash--ruled is-wide" />
          )}
          <span className="read-aloud">Owed</span>
          <Worth copper={principal + interest} ruled className="desk-figure" />
        </>
      ) : (
        <p className="small hint desk-repaid">{loan.writtenOff ? loanEnd(loan) : `Repaid ${formatCopper(paid)}`}</p>
      )}
    </SheetRow>
  )
}
