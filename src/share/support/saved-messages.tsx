/*
 * Lists the messages stored in this device's campaign and saves new ones. SavedMessageComposer
 * reads purses and notes from the ledger, splits the notes into party and private ones, and passes
 * the characters this seat may write for or to on to the form. The form keeps its text and
 * recipients in a draft, turns them into one note per recipient and stores these through
 * sendLocalMessages. The lists are drawn from the ledger and not from the form. On a player's
 * copy, two more buttons hand the stored activity over as a link or a file.
 */
import { useId } from 'react'
import { toast } from '#platform/toasts.ts'
import { reportFailure, runOwnEdit } from '#ledger/run.ts'
import { useIsPlayerCopy } from '#ledger/use-is-player-copy.ts'
import { useLedgerActions } from '#ledger/ledger-actions.ts'
import { useLedgerValue, useSeat } from '#ledger/use-ledger.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { Purse } from '#model/records/characters/purse.ts'
import { type ChatNote, inTalkOrder } from '#model/records/notes/chat-note.ts'
import { DraftNotice } from '#shell/drafts/draft-notice.tsx'
import { useDraft } from '#shell/drafts/use-draft.ts'
import { characterControl } from '#model/rules/characters/character-control.ts'
import { useAction } from '#shell/use-action.ts'
import { sendLocalMessages } from '#storage/ops/message-edits.ts'
import { Button } from '#ui/controls/button.tsx'
import { CheckboxRow } from '#ui/controls/checkbox-row.tsx'
import { RadioRow } from '#ui/controls/radio-row.tsx'
import { Form } from '#ui/controls/form.tsx'
import { LongTextField } from '#ui/controls/text-field.tsx'
import { ErrorLine } from '#ui/messages/error-line.tsx'
import { lengthFault } from '../message-length.ts'

/**
 * Kept outside the component, so that the selector is the same function on each render. The notes
 * are put in talk order here, and the filters further down preserve that order.
 */
const chatOf = ({ purses, notes }: CampaignTable) => ({ purses, notes: inTalkOrder(notes) })

/** Messages of a campaign that is played without a room: they wait on this device for a report or a file to carry them. */
export function SavedMessageComposer() {
  const { role, purseIds } = useSeat()
  const { purses, notes } = useLedgerValue(chatOf) ?? { purses: [], notes: [] }
  const { copyBill, sendBill } = useLedgerActions()
  const isDm = role === 'dm'
  const isCopy = useIsPlayerCopy()
  // For the DM these are all player-controlled characters, for a player just those of the seat. An
  // id in the seat without a matching purse drops out here.
  const characters = purses.filter(
    (purse) => characterControl(purse) === 'player' && (isDm || purseIds.includes(purse.id)),
  )
  // Built from all purses and not from the filtered characters, because a party note may come from
  // a character that belongs to somebody else.
  const names = new Map(purses.map(({ id, name }) => [id, name]))
  const partyNotes = notes.filter(({ to }) => to === 'party')
  const privateIds = isDm ? characters.map(({ id }) => id) : purseIds
  // A private note has "dm" as its target in both directions: purseId says whose conversation it
  // belongs to, and from says who wrote it. A DM's note to ben is thus stored as from dm, to dm,
  // purseId ben. Filtering by id keeps the other players' conversations off a player's screen.
  const privateNotes = notes.filter(({ to, purseId }) => to === 'dm' && privateIds.includes(purseId))
  return (
    <div className="grid gap-4">
      <p className="small hint">
        {isDm
          ? 'Save a message for the party or selected players. They read it when they join the next room that you start from this campaign.'
          : !isCopy
            ? 'Save a message for the DM or party. They read it here, when it is their turn to use this device.'
            : 'Save a message for the DM or party, then share your activity report link or file with the DM. Party messages reach the other players when they join the DM’s next room.'}
      </p>
      <section className="grid gap-2">
        <h3 className="caps">Party</h3>
        <SavedNoteList notes={partyNotes} names={names} empty="No one has written to the party." />
      </section>
      <section className="grid gap-2">
        <h3 className="caps">Dungeon master</h3>
        {isDm && privateNotes.length > 0 ? (
          characters.map(({ id, name }) => {
            // The DM sees private notes grouped by character. A character without notes yields
            // false, which React draws as nothing, so no bare heading appears.
            const own = privateNotes.filter(({ purseId }) => purseId === id)
            return (
              own.length > 0 && (
                <div key={id}>
                  {characters.length > 1 && <h4 className="font-semibold">{name}</h4>}
                  <SavedNoteList notes={own} names={names} />
                </div>
              )
            )
          })
        ) : (
          <SavedNoteList notes={privateNotes} names={names} empty="No private messages." />
        )}
      </section>
      <SavedMessageForm isDm={isDm} characters={characters} />
      {isCopy && (
        <div className="grid justify-items-start gap-2">
          <p className="small hint">
            Not sent yet. A message or a gift stays in this browser on this device until you send the activity report.
          </p>
          <span className="flex flex-wrap gap-2">
            <Button
              variant="secondary"
              onClick={() =>
                void reportFailure(async () => {
                  // The toast must wait for the copy: if copyBill rejects, the line after it is
                  // skipped and the success message doesn't appear.
                  await copyBill()
                  toast.success('Activity report link copied. The dungeon master opens it.')
                }, 'Could not copy the activity report link.')
              }
            >
              Copy report link
            </Button>
            <Button variant="ghost" onClick={() => void reportFailure(sendBill)}>
              Download report
            </Button>
          </span>
        </div>
      )}
    </div>
  )
}

