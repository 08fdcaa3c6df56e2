import { confirmDiscard, isDiscardAgreed } from '#platform/dialogs.ts'
import type { PaneSide } from '../panes/pane-side.ts'

/** What a screen has that isn't saved yet. */
export interface OpenDraft {
  /** As it fits into "Discard unsaved … changes and leave this view?". */
  subject: string
  /** The pane that shows the screen, while there are two. */
  side?: PaneSide | undefined
  /** Asks in its own words whether it may go, where more is at stake than what was typed. */
  ask?: (() => Promise<boolean>) | undefined
}

const drafts = new Set<OpenDraft>()

/** Gives the way to say that it is saved, or gone. */
export function registerDraft(draft: OpenDraft): () => void {
  drafts.add(draft)
  return () => void drafts.delete(draft)
}

/** What would be lost: in one pane, or in the whole window. */
export function openDrafts(side?: PaneSide): OpenDraft[] {
  return [...drafts].filter((draft) => side === undefined || draft.side === side)
}

export const draftSubjects = (side?: PaneSide): string[] => openDrafts(side).map(({ subject }) => subject)

/** Asks once for all of them, but for those that ask for themselves. */
export async function mayGo(endangered: readonly Pick<OpenDraft, 'subject' | 'ask'>[]): Promise<boolean> {
  if (isDiscardAgreed()) return true
  for (const { ask } of endangered) if (ask && !(await ask())) return false
  const subjects = endangered.flatMap(({ ask, subject }) => (ask ? [] : subject))
  return subjects.length === 0 || confirmDiscard(subjects)
}
