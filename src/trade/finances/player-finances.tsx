/*
 * Shows a player the debts and agreements of their own characters, followed by the recorded
 * transactions. PlayerFinances waits for the table and hands it down; OwnLoans draws an Account
 * per owned purse, and Account sorts the parsed finance state into loans owed, loans lent and
 * recurring rules. OwnLoans can also be set to bank mode, which adds repayment forms and leaves
 * out the recurring rules. Whether repayments are locked is worked out once in OwnLoans and passed
 * down to the forms. The sums and days shown are read from the table; nothing is advanced here.
 */
import { clsx } from 'clsx'
import { useFinanceReadiness } from '#ledger/use-finance-readiness.ts'
import { useSeat, useTable } from '#ledger/use-ledger.ts'
import { coinsToCopper } from '#model/base/money/coins.ts'
import { findById } from '#model/base/index-of-id.ts'
import { formatCopper } from '#model/base/money/money-text.ts'
import { countOf, periodText } from '#model/base/text.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { Purse } from '#model/records/characters/purse.ts'
import type { FinanceLoan } from '#model/records/finance/finance-loan.ts'
import type { FinanceRule } from '#model/records/finance/finance-rule.ts'
import { parseFinance } from '#model/records/finance/finance-state.ts'
import { isOver, schedulePauseNow } from '#model/rules/estates/operating-readiness.ts'
import { loanBorrowerLine, loanEnd, nextPeriodDay } from '#model/rules/finance/loan-repayment.ts'
import { hasPendingDowntime } from '#model/rules/finance/pending-downtime.ts'
import { hiddenName } from '#model/rules/party/public-name.ts'
import { FeatureLink } from '#shell/features/feature-link.tsx'
import { FeatureGround } from '#shell/features/feature-screen.tsx'
import { FinanceReadinessNotice } from '#shell/finance-readiness-notice.tsx'
import { loanAnchorId, loanRequestAnchorId, propertyAnchorId } from '#shell/links/anchors.ts'
import { TextLink } from '#shell/links/text-link.tsx'
import { FoldSection } from '#ui/controls/fold-section.tsx'
import { AccountPicture } from '#ui/icons/account-picture.tsx'
import { Waits } from '#ui/messages/waits.tsx'
import { useAddressed } from '#ui/use-addressed.ts'
import { MoneySums } from './money-sums.tsx'
import { OriginalRecordDialog } from './original-record-dialog.tsx'
import { RecordedTransactions } from './recorded-transactions.tsx'
import { RepaymentForm } from './repayment-form.tsx'
import './player-finances.css'

/** What a player's characters owe, earn and pay, with all that was recorded of their money. */
export function PlayerFinances() {
  // The seat's purse ids decide what is shown: both the sheets and the transactions are limited to
  // purses on this list.
  const { purseIds } = useSeat()
  const table = useTable()
  if (!table) return <Waits />
  return (
    <>
      <FeatureGround>
        <p>
          Campaign day <strong>{parseFinance(table.journal.finance).day}</strong>
        </p>
        <FeatureLink feature="bank" />
      </FeatureGround>
      <div className="owing owing--statement">
        <OwnLoans table={table} />
        <RecordedTransactions table={table} purses={table.purses.filter(({ id }) => purseIds.includes(id))} />
      </div>
    </>
  )
}

/**
 * Account and Loan build their props on these with Required, so the default for bank is settled
 * once in OwnLoans and must be passed explicitly below it.
 */
interface OwnLoansProps {
  table: CampaignTable
  /** Where loans are paid back, and nothing else is told. */
  bank?: boolean
}

/** Each of the player's characters on one sheet, with its debts. */
export function OwnLoans({ table, bank = false }: OwnLoansProps) {
  const { purseIds } = useSeat()
  // One reading of pending downtime feeds both the notice and the readiness check, so that what
  // the player is told and what is locked rest on the same answer.
  const isPending = hasPendingDowntime(table)
  const { locked } = useFinanceReadiness(isPending)
  return (
    <div className="owing-sheets">
      <FinanceReadinessNotice pendingDowntime={isPending} />
      {table.purses
        .filter(({ id }) => purseIds.includes(id))
        .map((purse) => (
          <Account key={purse.id} purse={purse} table={table} bank={bank} locked={locked} />
        ))}
      <p className="small hint">Scheduled amounts are not money already received or paid.</p>
    </div>
  )
}

interface AccountProps extends Required<OwnLoansProps> {
  purse: Purse
  locked: boolean
}

