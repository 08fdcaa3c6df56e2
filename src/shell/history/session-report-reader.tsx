/*
 * Shows an ended session in a dialog: its messages, payments, experience, events, rolls and,
 * folded away, its raw records. The report is first turned into a reading for the given seat, and
 * that reading decides between a waiting line, the records, a loader and an error. The same
 * snapshot feeds the sections and the built-in download. Undoing is offered to a DM alone, and for
 * that the old records are compared with the present campaign, since the archive can't know what
 * happened after it.
 */
import { useEffect, useMemo, useState } from 'react'
import { findById } from '#model/base/index-of-id.ts'
import { characterName } from '#model/rules/party/character-name.ts'
import { countOf } from '#model/base/text.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { ActivityEvent } from '#model/records/journal/activity-event.ts'
import type { CampaignReport } from '#model/records/journal/campaign-report.ts'
import type { LedgerLine } from '#model/records/ledger/ledger-line.ts'
import type { ChatNote } from '#model/records/notes/chat-note.ts'
import { joinedRolls } from '#model/rules/characters/character-rolls.ts'
import { isTakenBack } from '#model/rules/characters/plan-xp-award.ts'
import { mayReverse } from '#model/rules/ledger/reversal-fault.ts'
import { toldLine } from '#model/rules/ledger/told-summary.ts'
import { isStanding } from '#model/rules/ledger/voided-line.ts'
import type { ArchiveReading, ArchiveViewer } from '#model/view/history/archive-reading.ts'
import { useArchiveReadBy, useLinesSince } from '#ledger/archives/use-archives.ts'
import { useLedgerValue, useTable } from '#ledger/use-ledger.ts'
import { formatMoment } from '#platform/format-moment.ts'
import { downloadJson } from '#platform/save-file.ts'
import { Button } from '#ui/controls/button.tsx'
import { Disclosure } from '#ui/controls/disclosure.tsx'
import { DialogFoot, ThemedDialog } from '#ui/dialogs/themed-dialog.tsx'
import { LongList } from '#ui/lists/long-list.tsx'
import { ScrollBoxContext } from '#ui/lists/scroll-box.ts'
import { ErrorLine } from '#ui/messages/error-line.tsx'
import { useUnreadReport } from '../chat/use-chat-unread.ts'
import { LoggedRoll } from '../dice/roll-log.tsx'
import { ActivityBook, ActivityLine } from './activity-line.tsx'
import { ArchivedSessionLoader } from './archived-session-loader.tsx'
import { Happened } from './happened.tsx'
import { UndoAward, UndoLine } from './undo-line.tsx'

interface SessionReportReaderProps {
  report: CampaignReport
  open: boolean
  onOpenChange: (open: boolean) => void
  /** Who reads it; absent: it is read whole. */
  seat?: ArchiveViewer
  /** Replaces the reader's own download. */
  onDownload?: () => void
  /** A download is under way. */
  exporting?: boolean
  /** What was said comes before what was paid. */
  messagesFirst?: boolean
}

/** The campaign as an ended session left it, to read and to keep. */
export function SessionReportReader(props: SessionReportReaderProps) {
  const { report, open, onOpenChange } = props
  return (
    <ThemedDialog open={open} onOpenChange={onOpenChange} title={report.name}>
      <Report {...props} />
    </ThemedDialog>
  )
}

