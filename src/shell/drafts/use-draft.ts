import { createContext, type SetStateAction, use, useCallback, useEffect, useEffectEvent, useState } from 'react'
import { flushSync } from 'react-dom'
import { getWholeTable } from '#ledger/snapshot.ts'
import { useRoomLink, useSeat } from '#ledger/use-ledger.ts'
import { mergeUnlessClashing } from '#model/base/merge-changes.ts'
import { sameParts } from '#model/base/same-parts.ts'
import { askConfirm, isDiscarding } from '#platform/dialogs.ts'
import { isSaving, settledSaves } from '#platform/saves.ts'
import { handBack, handBackUnsaved, newText } from '#rooms/hand-back.ts'
import { accountDraftPlace, campaignDraftPlace } from '#storage/device/whose.ts'
import { type DraftKeeper, draftKeeper, type KeptFields } from '#storage/device/kept-drafts.ts'
import { inputsFor } from '#ui/controls/inputs-for.ts'
import type { OpenDraft } from './open-drafts.ts'
import { holds, removedText } from './removed-drafts.ts'
import { useDraftGuard } from './use-draft-guard.ts'

/*
 * Every form of a record keeps what is typed with `useDraft`:
 *
 *   const edit = useDraft({ form: `quest/${quest.id}`, subject: 'quest', stored: quest })
 *   <TextField label="Title" {...edit.field('title')} />
 *   <DraftNotice of={edit} />
 *   <Button disabled={!edit.isDirty || edit.isClashing} onClick={save}>Save</Button>
 *   const save = async () => { if (await run({ …, before: edit.base, after: edit.draft })) edit.settle() }
 *
 * - `stored` is what the form shows of the record as it is by now; take only what can be edited here. What isn't edited
 *   follows it. Where the same field was changed elsewhere, too, `isClashing` is true until the user has decided in the
 *   `DraftNotice`, and nothing is to be saved before.
 * - A form for a new record has no `stored`, but a `blank`.
 * - Whatever would take the form away asks first, with the `subject`.
 * - The draft stays on the device until it is saved or taken back, and stands in the form when that is next opened by the
 *   same person: `form` names it, with the record's id.
 * - A form for one text that is sent has `useTextDraft`. Others that are empty once they were sent `discard` then.
 * - `settle` belongs to the draft that was sent: call it on the very `edit` that the save began with. What was typed since
 *   stays.
 */

export interface DraftOptions<T> {
  /** Which form it is, and of which record, as in `quest/${id}`. None for a draft that is worth nothing without its page. */
  form: string | undefined
  /** What it is called, as it fits into "Discard unsaved … changes and leave this view?". */
  subject: string
  /** The record as it is by now, or what the form shows of it; none while there is none. */
  stored?: T | undefined
  /** What the form begins with where nothing is stored. */
  blank?: () => T
  /**
   * What stands there unsaved from the beginning, such as a copy. What an earlier page left of this form doesn't mix with
   * it, and waits for the next one.
   */
  begun?: T | undefined
  /** The record with the changes of both; nothing where they clash and nobody is preferred. */
  merge?: (base: T, mine: T, theirs: T, prefer?: 'mine' | 'theirs') => T | undefined
  isSame?: (a: T, b: T) => boolean
  /** What stays on the device, where a part of the draft goes with its page. */
  kept?: (draft: T) => T
  /** What was written, for whoever loses their seat in a room over it, or the record. */
  textOf?: (draft: T) => string
  /** Asks in its own words whether it may go. */
  ask?: OpenDraft['ask']
  /** What it answers is decided: nothing of it is kept any longer. What wasn't sent is handed back. */
  isOver?: boolean
  /** Holds what is worth nothing without its page, too: a chosen file, a place that was tapped on a map. */
  isHolding?: boolean | undefined
}

/** Whose account the forms in here belong to, whatever campaign is open; without one, they are the campaign's. */
export const DraftAccountContext = createContext<string | undefined>(undefined)

