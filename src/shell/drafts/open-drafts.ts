import type { PaneSide } from '../panes/pane-side.ts'

/** What a screen has that isn't saved yet. */
interface OpenDraft {
  /** As it fits into "Discard unsaved … changes and leave this view?". */
  subject: string
  /** The pane that shows the screen, while there are two. */
  side?: PaneSide | undefined
}

const drafts = new Set<OpenDraft>()

/** Gives the way to say that it is saved, or gone. */
export function registerDraft(draft: OpenDraft): () => void {
  drafts.add(draft)
  return () => void drafts.delete(draft)
}

/** What would be lost: in one pane, or in the whole window. */
export function draftSubjects(side?: PaneSide): string[] {
  return [...drafts].filter((draft) => side === undefined || draft.side === side).map(({ subject }) => subject)
}