function Report({
  report,
  onOpenChange,
  seat,
  onDownload,
  exporting = false,
  messagesFirst = false,
}: SessionReportReaderProps) {
  // Undefined while the archive is being read. Download and the read mark both wait until it is
  // available.
  const reading = useArchiveReadBy(report, seat)
  // Marking the report as read may change `unread`, so the answer below is kept from the first
  // render; otherwise the messages could jump to another place under the reader's eyes.
  const { report: unread, markRead } = useUnreadReport()
  // Whoever has yet to read what was said comes for that.
  const [hasUnread] = useState(unread?.id === report.id)
  // My account reads reports of any campaign, and of none as its DM.
  const canUndo = seat?.role === 'dm'
  // Opening the dialog isn't enough: a report that is still loading or can't be shown keeps its
  // unread messages.
  const isRead = reading?.available === true && unread?.id === report.id
  useEffect(() => {
    if (isRead) markRead()
  }, [isRead, markRead])
  // State and not a ref, because the lists below must render again once the scrolling element is
  // known. On the first render it is still null.
  const [box, setBox] = useState<HTMLElement | null>(null)
  function download() {
    // A caller's own download goes first and needs no reading here; the built-in one does nothing
    // until there is a snapshot.
    if (onDownload) onDownload()
    else if (reading?.available) void downloadSessionReport(report, reading.snapshot)
  }
  return (
    <ScrollBoxContext value={box}>
      <section
        ref={(region) => setBox(region?.closest<HTMLElement>('.modal-body') ?? null)}
        aria-label="Session report reader"
        className="grid gap-4"
      >
        <div className="small hint">
          <p>{formatMoment(report.at)}</p>
          <p>This is a saved record. Reading it does not restore a campaign or change play.</p>
        </div>
        <Content {...{ report, reading, canUndo }} messagesFirst={messagesFirst || hasUnread} />
      </section>
      <DialogFoot>
        <Button variant="secondary" disabled={!reading?.available || exporting} onClick={download}>
          Download session report
        </Button>
        <Button onClick={() => onOpenChange(false)}>Return to previous view</Button>
      </DialogFoot>
    </ScrollBoxContext>
  )
}

/**
 * Saves the table under the report's id: `evening` gives `coinreckon-session-evening.json`. It
 * writes the snapshot that it is handed, so the caller decides what the file contains.
 */
export function downloadSessionReport({ id }: Pick<CampaignReport, 'id'>, snapshot: CampaignTable): Promise<boolean> {
  return downloadJson(`coinreckon-session-${id}.json`, snapshot)
}

interface ContentProps {
  report: CampaignReport
  reading: ArchiveReading | undefined
  /** It is of the open campaign, and its DM reads it. */
  canUndo: boolean
  /**
   * Also true when this report had unread messages as it was opened, whatever the caller asked
   * for.
   */
  messagesFirst: boolean
}

function Content({ report, reading, ...rest }: ContentProps) {
  if (!reading) return <p role="status">Reading the session’s records…</p>
  if (reading.available) return <Records table={reading.snapshot} report={report} {...rest} />
  // Opening the reader counts as asking, so the load starts without a press, and the button serves
  // for another try.
  if (reading.deferred) return <ArchivedSessionLoader id={report.id} name={report.name} isAskedFor />
  return <ErrorLine>{reading.error}</ErrorLine>
}

/** An archive has its records in the order of their ids; an evening is read from its beginning. */
const byTime = (a: { at: number }, b: { at: number }) => a.at - b.at

interface RecordsProps extends Omit<ContentProps, 'reading'> {
  table: CampaignTable
}