interface Edited<T> {
  keeper: DraftKeeper
  /** The stored record that the draft was made of. */
  base: T
  draft: T
  /** What was stored when this was saved: until the record changes, it is taken for the saved one. */
  savedOver?: T | undefined
  /** The record before a save that is on its way began to show in it: a room may still refuse that, and take it back. */
  unsettled?: T | undefined
  /** An earlier page ended before it was saved. */
  isBroughtBack: boolean
  wasSent?: boolean | undefined
  /** What was only brought back stays on the device, whoever leaves the form. */
  isTouched: boolean
}

export type Draft<T extends object> = ReturnType<typeof useDraft<T>>

export function useDraft<T extends object>(options: DraftOptions<T>) {
  const { form, subject, stored, blank, begun, merge = mergeUnlessClashing, isSame = sameParts, textOf, ask } = options
  const { isOver = false, isHolding = false, kept = (whole) => whole } = options
  useSeat()
  useRoomLink()
  const accountId = use(DraftAccountContext)
  const ownPlace = accountId === undefined ? campaignDraftPlace() : accountDraftPlace(accountId)
  const place = form === undefined ? undefined : ownPlace
  const topic = () => {
    const id = recordOf(form)
    return id !== undefined && holds(getWholeTable(), id) ? { id, subject } : undefined
  }
  const begin = (keeper = draftKeeper(place, form, topic)): Edited<T> => {
    const start = (stored ?? blank?.()) as T
    return { keeper, base: start, draft: begun ?? start, isBroughtBack: false, isTouched: begun !== undefined }
  }
  const [last, setEdited] = useState(begin)
  let edited = last
  // What somebody has begun to write stays theirs, whoever gets the seat.
  const isOther = last.keeper.form !== form || (last.keeper.place !== place && isSame(last.draft, last.base))
  if (isOther) edited = begin()
  const isAwaited = stored !== undefined && edited.savedOver !== undefined && sameParts(stored, edited.savedOver)
  if (edited.savedOver && !isAwaited) edited = { ...edited, savedOver: undefined }
  const theirs = isAwaited ? edited.base : stored
  if (theirs && !isSame(theirs, edited.base)) {
    const from = edited.unsettled ?? edited.base
    const merged = merge(from, edited.draft, theirs)
    const isOwn = isSaving() && merged !== undefined && isSame(merged, edited.draft)
    const unsettled = isOwn ? from : undefined
    if (merged) edited = { ...edited, base: theirs, draft: merged, unsettled }
    else if (edited.unsettled) edited = { ...edited, base: from, unsettled }
  }
  if (edited !== last) setEdited(edited)

  const { keeper, base, draft } = edited
  const isDirty = !isOver && !isSame(draft, base)
  const isNew = stored === undefined
  const isBegun = begun !== undefined
  const bringBack = useEffectEvent((found: KeptFields) =>
    setEdited((now) => (now.keeper === keeper ? broughtBack(now, found, isSame(now.draft, now.base)) : now)),
  )
  useEffect(() => {
    if (!isBegun) void keeper.find().then((found) => found && bringBack(found))
    return keeper.open()
  }, [keeper, isBegun])
  const keep = useEffectEvent((written: T) => {
    const lasting = kept(written)
    if (isSame(lasting, base)) keeper.forget()
    else keeper.keep(isNew ? {} : base, lasting)
  })
  useEffect(() => {
    if (isDirty) keep(draft)
    else keeper.forget()
  }, [keeper, isDirty, isNew, base, draft])
  useDraftGuard(
    (isDirty && edited.isTouched) || isHolding,
    subject,
    isDirty && textOf ? textOf(draft) : '',
    ask,
    keeper,
  )
  const [tableBefore] = useState(getWholeTable)
  const leave = useEffectEvent(() => {
    if (isNew || !isDirty || !edited.isTouched || place !== campaignDraftPlace()) return
    const table = getWholeTable()
    const id = recordOf(form)
    // Some records, such as books, lie elsewhere.
    if (!table || id === undefined || holds(table, id) || !holds(tableBefore, id)) return
    keeper.forget()
    const text = textOf ? textOf(draft) : newText(base, draft)
    // Whoever removes the record here has just agreed to that.
    if (text && !isSaving() && !isDiscarding()) handBack(removedText(subject), text)
  })
  useEffect(() => () => leave(), [])
  const handBackOver = useEffectEvent(() => {
    if (edited.isTouched && !isSame(draft, base))
      void handBackUnsaved(subject, textOf ? textOf(draft) : newText(base, draft))
  })
  // Somebody else decided it, or took it back. Who decides it here has settled the draft by then.
  useEffect(() => {
    let isOpen = isOver
    if (isOpen) void settledSaves().then(() => isOpen && handBackOver())
    return () => void (isOpen = false)
  }, [isOver])

  const setDraft = useCallback((next: SetStateAction<T>) => {
    setEdited((now) => ({ ...now, draft: typeof next === 'function' ? next(now.draft) : next, isTouched: true }))
  }, [])
  /** Drawn at once: whoever goes on from here to another screen isn't asked about what is saved, or gone. */
  const end = (next: (now: Edited<T>) => Edited<T>) => {
    keeper.forget()
    flushSync(() => setEdited(next))
  }
  const discard = (): void => end(() => begin(keeper))
  const change = useCallback((fields: Partial<T>) => setDraft((now) => ({ ...now, ...fields })), [setDraft])
  return {
    ...inputsFor(draft, change),
    draft,
    base,
    isDirty,
    /** The record changed elsewhere where it was edited here. */
    isClashing: theirs !== undefined && !isSame(theirs, base),
    isBroughtBack: isDirty && edited.isBroughtBack,
    /** That page ended while something was being sent. A record would show whether it was this. */
    wasSent: isNew && edited.wasSent === true,
    change,
    setDraft,
    decide: (prefer: 'mine' | 'theirs'): void => {
      const decided = theirs && merge(base, draft, theirs, prefer)
      if (decided) setEdited({ ...edited, base: theirs, draft: decided, isTouched: true })
    },
    /**
     * It was saved, perhaps a little tidier than it was `sent`, or only a part of it; what was edited since stays, and so
     * does what wasn't sent.
     */
    settle: (saved = draft, sent = draft): void =>
      end((now) => {
        const since = merge(sent, now.draft, saved, 'mine') ?? now.draft
        return { ...now, base: saved, draft: since, savedOver: stored, unsettled: undefined, isBroughtBack: false }
      }),
    /** Shows what is stored, or a blank form. */
    discard,
    /** The same once the user agrees; true when it did. */
    reload: async (title: string, body?: string): Promise<boolean> => {
      if (isDirty && !(await askConfirm({ title, ...(body && { body }), tone: 'discard' }))) return false
      discard()
      return true
    },
    /** Of a list, it was the first. The next one follows, or waits for whoever closed the form meanwhile. */
    goOnWith: (next: T): void => {
      keeper.forget()
      keeper.keep(isNew ? {} : base, kept(next))
      keeper.wait?.()
      flushSync(() => setEdited({ ...begin(keeper), draft: next, isTouched: true }))
    },
    /** What was written is in the user's own hands. */
    giveUp: keeper.giveUp,
  }
}

