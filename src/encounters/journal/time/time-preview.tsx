/*
 * Shows a quote that the parent has worked out or, where there is none, the reason as an error.
 * The settlement joins what the quote carries with what it looks up in the table: the names behind
 * ids, and the characters whose downtime ends by the last minute of the span. Nothing is changed
 * or sent from here. The parent's button and messages come in as children and stand at the foot,
 * below what they approve.
 */
import { clsx } from 'clsx'
import type { ReactNode } from 'react'
import { timeOfDay } from '#model/base/campaign-time-text.ts'
import { findById } from '#model/base/index-of-id.ts'
import { formatCopper } from '#model/base/money/money-text.ts'
import { countOf } from '#model/base/text.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { readPropertyOperations } from '#model/records/estates/property-operations.ts'
import type { DowntimeQuoteLine } from '#model/records/finance/downtime-quote.ts'
import { readFleet } from '#model/records/fleet/fleet-state.ts'
import { isUnderWay } from '#model/records/fleet/voyage.ts'
import { readServices } from '#model/records/places/services-state.ts'
import { readBlacksmith } from '#model/records/smithing/blacksmith-state.ts'
import { toldNotices } from '#model/rules/estates/days/told-notices.ts'
import { campaignMinute } from '#model/rules/finance/campaign-minute.ts'
import { settledLines } from '#model/rules/finance/pending-downtime.ts'
import type { SessionTimeQuote } from '#model/rules/finance/quote-session-time.ts'
import { isWorkedOn } from '#model/rules/services/advance-work.ts'
import { dueCharacterDowntimes } from '#model/rules/party/due-character-downtimes.ts'
import { journeysOf } from '#model/rules/travel/journeys.ts'
import { ErrorLine } from '#ui/messages/error-line.tsx'

interface TimePreviewProps {
  table: CampaignTable
  /** Or why these hours can't pass. */
  quote: SessionTimeQuote | string
  /** What can be done about it. */
  children: ReactNode
}

/** What some hours would bring, on paper. */
export function TimePreview({ table, quote, children }: TimePreviewProps) {
  // The hint about waiting and the children don't depend on the quote, so the button and the
  // form's messages stay in place when the hours can't pass.
  return (
    <section className="session-time-preview sheet" data-tone="paper" aria-labelledby="time-preview">
      <h2 id="time-preview" className="caps">
        Time &amp; settlement preview
      </h2>
      {typeof quote === 'string' ? <ErrorLine>{quote}</ErrorLine> : <Span time={quote} />}
      <div className="session-time-settled">
        {typeof quote !== 'string' && <Settlement table={table} time={quote} />}
        {waitsForDays(table) && (
          <p className="small hint py-2">Voyages, journeys and ordered work wait for downtime days.</p>
        )}
        <div className="session-time-foot">{children}</div>
      </div>
    </section>
  )
}

/** Whether something is under way that no hours of an evening move on. */
function waitsForDays(table: CampaignTable): boolean {
  const { fleet, blacksmith, services } = table.journal
  // The smith's orders and those of other services are judged by the same rule, so they go into
  // one list. A single voyage, journey or order that is under way is enough for the hint.
  const orders = [...readBlacksmith(blacksmith).orders, ...readServices(services).orders]
  return (
    readFleet(fleet).voyages.some(isUnderWay) ||
    journeysOf(table).some(({ status }) => status === 'active') ||
    orders.some(isWorkedOn)
  )
}

function Span({ time: { fromDay, fromMinute, toDay, toMinute } }: { time: SessionTimeQuote }) {
  return (
    <p className="session-time-span">
      <span className="hint">
        Day {fromDay}, {timeOfDay(fromMinute)} <span className="arrow">→</span>
      </span>{' '}
      <span className="title">
        Day {toDay}, {timeOfDay(toMinute)}
      </span>
    </p>
  )
}

function Settlement({ table, time }: { table: CampaignTable; time: SessionTimeQuote }) {
  const { toDay, toMinute, quote } = time
  // Takes the end of the span as one campaign minute, so that it can be compared across midnight.
  const back = dueCharacterDowntimes(table, campaignMinute({ day: toDay, minuteOfDay: toMinute }))
  // A missing market counts as an empty one. The estates stay undefined when the quote has none,
  // which the check below relies on.
  const { market = [], propertyOperations: estates } = quote
  const lines = settledLines(quote)
  // The quote's jobs carry id, progress and status; their names are found among the jobs of the
  // table.
  const jobs = readPropertyOperations(table.journal.propertyOperations).jobs
  // The three lists are counted together, while property operations count by being in the quote at
  // all.
  if (back.length + lines.length + market.length === 0 && !estates)
    return <p className="small hint py-2">Nothing falls due in these hours.</p>
  // A job's progress is in hundredths, so 25 reads as 0.25 labor days. Movements have the sign of
  // a cost: −300 copper is shown as 300 received, and 300 as 300 paid. For a shop only stock that
  // grows is counted: 2 → 5 is a change here, 5 → 2 isn't.
  return (
    <ul className="session-time-lines">
      {back.map(({ purseId, downtime }) => (
        <li key={purseId}>
          {findById(table.purses, purseId)?.name}: completes {downtime.name}; restores previous placement.
        </li>
      ))}
      {lines.map((line) => (
        <SettledLine key={line.id} line={line} />
      ))}
      {estates?.jobs.map(({ id, progress, status, message }) => (
        <li key={id} className={status === 'blocked' ? 'loss' : undefined}>
          <strong>{findById(jobs, id)?.name}</strong>: {countOf(progress / 100, 'labor day')} · {status} · {message}
        </li>
      ))}
      {estates?.movements.map(({ purseId, copper, summary }) => (
        <li key={`${purseId} ${summary}`}>
          {summary}: <strong className="figure">{formatCopper(Math.abs(copper))}</strong>{' '}
          {copper < 0 ? 'received' : 'paid'}
        </li>
      ))}
      {toldNotices(estates?.notices ?? []).map(({ summary, isHeld }, place) => (
        // oxlint-disable-next-line react/no-array-index-key -- two deliveries of one day read alike
        <li key={place} className={isHeld && 'loss'}>
          {summary}
        </li>
      ))}
      {market.map(({ shopId, closed, stock }) => (
        <li key={shopId}>
          Shop schedule: {findById(table.shops, shopId)?.name} · {closed ? 'Closed' : 'Open'} ·{' '}
          {countOf(stock.filter(({ before, after }) => after > before).length, 'stock change')}
        </li>
      ))}
    </ul>
  )
}

function SettledLine({ line: { name, paid, unpaid, interest } }: { line: DowntimeQuoteLine }) {
  // Amounts of zero are dropped before the commas are set, so the first one shown never has a
  // comma before it. With 500 paid, 20 interest and nothing unpaid, the line names what is settled
  // and then the interest, and no loss is marked.
  const amounts = Object.entries({ settled: paid, 'interest added': interest, unpaid }).filter(
    ([, copper]) => copper > 0,
  )
  return (
    <li>
      {name}:{' '}
      {amounts.map(([what, copper], index) => (
        <span key={what} className={clsx(what === 'unpaid' && 'loss')}>
          {index > 0 && ', '}
          <strong className="figure">{formatCopper(copper)}</strong> {what}
        </span>
      ))}
    </li>
  )
}