/**
 * The finance state is read for the whole campaign and then narrowed by purse id, so one loan can
 * show on two sheets: as owed on the borrower's and as lent on the lender's.
 */
function Account({ purse, table, bank, locked }: AccountProps) {
  const { id, name, coins } = purse
  const { loans, rules } = parseFinance(table.journal.finance)
  // No balance is asked for, so a loan that is fully repaid stays on the borrower's sheet, where
  // termsText tells how it ended.
  const owed = loans.filter(({ purseId }) => purseId === id)
  // Here a balance is required: principal 0 with interest 5 is still listed, while 0 and 0 drops
  // off the lender's side.
  const lent = loans.filter(({ lenderId, principal, interest }) => lenderId === id && principal + interest > 0)
  // Rules for which isOver holds are left out. Switched-off and paused rules are not filtered
  // here; Agreement marks them instead.
  const agreed = rules.filter((rule) => rule.purseId === id && !isOver(table, rule))
  return (
    <section className="sheet owed" data-tone="paper" aria-label={name}>
      <div className="owed-who">
        <AccountPicture account={purse} />
        <div>
          <h2 className="heading">{name}</h2>
          <p className="small hint">
            Available coins: <strong>{formatCopper(coinsToCopper(coins))}</strong>
          </p>
        </div>
      </div>
      <h3 className="caps">Loans &amp; repayments</h3>
      {owed.length === 0 && <p className="small hint">No loan is owed.</p>}
      {owed.map((loan) => (
        <Loan key={loan.id} loan={loan} coins={coinsToCopper(coins)} table={table} bank={bank} locked={locked} />
      ))}
      {lent.length > 0 && <h3 className="caps">Owed to {name}</h3>}
      {lent.map((loan) => (
        <section key={loan.id} className="owed-loan" aria-label={loan.name}>
          <h4 className="subheading">
            {findById(table.purses, loan.purseId)?.name ?? hiddenName}: {loan.name}
          </h4>
          <Debt loan={loan} table={table} />
        </section>
      ))}
      {!bank && (
        <>
          <h3 className="caps">Recurring income &amp; expenses</h3>
          {agreed.length === 0 && <p className="small hint">Nothing is agreed.</p>}
          {agreed.map((rule) => (
            <Agreement key={rule.id} rule={rule} table={table} />
          ))}
        </>
      )}
    </section>
  )
}

/**
 * The coins are the borrower's whole purse already turned into copper, the unit the loan's own
 * amounts are shown in.
 */
interface LoanProps extends Required<OwnLoansProps> {
  loan: FinanceLoan
  coins: number
  locked: boolean
}

/**
 * Loan adds to Debt what concerns the borrower alone: the lender, the way back to the request, the
 * funding record and, in the bank, the repayment form. The form also needs something left to pay.
 */
function Loan({ loan, coins, table, bank, locked }: LoanProps) {
  // A loan need not stem from a request in the Bank. The default gives the lookup below a string
  // in that case too.
  const { id, purseId, lenderId, name, principal, interest, sourceLoanId = '' } = loan
  const anchorId = loanAnchorId(id)
  useAddressed(anchorId)
  // The link to the request is drawn only if the request found belongs to the same purse as the
  // loan, so an id that leads to another purse's request shows nothing.
  const request = findById(table.loans, sourceLoanId)
  const funding = loanBorrowerLine(loan, table)
  // The purse's present name comes first, so a renamed lender is shown by the new name. The name
  // stored in the loan serves when no such purse is found, and with neither the line is left out.
  const lender = findById(table.purses, lenderId)?.name ?? loan.lenderName
  return (
    <section id={anchorId} className="owed-loan" aria-label={name}>
      <h4 className="subheading">{name}</h4>
      {lender && <p className="small hint">Lent by {lender}</p>}
      <Debt loan={loan} table={table} />
      <div className="owed-links">
        {request?.purseId === purseId && (
          <TextLink href={`/features/bank#${loanRequestAnchorId(request.id)}`}>View original loan request</TextLink>
        )}
        {funding && <OriginalRecordDialog record={funding} label="Read original funding record" />}
      </div>
      {bank && principal + interest > 0 && <RepaymentForm loan={loan} coins={coins} locked={locked} />}
    </section>
  )
}