interface SavedNoteListProps {
  notes: readonly ChatNote[]
  names: ReadonlyMap<string, string>
  /**
   * Shown in place of an empty list. The grouped lists of the DM omit it, since they are drawn
   * only when they have notes.
   */
  empty?: string
}

function SavedNoteList({ notes, names, empty }: SavedNoteListProps) {
  if (notes.length === 0) return <p className="small hint">{empty}</p>
  return (
    <ul className="grid gap-2">
      {notes.map((note) => (
        <li key={note.id}>
          <span className="caps hint">{noteAuthorLabel(note, names)}</span>
          <p className="whitespace-pre-line">{note.text}</p>
        </li>
      ))}
    </ul>
  )
}

/**
 * For a player's note the name is looked up by purseId. If no purse has that id, for instance
 * because the character is no longer in the campaign, the label falls back to "Player".
 */
function noteAuthorLabel({ from, purseId }: ChatNote, names: ReadonlyMap<string, string>): string {
  return from === 'dm' ? 'Dungeon master' : (names.get(purseId) ?? 'Player')
}

/**
 * What the draft holds. Storing who is left out, rather than who is chosen, means that a blank
 * draft addresses everyone and that a character added later is included without a change to the
 * draft.
 */
interface WrittenMessage {
  text: string
  isForParty: boolean
  /** The characters who don't get it. */
  left: readonly string[]
}

