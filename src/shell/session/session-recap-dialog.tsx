/*
 * Shows the recap of one session and lets the DM share an edited version as a journal entry. The
 * dialog holds the draft and picks a source: ArchivedRecap reads the session's stored report,
 * LiveRecap the campaign as the viewer may see it. Both hand a table to Recap, which builds the
 * sections for the reader and decides whether ShareForm appears. Sharing writes an entry whose id
 * comes from the session, and finding that entry is what closes the form for every DM.
 */
import { useEffect, useMemo } from 'react'
import { findById } from '#model/base/index-of-id.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { CampaignReport } from '#model/records/journal/campaign-report.ts'
import type { PlaySession } from '#model/records/journal/play-session.ts'
import type { LedgerLine } from '#model/records/ledger/ledger-line.ts'
import { playerView } from '#model/view/player-view.ts'
import { nothingRecordedText, recapEntryId, recapText, recapTitle } from '#model/view/recap/recap-text.ts'
import { buildRecapSafely, buildSessionRecap, type SessionRecap } from '#model/view/recap/session-recap.ts'
import { useArchivedReport, useLinesSince, useSessionSummary } from '#ledger/archives/use-archives.ts'
import { reportCommand } from '#ledger/run.ts'
import { useLedgerValue, useSeat, useTable } from '#ledger/use-ledger.ts'
import { useViewerIdentity } from '#ledger/use-viewer-identity.ts'
import { formatMoment } from '#platform/format-moment.ts'
import { loadArchivedReport } from '#rooms/history/load-history.ts'
import { useAction } from '../use-action.ts'
import { Button } from '#ui/controls/button.tsx'
import { Disclosure } from '#ui/controls/disclosure.tsx'
import { Form } from '#ui/controls/form.tsx'
import { TextArea } from '#ui/controls/text-area.tsx'
import { TextInput } from '#ui/controls/text-input.tsx'
import { DialogFoot, ThemedDialog } from '#ui/dialogs/themed-dialog.tsx'
import { ErrorLine } from '#ui/messages/error-line.tsx'
import { useDraft } from '../drafts/use-draft.ts'
import { ArchivedSessionLoader } from '../history/archived-session-loader.tsx'
import { LedgerCoverage } from '../history/ledger-coverage.tsx'
import { TextLink } from '../links/text-link.tsx'
import { journalEntryHref } from '../links/journal-anchors.ts'
import './session.css'

/** What the DM wrote in place of the computed draft. */
interface Edited {
  /**
   * Undefined means not edited, so the computed wording shows. An empty string is an edit like any
   * other.
   */
  title?: string
  text?: string
}

interface SessionRecapDialogProps {
  session: PlaySession
  archived?: CampaignReport | undefined
  onClose: () => void
  /** Selects what gets the focus afterwards, in place of what opened the dialog. */
  returnFocus?: string
}

/** What happened in an evening of play, as whoever reads it may know it; the DM shares it with the party. */
export function SessionRecapDialog({ session, archived, onClose, returnFocus }: SessionRecapDialogProps) {
  const { role } = useSeat()
  // Also true when another DM shared it, which ends the draft here.
  const isShared = useSharedRecap(session) !== undefined
  const edit = useDraft<Edited>({
    form: `recap/${session.id}`,
    subject: 'session recap',
    // Starts out empty instead of with the computed text, so that the computed text can go on
    // changing until somebody edits it.
    blank: () => ({}),
    // The text alone is what the draft hands back when it is cut short; an edited title isn't part
    // of it.
    textOf: ({ text = '' }) => text,
    isOver: isShared,
  })
  // Each way of closing the dialog itself asks first, and the dialog stays open unless the answer
  // allows it.
  const close = async () => {
    if (await edit.reload('Discard unsaved changes?')) onClose()
  }
  // A link inside closes the dialog through onClose directly, without that question. It appears
  // once the recap is shared, when there is no form left to lose.
  const parts = { session, edited: edit.draft, onEdit: edit.setDraft, onLeave: onClose }
  return (
    <ThemedDialog
      open
      onOpenChange={() => void close()}
      title={`Recap · ${session.name}`}
      {...(returnFocus && { returnFocus })}
    >
      <p className="small hint">
        Worked out from this session’s ledger and activity{role === 'player' && ' that you can see'}. It is not stored.
      </p>
      {archived ? <ArchivedRecap {...parts} archived={archived} /> : <LiveRecap {...parts} />}
    </ThemedDialog>
  )
}

