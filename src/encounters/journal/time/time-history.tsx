/*
 * Lists the receipts of past advances in a fold, each with the moment it began, its hours, and
 * whatever rest, leave for downtime or note went with it. They arrive with the oldest first and
 * are turned round in a copy, so the campaign's own list stays as it is.
 */
import { timeOfDay } from '#model/base/campaign-time-text.ts'
import { countOf } from '#model/base/text.ts'
import type { SessionTimeReceipt } from '#model/records/party/session-time-receipt.ts'
import { FoldSection } from '#ui/controls/fold-section.tsx'

/** The hours that passed before, the latest first. */
export function TimeHistory({ history }: { history: readonly SessionTimeReceipt[] }) {
  // Serves as the fold's hint and, while there are no receipts, as the text inside it too.
  const summary = history.length === 0 ? 'No session time has passed yet.' : countOf(history.length, 'advance')
  return (
    <FoldSection title="Session time history" hint={summary}>
      {history.length === 0 && <p className="small hint">{summary}</p>}
      <ol className="session-time-history">
        {history.toReversed().map(({ id, fromDay, fromMinute, hours, rest, allowDowntime, note }) => (
          <li key={id}>
            <strong>
              Day {fromDay}, {timeOfDay(fromMinute)} · +{countOf(hours, 'hour')}
            </strong>
            {rest !== 'none' && ` · ${rest} rest`}
            {allowDowntime && ' · Character downtime allowed'}
            {note && <span className="small hint"> · {note}</span>}
          </li>
        ))}
      </ol>
    </FoldSection>
  )
}
