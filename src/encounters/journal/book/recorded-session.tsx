/*
 * Shows the dialog for a session that the address names, looked up by one id among both the named
 * sessions and the archived reports. A session gives its name, times, movement of coin and linked
 * entries; a report alone gives its name and end; with neither, a message says it is unavailable.
 * For a recap, a lone report is first turned into a session with a worked-out start. Closing is
 * left to the parent, since the dialog is open for as long as it is rendered.
 */
import { useSessionSummary } from '#ledger/archives/use-archives.ts'
import { useLedgerValue, useSeat } from '#ledger/use-ledger.ts'
import { findById } from '#model/base/index-of-id.ts'
import type { CampaignReport } from '#model/records/journal/campaign-report.ts'
import type { PlaySession } from '#model/records/journal/play-session.ts'
import { sessionEncounterLootEntries } from '#model/rules/journal/journal-entries.ts'
import { movementParts } from '#model/rules/journal/period-totals.ts'
import { formatMoment } from '#platform/format-moment.ts'
import { UnreadSession } from '#shell/history/archived-session-loader.tsx'
import { ReadReport } from '#shell/history/read-report.tsx'
import { TextLink } from '#shell/links/text-link.tsx'
import { journalEntryHref } from '#shell/links/journal-anchors.ts'
import { RecapButton } from '#shell/session/recap-button.tsx'
import { DialogFoot, ThemedDialog } from '#ui/dialogs/themed-dialog.tsx'
import { FactRow } from '#ui/lists/fact-row.tsx'
import { Worth } from '#ui/money/worth.tsx'
import { onThisPage } from './on-this-page.ts'

interface RecordedSessionProps {
  id: string
  /** The anchor of the page that lies beneath. */
  backTo: string | undefined
  /**
   * Called by the dialog when it is to close; the parent then has to stop rendering this
   * component.
   */
  onClose: () => void
}

/** An evening that the address names: what it moved, and what was written of it. */
export function RecordedSession({ id, backTo, onClose }: RecordedSessionProps) {
  // A session and its report share an id, so both may be found. The session then decides what is
  // shown, and the report adds the button for reading it.
  const session = useLedgerValue(({ journal }) => findById(journal.sessions, id))
  const reports = useLedgerValue(({ journal }) => journal.reports) ?? []
  const report = findById(reports, id)
  // This stays undefined when neither was found, and then there is no recap button.
  const played = session ?? (report && unnamedEvening(report, reports))
  return (
    <ThemedDialog open onOpenChange={onClose} title="Recorded session">
      {session ? (
        <Evening session={session} />
      ) : report ? (
        // What was played in a room without a session that the DM named.
        <>
          <h3 className="subheading">{report.name}</h3>
          <p className="small hint">{formatMoment(report.at)} · Ended</p>
        </>
      ) : (
        <p>This recorded session is unavailable in your current campaign access.</p>
      )}
      <TextLink href={backTo ?? ''} returnLink resetScroll={false}>
        {backTo ? 'Return to journal entry' : 'Return to the journal'}
      </TextLink>
      {(session || report) && (
        <DialogFoot>
          {report && <ReadReport report={report} />}
          {played && <RecapButton session={played} archived={report} />}
        </DialogFoot>
      )}
    </ThemedDialog>
  )
}

/** All that its records hold: they began anew when the ones before them were archived. */
function unnamedEvening({ id, name, at }: CampaignReport, reports: readonly CampaignReport[]): PlaySession {
  // The evening starts where the latest earlier report ended. With reports at 4 and 9, the one at
  // 9 starts at 4 and the one at 4 starts at 0. The strict comparison leaves out the report
  // itself, and the 0 keeps Math.max from giving -Infinity when there is no earlier one.
  const earlier = reports.map((report) => report.at).filter((end) => end < at)
  return { id, name, startedAt: Math.max(0, ...earlier), startLedgerIds: [] }
}

function Evening({ session }: { session: PlaySession }) {
  const { id, name, startedAt, endedAt } = session
  const seat = useSeat()
  // The seat is passed along with the session's id, so the linked entries are picked for whoever
  // is looking.
  const entries = useLedgerValue(({ journal }) => sessionEncounterLootEntries(journal.entries ?? [], seat, id)) ?? []
  return (
    <>
      <h3 className="subheading">{name}</h3>
      <p className="small hint">
        {formatMoment(startedAt)} · {endedAt === undefined ? 'In progress' : 'Ended'}
      </p>
      <Movement session={session} />
      <p className="small hint">Received/spent excludes internal coin transfers. Net is balance movement.</p>
      <ul className="pt-3">
        {entries.map((entry) => (
          <li key={entry.id}>
            <TextLink href={onThisPage(journalEntryHref(entry.id))} resetScroll={false}>
              Read linked journal entry · {entry.title}
            </TextLink>
          </li>
        ))}
      </ul>
    </>
  )
}

/**
 * The summary has three states: not there yet, read but not available, and ready. The checks must
 * stay in this order, as `available` can't be asked of a missing reading and `summary` is used
 * only after both. The net row is added by hand without `signed`, so it never gets a plus sign,
 * while a signed part gets one only above zero.
 */
function Movement({ session }: { session: PlaySession }) {
  const dm = useSeat().role === 'dm'
  const reading = useSessionSummary(session)
  if (!reading) return <p role="status">Reading the session’s records…</p>
  if (!reading.available) return <UnreadSession session={session} reading={reading} />
  return (
    <section className="evening-sum sheet" data-tone="paper" aria-labelledby="evening-sum">
      <h4 id="evening-sum" className="caps">
        {dm ? 'Campaign' : 'Your characters'}
      </h4>
      <dl>
        {[...movementParts(reading.summary), { label: 'Net', copper: reading.summary.net }].map(
          ({ label, copper, signed }) => (
            <FactRow key={label} label={label}>
              <Worth copper={copper} ruled {...(signed && copper > 0 && { sign: '+' })} />
            </FactRow>
          ),
        )}
      </dl>
    </section>
  )
}