/**
 * Undefined as long as nothing is shared. The entry is found by an id made from the session's, so
 * one session has one shared recap.
 */
const useSharedRecap = ({ id }: PlaySession) =>
  useLedgerValue(({ journal }) => findById(journal.entries ?? [], recapEntryId(id)))

interface RecapProps {
  session: PlaySession
  edited: Edited
  onEdit: (next: Edited) => void
  onLeave: () => void
}

/**
 * Goes through the states in order: still reading, records at hand, records that have yet to be
 * loaded, and last a plain error. The order matters, as each line relies on the earlier ones
 * having been ruled out.
 */
function ArchivedRecap({ archived, ...props }: RecapProps & { archived: CampaignReport }) {
  const reading = useArchivedReport(archived)
  // Lines entered after the archive was made. Without them, a payment taken back later would still
  // be told as having happened.
  const since = useLinesSince(archived)
  if (!reading) return <p role="status">Reading the session’s records…</p>
  if (reading.available) return <Recap {...props} source={reading.snapshot} since={since} />
  if (reading.deferred) return <OnlineSession {...archived} />
  return <ErrorLine>{reading.error}</ErrorLine>
}

/** Whoever asks for the recap wants its records: they load at once, and there is a button in case that fails. */
function OnlineSession({ id, name }: Pick<CampaignReport, 'id' | 'name'>) {
  // The void keeps the promise from being returned, since React takes what an effect returns for
  // its cleanup.
  useEffect(() => void loadArchivedReport(id).catch(() => undefined), [id])
  return <ArchivedSessionLoader id={id} name={name} />
}

/** Of an evening that goes on, or whose records are still in the campaign. */
function LiveRecap(props: RecapProps) {
  const table = useTable()
  const viewer = useViewerIdentity(useSeat())
  const moved = useSessionSummary(props.session)
  // Builds from the whole table for a DM. The function passed along narrows it to a player's view,
  // with the viewer's id, role and purses. The result is kept until the table or the viewer
  // changes.
  const built = useMemo(() => {
    const { id = '', role, purseIds, ...options } = viewer
    return (
      table && buildRecapSafely(table, role === 'dm', (whole) => playerView(whole, { id, role, purseIds }, options))
    )
  }, [table, viewer])
  if (!table || !built) return null
  // A failed build comes back as a value with an error in it, so it is told here instead of
  // breaking the dialog.
  if ('error' in built) return <ErrorLine>{built.error}</ErrorLine>
  // How far the ledger reaches back is mentioned just while the session goes on. If its records
  // aren't available, the reason replaces the usual words for an empty recap.
  const { startedAt, endedAt } = props.session
  return (
    <>
      {endedAt === undefined && <LedgerCoverage since={startedAt} ledger={table.ledger} />}
      <Recap {...props} source={built.source} none={moved?.available === false ? moved.error : undefined} />
    </>
  )
}

interface KnownRecapProps extends RecapProps {
  source: CampaignTable
  since?: readonly LedgerLine[]
  /** Why nothing of it is known here. */
  none?: string | undefined
}

/**
 * Serves both sources. The reader's own sections are built here, while the draft for the party is
 * built apart in ShareForm, because the two may tell different things.
 */
