import { confirmDiscard, getDialog, isDiscardAgreed, settleDialog } from '#platform/dialogs.ts'
import { createListeners } from '#platform/listeners.ts'
import { isSaving, noticing } from '#platform/saves.ts'
import { endedToken, isEndedToken } from '#rooms/account-service/account-request.ts'
import { getSeat } from '#storage/device/seat.ts'
import { roomLink } from '#storage/state/room-link.ts'
import type { PaneSide } from '../panes/pane-side.ts'
import { showDraftElsewhere } from './drafts-elsewhere.ts'

/** What a screen has that isn't saved yet. */
export interface OpenDraft {
  /** As it fits into "Discard unsaved … changes and leave this view?". */
  subject: string
  /** The pane that shows the screen, while there are two. */
  side?: PaneSide | undefined
  /** Only another screen takes it away, not another address of the same one. */
  stays?: boolean
  /** Asks in its own words whether it may go, where more is at stake than what was typed. */
  ask?: (() => Promise<boolean>) | undefined
  /** The user agreed to lose it. */
  giveUp?: (() => void) | undefined
  /** Lets it wait on the device until the same person is back; false where it can't. */
  wait?: (() => boolean) | undefined
  /** Nobody here can save it now, whoever's turn it is. */
  isHeld?: boolean | undefined
  /** Brings the form into view, where another section may have taken its place. */
  show?: (() => void) | undefined
}

const drafts = new Set<OpenDraft>()
const { subscribe, notify } = createListeners()

/** Gives the way to say that it is saved, or gone. */
export function registerDraft(draft: OpenDraft): () => void {
  drafts.add(draft)
  const hide = showDraftElsewhere(draft.subject, draft.wait !== undefined)
  return () => {
    drafts.delete(draft)
    hide()
    notify()
  }
}

/** What would be lost: in one pane, or in the whole window. */
export function openDrafts(side?: PaneSide): OpenDraft[] {
  return [...drafts].filter((draft) => side === undefined || draft.side === side)
}

export const draftSubjects = (side?: PaneSide): string[] => openDrafts(side).map(({ subject }) => subject)

/** When the user agreed to lose them. The router asks each form in turn, and one answer is for all. */
const agreedAt = new WeakMap<OpenDraft, number>()
const isAgreed = (draft: OpenDraft) => performance.now() - (agreedAt.get(draft) ?? -Infinity) < 1000

/**
 * Nor can players save much in somebody else's turn, or anybody whose account was signed out by itself, until they went to
 * another screen to sign in. What they write stays on the device, and is there when they are back.
 */
const canSaveNothing = () =>
  roomLink().viewOnly === true || (!roomLink().mine && getSeat().role === 'player') || isEndedToken(endedToken.read())

/**
 * Asks once for all of them, but for those that ask for themselves. What is being saved just now isn't lost. Only what goes
 * with its `screen` may wait: a form that is closed on it, such as a route's, is empty then.
 */
export async function mayGo(endangered: readonly OpenDraft[], goesWith?: 'screen'): Promise<boolean> {
  if (isDiscardAgreed() || endangered.every(isAgreed)) return true
  if (isSaving()) await untilSaved(endangered)
  const left = endangered.filter(
    (draft) => drafts.has(draft) && !(goesWith && (draft.isHeld || canSaveNothing()) && draft.wait?.()),
  )
  for (const { ask } of left) if (ask && !(await ask())) return false
  const subjects = left.flatMap(({ ask, subject }) => (ask ? [] : subject))
  if (subjects.length > 0) {
    const answer = await askUnlessSaved(subjects)
    if (answer === 'stay') left.find(({ ask, show }) => !ask && show)?.show?.()
    if (answer !== 'discard') return answer === 'saved'
  }
  for (const draft of left) {
    draft.giveUp?.()
    agreedAt.set(draft, performance.now())
  }
  return true
}

/** What is saved at last, on a slow line, needs no answer any more: the question goes, and the user goes on. */
async function askUnlessSaved(subjects: readonly string[]): Promise<'discard' | 'stay' | 'saved'> {
  const answer = confirmDiscard(subjects)
  const question = getDialog()?.id
  let isSaved = false
  const stop = subscribe(() =>
    // A form that is drawn anew names its draft anew at once.
    setTimeout(() => {
      if (isSaved || question === undefined || openDrafts().some(({ subject }) => subjects.includes(subject))) return
      isSaved = getDialog()?.id === question
      settleDialog(question, false)
    }),
  )
  const isYes = await answer
  stop()
  return isSaved ? 'saved' : isYes ? 'discard' : 'stay'
}

/** As long as whoever leaves a screen waits for its save, in milliseconds. */
const patience = 3000

async function untilSaved(endangered: readonly OpenDraft[]): Promise<void> {
  const start = performance.now()
  let savedAt = start
  while (
    endangered.some((draft) => drafts.has(draft)) &&
    performance.now() < Math.min(start + patience, savedAt + noticing)
  ) {
    await new Promise((done) => setTimeout(done, 20))
    if (isSaving()) savedAt = performance.now()
  }
}