/** A form's name has the record's id after its kind. */
const recordOf = (form = ''): string | undefined => form.split('/')[1]

/** All that wasn't edited is as the record has it by now. What was typed while it was looked for is newer. */
function broughtBack<T extends object>(
  now: Edited<T>,
  { was, is, wasSent }: KeptFields,
  isUntyped: boolean,
): Edited<T> {
  const before: Partial<Record<string, unknown>> = { ...now.base }
  const typed = isUntyped ? [] : Object.entries(now.draft).filter(([name, value]) => !sameParts(value, before[name]))
  const draft = { ...now.base, ...is, ...Object.fromEntries(typed) }
  return { ...now, base: { ...now.base, ...was }, draft, isBroughtBack: true, wasSent }
}

/** The draft of a form for one text that is sent, such as a reply. Once that is recorded, the form is empty again. */
export function useTextDraft(
  options: Pick<DraftOptions<{ text: string }>, 'form' | 'subject' | 'isOver' | 'isHolding'>,
) {
  const edit = useDraft({ ...options, blank: () => ({ text: '' }), textOf: ({ text }) => text })
  const { change, discard, settle, draft } = edit
  return {
    ...edit,
    settle: discard,
    /** Puts another text in place of this one, which nobody has typed. */
    settleAs: (text: string) => settle({ text }),
    text: draft.text,
    write: (text: string) => change({ text }),
  }
}