function Records({ table, report, canUndo, messagesFirst }: RecordsProps) {
  // The hook has to run on every render, so a reader who can't undo passes Infinity: no line is
  // later than that.
  const since = useLinesSince({ at: canUndo ? report.at : Infinity })
  // `toSorted` makes a copy. The table is shared with the download and the other sections and must
  // keep its order.
  const ledger = useMemo(() => table.ledger.toSorted(byTime), [table])
  const notes = useMemo(() => {
    // The time of writing wins where there is one: a note written at 5 with an `at` of 9 is sorted
    // and shown as 5. The copy leaves the snapshot's own note as it was.
    const written = table.notes.map((note) => ({ ...note, at: note.writtenAt ?? note.at }))
    return written.toSorted(byTime)
  }, [table])
  const rolls = useMemo(() => joinedRolls(...table.purses), [table])
  // Money that went counts by its size: lines of -500 and 120 give 500. No lines give 0.
  const greatest = ledger.reduce((most, { copper }) => Math.max(most, Math.abs(copper)), 0)
  const sections = useMemo(() => recordSections(table), [table])
  // Made once and put in one of two places, before the payments or after the experience.
  const messages = (
    <section>
      <h3 className="subheading">Messages · {notes.length}</h3>
      {notes.length === 0 && <p className="py-2">No messages available in this record.</p>}
      <LongList items={notes} keyOf={({ id }) => id} rowHeight={61} label="Messages">
        {(note) => <Message note={note} table={table} />}
      </LongList>
    </section>
  )
  return (
    <>
      {messagesFirst && messages}
      <section>
        <h3 className="subheading">Financial activity · {countOf(ledger.length, 'record')}</h3>
        <p className="small hint">
          Original transactions and transfers are preserved. A transfer is not newly earned wealth.
        </p>
        {ledger.length === 0 && <p className="py-2">No financial activity recorded.</p>}
        {ledger.length > 0 && (
          <ActivityBook greatest={greatest}>
            <LongList items={ledger} keyOf={({ id }) => id} rowHeight={58} label="Financial activity">
              {(line) => <Movement {...{ line, table, since, canUndo }} />}
            </LongList>
          </ActivityBook>
        )}
      </section>
      {canUndo && <Awards events={table.journal.events} />}
      {!messagesFirst && messages}
      <Happened table={table} sessionId={report.id} />
      {rolls.length > 0 && (
        <section className="roll-log">
          <h3 className="subheading">Rolls · {rolls.length}</h3>
          <ol>
            {rolls.map((roll) => (
              <LoggedRoll key={roll.id} {...roll} />
            ))}
          </ol>
        </section>
      )}
      <section aria-label="All records">
        {sections.map(([label, records]) => (
          <RecordFold key={label} label={label} records={records} />
        ))}
      </section>
    </>
  )
}

interface MovementProps {
  line: LedgerLine
  /**
   * Comes from the present campaign, not from the archive.
   */
  table: CampaignTable
  /** What was booked later. */
  since: readonly LedgerLine[]
  canUndo: boolean
}

/** What moved that evening; the way back from it is open for good. */
function Movement({ line, table, since, canUndo }: MovementProps) {
  const { copper, at, purseId } = line
  // Shows the line as undone at once, without waiting for `since` to bring the booking that undid
  // it.
  const [isDone, setDone] = useState(false)
  // An account that isn't in this table has no name here; its line is then drawn without one and
  // without a way back.
  const account = findById(table.purses, purseId)?.name
  // A trade comes back as one, from its owner's line; and nothing does to whoever was removed.
  const isReversible = canUndo && account && line.trade?.leg !== 'treasury' && mayReverse(table.ledger, line)
  // Two tests work together: the archive's ledger says whether a line can be reversed at all, and
  // the later lines say whether it still stands. A reversible line that no longer stands, or was
  // undone just now, says so instead of offering the button.
  const undo =
    account && isStanding(since, line) && !isDone ? (
      <UndoLine line={line} account={account} onDone={() => setDone(true)} />
    ) : (
      'undone'
    )
  return <ActivityLine summary={toldLine(line)} copper={copper} at={at} account={account} kind={isReversible && undo} />
}

/** An evening often ends with its experience: who got too much of it shows only later. */
function Awards({ events }: { events: readonly ActivityEvent[] }) {
  // Read from the open campaign, because an award may be taken back long after the archive was
  // made. An older campaign may have no such list, hence the empty one.
  const takenBack = useLedgerValue(({ journal }) => journal.takenBackAwards) ?? []
  // Events without an award, and those that `isTakenBack` picks out, aren't listed. What is left
  // can still be marked as undone below, by its id.
  const awards = events.filter((event) => event.award && !isTakenBack(event)).toSorted(byTime)
  if (awards.length === 0) return null
  return (
    <section>
      <h3 className="subheading">Experience · {countOf(awards.length, 'award')}</h3>
      <ActivityBook>
        {awards.map((event) => (
          <ActivityLine
            key={event.id}
            summary={event.summary}
            at={event.at}
            kind={takenBack.includes(event.id) ? 'undone' : <UndoAward {...event} ended={event} />}
          />
        ))}
      </ActivityBook>
    </section>
  )
}

