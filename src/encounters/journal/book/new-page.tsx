/*
 * Offers the form on which a new journal entry is written, and sends it as a command. The draft
 * lives in useDraft, the writer comes from useWriter, and useCommandForm carries the sending, its
 * busy state and its error. The component stays mounted while other pages are read and merely
 * draws nothing, so its hooks go on running. It reports to its parent when somebody begins and
 * when an entry is saved, and the parent decides what is open.
 */
import { useEffect, useEffectEvent } from 'react'
import { tellOutcome } from '#ledger/run.ts'
import { useCommandId } from '#ledger/use-command-id.ts'
import { useLedgerValue, useSeat } from '#ledger/use-ledger.ts'
import { sameParts } from '#model/base/same-parts.ts'
import { tellApart } from '#model/base/tell-apart.ts'
import type { JournalEntry } from '#model/records/journal/journal-entry.ts'
import { formatDay } from '#platform/format-moment.ts'
import { useTimely } from '#platform/while-seen.ts'
import { DraftNotice } from '#shell/drafts/draft-notice.tsx'
import { useBetweenSessions } from '#shell/drafts/use-between-sessions.ts'
import { useDraft } from '#shell/drafts/use-draft.ts'
import { useCommandForm } from '#shell/use-command-form.ts'
import { campaignNow } from '#storage/state/room-link.ts'
import { Button } from '#ui/controls/button.tsx'
import { TickRows } from '#ui/controls/tick-rows.tsx'
import { Disclosure } from '#ui/controls/disclosure.tsx'
import { Form } from '#ui/controls/form.tsx'
import { Select } from '#ui/controls/select.tsx'
import { TextArea } from '#ui/controls/text-area.tsx'
import { TextInput } from '#ui/controls/text-input.tsx'
import { ErrorLine } from '#ui/messages/error-line.tsx'
import { useWriter } from '../../use-writer.tsx'

/**
 * What the draft holds. The writer isn't part of it and is added only on sending.
 */
type Page = Pick<JournalEntry, 'title' | 'text' | 'visibility' | 'reportIds'>

interface NewPageProps {
  isOpen: boolean
  onSaved: (entryId: string) => void
  /** Somebody is at the page, or was earlier. */
  onBegun: () => void
}

/** A page to write on. What was begun stays on it while others are read. */
export function NewPage({ isOpen, onSaved, onBegun }: NewPageProps) {
  const { role } = useSeat()
  const betweenSessions = useBetweenSessions()
  const own = role === 'dm' ? 'dm' : 'player'
  const edit = useDraft<Page>({
    form: 'journal/new',
    subject: 'journal',
    // A new page starts out private to the DM or the player; sharing it with the party has to be
    // chosen.
    blank: () => ({ title: '', text: '', visibility: own, reportIds: [] }),
    // Who may read it is no loss.
    isSame: (page, other) => sameParts({ ...page, visibility: other.visibility }, other),
    // An empty title or text drops out before joining, so a page with only a text doesn't begin
    // with a blank line.
    textOf: ({ title, text }) => [title, text].filter(Boolean).join('\n\n'),
  })
  const { draft, change } = edit
  const today = useTimely(() => formatDay(campaignNow()))
  const { writerId, question, askAgain } = useWriter(useLedgerValue((table) => table.purses))
  const { reportIds } = draft
  // The id is asked for with the draft and the writer as its key, since both make up what is sent.
  // It also serves as the id of the entry, which is how onSaved can name the page to open.
  const { commandId, renew } = useCommandId(JSON.stringify([draft, writerId]))
  const { isBusy, error, send, hush } = useCommandForm({ done: 'Journal note saved.', failed: 'Could not save note' })
  const { isBroughtBack } = edit
  // An effect event calls the latest onBegun without being a dependency. The parent passes a new
  // function at each render, and the effect would otherwise run again every time while a draft is
  // brought back.
  const tellBroughtBack = useEffectEvent(onBegun)
  useEffect(() => {
    if (isBroughtBack) tellBroughtBack()
  }, [isBroughtBack])
  // This has to come after all the hooks, because React needs them called in the same order
  // whether the page is open or not.
  if (!isOpen) return null

  // The draft's fields are spread into the command and the writer is put beside them. The second
  // function clears up after the sending: the draft goes, the writer is asked for anew and the id
  // is renewed, so that the next page doesn't carry this one's id. onSaved still gets the id this
  // entry was sent with, as `commandId` is fixed for this render.
  const save = () =>
    send(
      () => ({ id: commandId, kind: 'journal-note', ...draft, purseId: writerId }),
      (told) => {
        tellOutcome(told, told.text)
        edit.discard()
        askAgain()
        renew()
        onSaved(commandId)
      },
    )
  return (
    <Form className="leaf leaf--new" data-tone="paper" aria-label="A new page" onInput={hush} onSend={save}>
      <p className="small hint">{today}</p>
      <TextInput
        className="input--blank leaf-title"
        aria-label="Journal entry title"
        placeholder="Title of this chapter"
        required
        maxLength={100}
        {...edit.field('title')}
        onFocus={onBegun}
      />
      <TextArea
        grows
        className="input--blank leaf-text"
        aria-label="Journal entry text"
        placeholder="Record the places, promises and discoveries worth remembering…"
        maxLength={12_000}
        {...edit.field('text')}
        onFocus={onBegun}
      />
      <Attachments chosen={reportIds} onChoose={(chosen) => change({ reportIds: chosen })} />
      <p className="small hint">
        {betweenSessions ?? 'Once saved, an entry can’t be changed or removed, nor a private one shared.'}
      </p>
      <div className="leaf-save">
        {question}
        <Select
          aria-label="Journal visibility"
          options={[
            { value: own, label: role === 'dm' ? 'DM private' : 'Private player' },
            { value: 'party', label: 'Party shared' },
          ]}
          {...edit.field('visibility')}
        />
        <Button type="submit" disabled={isBusy}>
          {isBusy ? 'Saving…' : 'Save note'}
        </Button>
      </div>
      <ErrorLine>{error}</ErrorLine>
      <DraftNotice of={edit} />
      <footer className="leaf-foot">A new page</footer>
    </Form>
  )
}

/** So many evenings are offered at once: mostly it is the last one. */
const latest = 3

interface AttachmentsProps {
  chosen: readonly string[]
  onChoose: (chosen: string[]) => void
}

/**
 * With five reports, the first three rows are in plain view and two wait under the disclosure;
 * with three or fewer there is no disclosure.
 */
function Attachments({ chosen, onChoose }: AttachmentsProps) {
  // toReversed makes a new array, so the ledger's own list keeps its order. The last report in it
  // is offered first.
  const reports = useLedgerValue(({ journal }) => journal.reports)?.toReversed() ?? []
  const rows = tellApart(reports).map(({ id, name }) => ({ id, name: `Attach ${name}` }))
  return (
    <fieldset className="leaf-attach" aria-label="Archived reports">
      <TickRows rows={rows.slice(0, latest)} ticked={chosen} onTick={onChoose} />
      {rows.length > latest && (
        <Disclosure variant="inline" summary="Earlier sessions">
          <TickRows rows={rows.slice(latest)} ticked={chosen} onTick={onChoose} />
        </Disclosure>
      )}
    </fieldset>
  )
}