function Recap({ source, since, session, onLeave, none, ...draft }: KnownRecapProps) {
  const { role, purseIds } = useSeat()
  const shared = useSharedRecap(session)
  const isDm = role === 'dm'
  // What was played without “Start session” has a recap, but no page of the journal can be its own.
  const isNamed = useLedgerValue(({ journal }) => findById(journal.sessions, session.id) !== undefined)
  // Sharing takes a DM, a session that the journal lists and no recap shared yet. Once one
  // arrives, from here or elsewhere, the form disappears.
  const mayShare = isDm && isNamed && !shared
  // A DM gets the full account, a player the one for their purses. Later lines count in both.
  const own = useMemo(
    () => buildSessionRecap(source, session, isDm ? { kind: 'dm' } : { kind: 'player', purseIds }, since),
    [source, since, session, isDm, purseIds],
  )
  const href = shared && journalEntryHref(shared.id)
  // The DM's records stay folded while there is a draft to share and open otherwise. The key
  // changes when a shared recap turns up, so the disclosure is mounted afresh with the new
  // setting.
  return (
    <>
      {href && (
        <p className="banner mt-3">
          Shared with the party on {formatMoment(shared.at)}.{' '}
          <TextLink href={href} onClick={onLeave}>
            Read the shared recap
          </TextLink>
        </p>
      )}
      {isDm ? (
        <Disclosure key={shared?.id} variant="inline" summary="Your full records (DM only)" open={!mayShare}>
          <RecapSections recap={own} label="DM recap" />
        </Disclosure>
      ) : (
        <RecapSections recap={own} label="Your recap" none={none} />
      )}
      {mayShare && <ShareForm {...draft} source={source} since={since} session={session} />}
    </>
  )
}

interface RecapSectionsProps {
  recap: SessionRecap
  label: string
  none?: string | undefined
}

/**
 * The default for none also applies when undefined is passed, so callers can hand on a reason that
 * may be missing.
 */
function RecapSections({ recap: { sections }, label, none = `${nothingRecordedText}.` }: RecapSectionsProps) {
  return (
    <section aria-label={label} className="recap-sections">
      {sections.length === 0 && <p className="hint">{none}</p>}
      {sections.map(({ key, title, lines }) => (
        <section key={key}>
          <h3 className="caps">{title}</h3>
          <ul>
            {lines.map((line, index) => (
              // oxlint-disable-next-line react/no-array-index-key -- the same thing can happen twice
              <li key={index}>{line}</li>
            ))}
          </ul>
        </section>
      ))}
    </section>
  )
}

function ShareForm({ source, since, session, edited, onEdit }: Omit<KnownRecapProps, 'onLeave' | 'none'>) {
  const { isBusy, whileBusy } = useAction()
  // Computed for the party even though a DM reads it, so that the draft leaves out what players
  // shouldn't learn.
  const computed = useMemo(
    () => recapText(buildSessionRecap(source, session, { kind: 'party' }, since)),
    [source, since, session],
  )
  // Defaults stand in for undefined alone. Whoever empties the field keeps it empty instead of
  // seeing the computed text jump back, and an untouched draft follows later changes to the
  // ledger.
  const { title = recapTitle(session.name), text = computed } = edited
  const share = async () => {
    // A second send while the first is under way does nothing.
    if (isBusy) return
    // A title of nothing but spaces falls back to the usual one. The text goes out as it stands,
    // since the button is disabled while it is blank.
    const note = { title: title.trim() || recapTitle(session.name), text, visibility: 'party' } as const
    const isShared = await whileBusy(() =>
      reportCommand(
        { kind: 'journal-note', id: recapEntryId(session.id), ...note, purseId: '', reportIds: [] },
        { text: 'Recap shared with the party in the journal.', fallback: 'Could not share the recap' },
      ),
    )
    // Edits are dropped after a success alone; if sharing fails, the DM's wording stays in the
    // form for another try.
    if (isShared) onEdit({})
  }
  // The reset takes back the text and keeps an edited title. It is offered once the text was
  // edited, even if the edit left it empty.
  return (
    <Form onSend={share}>
      <div className="slip recap-draft" data-tone="paper">
        <p className="small hint">
          Draft for the players. It leaves out NPCs, hidden characters, DM-only records and each character’s private
          purchases and finances. Edit it, then share it once.
        </p>
        <TextInput
          required
          aria-label="Recap title"
          className="input--blank subheading"
          maxLength={100}
          value={title}
          onChange={(title) => onEdit({ ...edited, title })}
        />
        <TextArea
          aria-label="Recap text"
          className="input--blank say"
          rows={10}
          maxLength={12_000}
          value={text}
          onChange={(text) => onEdit({ ...edited, text })}
        />
      </div>
      <DialogFoot>
        {edited.text !== undefined && (
          <Button variant="ghost" onClick={() => onEdit({ ...edited, text: undefined })}>
            Reset to the computed draft
          </Button>
        )}
        <Button type="submit" disabled={isBusy || !text.trim()}>
          Share with the party
        </Button>
      </DialogFoot>
    </Form>
  )
}
