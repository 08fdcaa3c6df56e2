import { askConfirm, type ConfirmOptions } from '#platform/dialogs.ts'
import { draftSubjects } from '#shell/drafts/open-drafts.ts'
import { usePaneSide } from '#shell/panes/pane-side.ts'

/** Asks before a sheet with unsaved changes gives way to another one. */
export function useMayLeave() {
  const side = usePaneSide()
  return async (question: ConfirmOptions) =>
    draftSubjects(side).length === 0 || (await askConfirm({ ...question, tone: 'discard' }))
}