function Message({ note, table }: { note: ChatNote; table: CampaignTable }) {
  // A note without a recipient is taken to be about its own purse: one from the DM with purse
  // `ysolde` reads as private, to the name of `ysolde`.
  const { from, to, purseId, recipientId = purseId, at, text } = note
  // What players keep of an evening has no other characters: the campaign has them by name.
  const present = useTable() ?? table
  // The archive's name comes first, so that a character is called as they were that evening; then
  // the present campaign's, and "Player" when neither knows the id.
  const nameOf = (id: string) =>
    [table, present].map(({ purses, journal }) => characterName(id, purses, journal.formerCharacters)).find(Boolean) ??
    'Player'
  const sender = from === 'dm' ? 'Dungeon master' : nameOf(purseId)
  // A player's own thread has both what they wrote to the DM and the answers.
  const reader = from === 'player' && to === 'dm' ? 'the DM' : nameOf(recipientId)
  // A note to the party says so and needs no reader's name; whatever else it is sent to is shown
  // as private.
  return (
    <div className="activity-line">
      <p className="activity-when">
        {sender} · {to === 'party' ? 'Party' : `Private, to ${reader}`} · {formatMoment(at)}
      </p>
      <p className="activity-more whitespace-pre-line">{text}</p>
    </div>
  )
}

/** Everything that the campaign held, for whoever looks for one thing. */
function recordSections({ journal, ...table }: CampaignTable): [label: string, records: readonly unknown[]][] {
  // Lists that a campaign may lack become empty ones, and single objects become lists of one, so
  // that a fold can count and draw them all alike. Empty sections stay, and say that they have no
  // records.
  return [
    ['Accounts and character sheets', table.purses],
    ['Inventory and properties', table.holdings],
    ['Imported character sheets', table.sheets],
    ['Shops', table.shops],
    ['Shop stock', table.stock],
    ['Property listings', table.listings],
    ['Loan applications', table.loans],
    ['Financial agreements and downtime', journal.finance ? [journal.finance] : []],
    ['Character edit reports', journal.editReports ?? []],
    ['Management and session events', journal.events],
    ['Journal entries', journal.entries ?? []],
    ['Nested saved reports', journal.reports ?? []],
    ['Payment requests', journal.requests],
    ['Named session records', journal.sessions],
    ['Shared handouts', table.handouts],
    ['Campaign settings', [table.realm]],
  ]
}

/**
 * Records are turned into text and drawn while the fold is open, and dropped when it closes. Doing
 * that for a whole campaign at once would make opening the report slow.
 */
function RecordFold({ label, records }: { label: string; records: readonly unknown[] }) {
  const [isOpen, setOpen] = useState(false)
  // The records are of many kinds and typed as unknown, so no id can be relied on. Their place
  // serves as the key: the first is '0', the second '1'. That holds because a snapshot's lists
  // aren't reordered here.
  const rows = useMemo(() => records.map((record, place) => ({ record, place: String(place) })), [records])
  return (
    <Disclosure summary={`${label} · ${records.length}`} onToggle={({ currentTarget }) => setOpen(currentTarget.open)}>
      {isOpen && records.length === 0 && <p>No records.</p>}
      {isOpen && (
        <LongList items={rows} keyOf={({ place }) => place} rowHeight={300} label={label}>
          {({ record }) => <pre className="small py-2 wrap-anywhere whitespace-pre-wrap">{recordText(record)}</pre>}
        </LongList>
      )}
    </Disclosure>
  )
}

/** Nobody reads a picture's letters, and a browser needs seconds to lay them out. */
function recordText(record: unknown): string {
  // `JSON.stringify` calls this for nested values too, so a long text is found at any depth. One
  // of 20,001 characters is cut to its first 100 with the full length behind; one of exactly
  // 20,000 stays whole.
  const shorten = (_name: string, value: unknown) =>
    typeof value === 'string' && value.length > 20_000
      ? `${value.slice(0, 100)}… (${countOf(value.length, 'character')})`
      : value
  // Just the text on the screen is shortened: the record itself isn't changed, and the download
  // gets it in full.
  return JSON.stringify(record, shorten, 2)
}