/** How a loan stands, for whoever owes it and whoever lent it. */
function Debt({ loan, table }: Pick<LoanProps, 'loan' | 'table'>) {
  // Sums of 0 are filtered out before drawing. A loan with principal 300, interest 0, nothing due
  // and 200 paid shows just Principal and Repaid.
  const { principal, interest, due, paid } = loan
  return (
    <>
      <MoneySums
        sums={[
          { label: 'Principal', copper: principal },
          { label: 'Interest', copper: interest },
          { label: 'Overdue', copper: due, className: due > 0 ? 'loss' : undefined },
          { label: 'Repaid', copper: paid },
        ].filter(({ copper }) => copper > 0)}
      />
      <p className="small hint">{termsText(loan, parseFinance(table.journal.finance).day)}</p>
    </>
  )
}

/**
 * The order of the checks matters. A settled loan is told by its end, whatever terms it still
 * carries; then comes a loan with no terms at all; only what remains gets the full list. The day
 * passed in is the campaign day from which the next period is reckoned.
 */
function termsText(loan: FinanceLoan, day: number): string {
  const { rateBps, compound, periodDays, payment, carryDays, principal, interest, due } = loan
  if (principal + interest === 0) return loanEnd(loan)
  // As each is that was asked for in the Bank, until the DM writes other terms.
  if (rateBps + payment + interest + due === 0) return 'No interest and no scheduled payments'
  // The rate is kept in hundredths of a percent, so 250 reads "2.5%". Parts that do not apply come
  // out as false and are dropped before joining, which leaves no stray dots: without a scheduled
  // payment or carried days, just the interest and the next period remain.
  return [
    `${rateBps / 100}% ${compound ? 'compound' : 'simple'} interest per ${periodText(periodDays)}`,
    payment > 0 && `Scheduled payment ${formatCopper(payment)}`,
    carryDays > 0 && `${countOf(carryDays, 'day')} carried`,
    `Next full period at campaign day ${nextPeriodDay(day, loan)}, if those in-game days are approved`,
  ]
    .filter(Boolean)
    .join(' · ')
}

/**
 * Draws one recurring rule as a fold line. The sign comes from the kind and not from the amount:
 * income gets a plus, any other kind a minus.
 */
function Agreement({ rule, table }: { rule: FinanceRule; table: CampaignTable }) {
  const { id, name, kind, copper, periodDays, carryDays, arrears, purseId, holdingId } = rule
  // Three outcomes: undefined means the rule is running, a text is the reason it is paused, and
  // the empty string stands for a rule that is switched off and has no reason to give.
  const pause = rule.active ? schedulePauseNow(table, rule) : ''
  // Must compare with undefined. A plain truth test would take the empty string of a switched-off
  // rule for running. Switched off reads "Paused", while a reason is added after a colon.
  const active = pause === undefined
  const source = findById(table.holdings, holdingId)
  // The link is offered only for a property still held, in a quantity above 0, by the very purse
  // the rule belongs to. A holding that has gone or passed to someone else gives no link.
  const isOwn = source?.kind === 'property' && source.purseId === purseId && source.quantity > 0
  // Worked out for paused rules as well, but shown only for running ones; a paused rule tells
  // instead that its carried days and unpaid amounts are kept.
  const next = nextPeriodDay(parseFinance(table.journal.finance).day, rule)
  return (
    <FoldSection
      look="line"
      anchorId={`rule-${encodeURIComponent(id)}`}
      title={
        <span className="owed-rule">
          <span>{name}</span>{' '}
          <span className={clsx('figure', kind === 'income' && 'gain')}>
            {kind === 'income' ? '+' : '−'}
            {formatCopper(copper)}
          </span>
          <small className={clsx(arrears > 0 && 'loss')}>
            {[
              `Every ${periodText(periodDays)}`,
              !active && `Paused${pause && `: ${pause}`}`,
              arrears > 0 && `Owed ${formatCopper(arrears)}`,
            ]
              .filter(Boolean)
              .join(' · ')}
          </small>
        </span>
      }
    >
      <p className="small hint">
        {countOf(carryDays, 'day')} carried ·{' '}
        {active
          ? `Next full period at campaign day ${next}, conditional on approved in-game days`
          : 'Pausing keeps carried days and unpaid amounts'}
        {rule.active && arrears > 0 && ' · Each approved day pays what is owed, as far as the coins go'}
        {isOwn && (
          <>
            {' · '}
            <TextLink href={`/features/properties#${propertyAnchorId(source.id)}`}>View linked property</TextLink>
          </>
        )}
      </p>
    </FoldSection>
  )
}
