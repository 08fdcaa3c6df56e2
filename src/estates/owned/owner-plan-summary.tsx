/*
 * Renders the money side of a property as plain lines for people who may look but not edit. The
 * summary narrows the finance rules to the current owner's purse and hands them to PlanLines,
 * which wraps each in a paragraph with a link and leaves the wording to PlanLine. PlanLines takes
 * its link target through `addressOf`, so a caller with another page of schedules can list rules
 * in the same way. The campaign day passes down unchanged until the next period day is worked out.
 */
import { useLedgerValue, useSeat } from '#ledger/use-ledger.ts'
import { formatCopper } from '#model/base/money/money-text.ts'
import { countOf } from '#model/base/text.ts'
import type { FinanceRule } from '#model/records/finance/finance-rule.ts'
import type { Holding } from '#model/records/items/holding.ts'
import { schedulePauseNow } from '#model/rules/estates/operating-readiness.ts'
import { nextPeriodDay } from '#model/rules/finance/loan-repayment.ts'
import { TextLink } from '#shell/links/text-link.tsx'

interface OwnerPlanSummaryProps {
  holding: Holding
  day: number
  /** The property's schedules. */
  agreed: readonly FinanceRule[]
  /** Players don't read the schedules of a party fund, only the agreement. */
  isRented: boolean
}

/** What players may expect of their property. */
export function OwnerPlanSummary({ holding, day, agreed, isRented }: OwnerPlanSummaryProps) {
  // No player's copy has the schedules of others.
  const isTold = useSeat().purseIds.includes(holding.purseId)
  // Rules on this holding that belong to another purse, such as a former owner's, are dropped
  // here. The fallback text below depends on this narrowed list, so it can appear although
  // `agreed` isn't empty.
  const own = agreed.filter((rule) => rule.purseId === holding.purseId)
  return (
    <section aria-label={`Financial plan for ${holding.name}`} className="owned-plan">
      <h4 className="name">Current-owner financial plan</h4>
      <PlanLines rules={own} day={day} addressOf={(id) => `/features/finances#rule-${encodeURIComponent(id)}`} />
      {own.length === 0 &&
        (isRented ? (
          <p>What its tenant pays is under “Rent & operating finances”.</p>
        ) : (
          <p>
            {isTold
              ? 'No current-owner financial plan is recorded for this property.'
              : 'The DM knows what it brings in and costs.'}
          </p>
        ))}
      <p>Scheduled revenue is not available cash. The DM controls these agreements.</p>
    </section>
  )
}

interface PlanLinesProps {
  rules: readonly FinanceRule[]
  day: number
  /** Where a schedule stands with all others. */
  addressOf: (ruleId: string) => string
}

/** What a property brings and costs, and when. */
export function PlanLines({ rules, day, addressOf }: PlanLinesProps) {
  return rules.map((rule) => (
    <p key={rule.id}>
      <PlanLine rule={rule} day={day} /> <TextLink href={addressOf(rule.id)}>View original recurring rule</TextLink>
    </p>
  ))
}

function PlanLine({ rule, day }: { rule: FinanceRule; day: number }) {
  const { name, kind, estateOperation, copper, periodDays, carryDays, arrears } = rule
  // A rule that is switched on still reads as paused while the ledger gives a reason to pause it,
  // so both are checked. Without a ledger value the line says paused too.
  const active = useLedgerValue((table) => rule.active && !schedulePauseNow(table, rule))
  // Wages are tested before the kind, since a wage recorded as an expense would otherwise read
  // “Upkeep”.
  const what = estateOperation === 'wage' ? `Wages (${name})` : kind === 'income' ? 'Revenue' : 'Upkeep'
  return (
    <>
      {what}: <strong>{formatCopper(copper)}</strong> every {countOf(periodDays, 'in-game day')} ·{' '}
      {active ? 'Active' : 'Paused'} · {countOf(carryDays, 'day')} carried
      {arrears > 0 && ` · Unpaid ${formatCopper(arrears)}`}.{' '}
      {active
        ? `Next full period at campaign day ${nextPeriodDay(day, rule)}, conditional on approved in-game days.`
        : 'Pausing preserves carried days and unpaid amounts.'}
    </>
  )
}