function SavedMessageForm({ isDm, characters }: { isDm: boolean; characters: readonly Purse[] }) {
  // Both radio rows need the same name to act as one group, and an id from useId keeps that name
  // from clashing with another form on the page.
  const group = useId()
  const edit = useDraft({
    form: 'saved-message',
    subject: 'message',
    // Whom it is for comes back with it: what is meant for one isn't for all.
    blank: (): WrittenMessage => ({ text: '', isForParty: false, left: [] }),
    // Only the text counts in this comparison. Two drafts with the same words are the same even if
    // their recipients differ.
    isSame: (a, b) => a.text === b.text,
  })
  const { text, isForParty, left } = edit.draft
  const setForParty = (isAll: boolean) => edit.change({ isForParty: isAll })
  const isCopy = useIsPlayerCopy()
  const { isBusy: isSaving, report } = useAction()
  // With ana, ben and cleo as characters and ben in left, this gives ana and cleo. An id in left
  // that matches no character has no effect.
  const chosen = characters.filter(({ id }) => !left.includes(id))
  // Choosing a character removes the id from left, and unchoosing appends it. The checkboxes show
  // the opposite of left, so a checked box means the id is absent.
  const toggle = (id: string, isChosen: boolean) =>
    edit.change({ left: isChosen ? left.filter((other) => other !== id) : [...left, id] })
  const fault = lengthFault(text)

  // Works out the recipients, stores the notes and clears the text only once they are stored. Each
  // early return leaves the draft as it was, so nothing the user typed is lost.
  const save = async () => {
    // A player writes as the first character found for the seat. The DM needs no character of
    // their own, so the check below applies to players alone.
    const [own] = characters
    if (!isDm && !own) return void toast('This link has no character to write for.')
    const to = isForParty ? 'party' : 'dm'
    // A player makes one note under their own character, for the party as well as for the DM. A
    // DM's party message is also one note, tied to no character. For selected players there is one
    // note each: with ana and cleo chosen, the same text is stored twice, so that neither
    // conversation shows the other recipient.
    const purseIds = !isDm ? [own?.id ?? ''] : isForParty ? [''] : chosen.map(({ id }) => id)
    // Reached by a DM who has unchecked everybody, or whose campaign has no player characters. The
    // submit button doesn't look at the selection, so the check has to be made here.
    if (purseIds.length === 0) return void toast('Choose at least one player.')
    const drafts = purseIds.map((purseId) => ({ from: isDm ? 'dm' : 'player', to, purseId, text }) as const)
    // All the notes go to sendLocalMessages in a single call. A falsy result means that the save
    // didn't go through, and the text then stays in the form for another try.
    const isSaved = await report(() => runOwnEdit(() => sendLocalMessages(drafts)), 'Could not save the message.')
    if (!isSaved) return
    // Blanks the text but keeps the recipients, so a second message goes to the same people unless
    // the choice is changed.
    edit.settle({ ...edit.draft, text: '' })
    toast.success(
      isDm
        ? 'Message saved. Players read it when they join your next room.'
        : isCopy
          ? 'Message saved. Share your activity report link or file with the DM.'
          : 'Message saved.',
    )
  }
  return (
    <Form className="hub-saved-form" onSend={save}>
      <fieldset>
        <legend className="label">Send to</legend>
        {isDm ? (
          <>
            <RadioRow name={group} label="Party" checked={isForParty} onChoose={() => setForParty(true)} />
            <RadioRow name={group} label="Selected players" checked={!isForParty} onChoose={() => setForParty(false)} />
            {!isForParty && characters.length === 1 && <p>{characters[0]?.name}</p>}
            {!isForParty && characters.length > 1 && (
              <>
                <CheckboxRow
                  label="All players"
                  checked={chosen.length === characters.length}
                  onChange={(all) => edit.change({ left: all ? [] : characters.map(({ id }) => id) })}
                />
                {characters.map(({ id, name }) => (
                  <CheckboxRow
                    key={id}
                    label={name}
                    checked={!left.includes(id)}
                    onChange={(isChosen) => toggle(id, isChosen)}
                  />
                ))}
              </>
            )}
          </>
        ) : (
          <>
            <RadioRow name={group} label="Dungeon master" checked={!isForParty} onChoose={() => setForParty(false)} />
            <RadioRow name={group} label="Party" checked={isForParty} onChoose={() => setForParty(true)} />
          </>
        )}
      </fieldset>
      <LongTextField label="Message" rows={3} placeholder="Write a message" {...edit.field('text')} />
      <DraftNotice of={edit} />
      <ErrorLine role="status">{fault}</ErrorLine>
      <Button type="submit" disabled={isSaving || !text.trim() || fault !== ''}>
        {saveMessageLabel({ isDm, isForParty, count: chosen.length })}
      </Button>
    </Form>
  )
}

/**
 * What the button's label depends on. The count matters only for a DM who writes to selected
 * players.
 */
interface SaveTarget {
  isDm: boolean
  isForParty: boolean
  /** How many players are chosen. */
  count: number
}

/**
 * The party is tested first because its label is the same for both roles. For a DM with selected
 * players, a count of 2 gives the plural label, while 1 and 0 both give the plain "Save message".
 */
function saveMessageLabel({ isDm, isForParty, count }: SaveTarget): string {
  if (isForParty) return 'Save message for the party'
  if (!isDm) return 'Save message for the DM'
  return count > 1 ? 'Save message for selected players' : 'Save message'
}
