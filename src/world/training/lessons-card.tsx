/*
 * Shows one lessons order as a card: progress, totals, sessions, who pays, and a button to end it
 * for those who may. Approved sessions are read from the order itself, while waiting ones are
 * requests in the downtime journal that carry the order's id, so the two are summed and listed
 * apart. Ending is a separate small form that sends a service-cancel command.
 */
import type { CSSProperties } from 'react'
import { useSeat } from '#ledger/use-ledger.ts'
import { campaignTimeLabel } from '#model/base/campaign-time-text.ts'
import { findById } from '#model/base/index-of-id.ts'
import { coinsToCopper } from '#model/base/money/coins.ts'
import { formatCopper } from '#model/base/money/money-text.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { parseDowntimeActivities } from '#model/records/finance/downtime-activities.ts'
import type { LessonsOrder } from '#model/rules/training/lesson-sessions.ts'
import { lessonProgress, trainingDays } from '#model/rules/training/training-counters.ts'
import { useCommandForm } from '#shell/use-command-form.ts'
import { Badge } from '#ui/controls/badge.tsx'
import { Button } from '#ui/controls/button.tsx'
import { ErrorLine } from '#ui/messages/error-line.tsx'
import { formatHours, formatHundredths, trainingDaysText } from './words.ts'
import './training.css'

/** Lessons with a paid teacher: how far they have come, and what each session cost. */
export function LessonsCard({ order, table }: { order: LessonsOrder; table: CampaignTable }) {
  const { role, purseIds } = useSeat()
  // An order may have no sessions yet; the empty default makes the three sums below 0.
  const { id, terms, status, sessions = [], purseId, message } = order
  const { lessons, npcName, shopName } = terms
  const { topic, maxDays, pupilId, pupilName, dayCopper } = lessons
  // Days are worked out session by session and then added. Periods can differ in how many hours
  // make a training day, so the summed minutes alone would not give the days.
  const taken = sessions.reduce((sum, session) => sum + trainingDays(session), 0)
  const minutes = sessions.reduce((sum, session) => sum + session.minutes, 0)
  const paid = sessions.reduce((sum, { feeCopper }) => sum + feeCopper, 0)
  // Days still waiting for the DM. They are not part of the bar, and they decide whether the
  // waiting line and the extra sentence in EndLessons appear.
  const { pending } = lessonProgress(table, order)
  // Undecided requests for this order only. Their fees are listed but stay out of the paid total,
  // which adds up sessions alone.
  const waiting = parseDowntimeActivities(table.journal.downtimeActivities).requests.filter(
    (request) => request.lessonOrderId === id && request.status === 'pending',
  )
  // The DM or the seat that holds the paying purse. A pupil whose lessons somebody else pays for
  // is neither, and so sees no balance of the payer and no button to end the lessons.
  const isPayers = role === 'dm' || purseIds.includes(purseId)
  // An order in any other status, such as completed, has nothing left to end.
  const mayEnd = isPayers && (status === 'active' || status === 'paused')
  const payer = findById(table.purses, purseId)
  // The payer's balance is worded here but only used inside paidBy, so it does not appear when
  // pupils pay for themselves.
  const purse = isPayers && payer ? ` (${formatCopper(coinsToCopper(payer.coins))})` : ''
  // Nothing is added when pupil and payer are the same purse. A payer who is not found among the
  // table's purses is called another character.
  const paidBy = purseId === pupilId ? '' : ` · paid by ${payer?.name ?? 'another character'}${purse}`
  // The bar is capped while the figure under it is not: with 6 days taken of 5, the bar stands at
  // 100% and aria-valuenow at 5, but the text still gives the 6.
  return (
    <article className="lessons">
      <header>
        <h3 className="name">
          {topic} with {npcName}
        </h3>
        <Badge>{status}</Badge>
      </header>
      <div
        role="progressbar"
        aria-label={`${topic} lessons progress`}
        aria-valuemin={0}
        aria-valuemax={maxDays}
        aria-valuenow={Math.min(maxDays, taken)}
        className={status === 'completed' ? 'progress is-done' : 'progress'}
        style={{ '--at': `${Math.min(100, (100 * taken) / maxDays)}%` } as CSSProperties}
      >
        <i />
      </div>
      <p className="lessons-sum">
        <span>
          <strong className="figure">
            {formatHundredths(taken)}/{maxDays}
          </strong>{' '}
          {maxDays === 1 ? 'training day' : 'training days'} ({formatHours(minutes)} h)
        </span>
        <span>
          {pupilName} · paid {formatCopper(paid)} so far
        </span>
      </p>
      {sessions.length + waiting.length > 0 && (
        <ul aria-label={`${topic} sessions`} className="lines small">
          {sessions.map((session) => (
            <li key={session.requestId}>
              <span>
                Day {session.day} · {formatHours(session.minutes)} h
              </span>
              <span className="figure">{formatCopper(session.feeCopper)}</span>
              <span className="hint">Approved</span>
            </li>
          ))}
          {waiting.map((request) => (
            <li key={request.id}>
              <span>{formatHours(request.minutes)} h</span>
              <span className="figure">{formatCopper(request.feeCopper ?? 0)}</span>
              <span className="hint">Nothing charged until approved.</span>
            </li>
          ))}
        </ul>
      )}
      <p className="small hint">
        {formatCopper(dayCopper)} a training day · agreed {campaignTimeLabel(order.orderedDay, order.orderedMinute)} at{' '}
        {shopName}
        {paidBy}. {message}
      </p>
      {pending > 0 && <p className="small">{trainingDaysText(pending)} waiting for the DM.</p>}
      {mayEnd && <EndLessons order={order} isAwaited={pending > 0} />}
    </article>
  )
}

/**
 * Has its own command form, so being busy or failing concerns this card's button alone. isAwaited
 * changes only the hint, since requests already sent can still be approved and charged after the
 * end.
 */
function EndLessons({ order, isAwaited }: { order: LessonsOrder; isAwaited: boolean }) {
  const { isBusy, error, send } = useCommandForm({ done: '', failed: "That didn't work. Nothing changed." })
  // The command names the order by id and carries the order as this card drew it, in before.
  const end = () => send(() => ({ kind: 'service-cancel', orderId: order.id, before: order }))
  return (
    <div className="lessons-end">
      <Button variant="secondary" disabled={isBusy} onClick={() => void end()}>
        End lessons
      </Button>
      <p className="small hint">
        Ending stops new sessions and charges nothing. Paid sessions stay in the history.
        {isAwaited && ' What still waits for the DM is charged once they approve it.'}
      </p>
      <ErrorLine>{error}</ErrorLine>
    </div>
  )
}
