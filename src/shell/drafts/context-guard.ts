import { confirmDiscard, isDiscardAgreed, runAgreed } from '#platform/dialogs.ts'
import type { PaneSide } from '../panes/pane-side.ts'
import { draftSubjects } from './open-drafts.ts'

/*
 * Another campaign or another role replaces every screen without a navigation, so whoever changes them asks here first
 * whether drafts may go.
 */

const endangered = () => (isDiscardAgreed() ? [] : draftSubjects())

/** True: go ahead. Else the user is asked, and the action runs after a yes. */
export function guardContextChange(action?: () => void): boolean {
  const subjects = endangered()
  if (subjects.length === 0) return true
  void confirmDiscard(subjects).then((isYes) => {
    if (isYes && action) runAgreed(action)
  })
  return false
}

export async function confirmContextChange(): Promise<boolean> {
  const subjects = endangered()
  return subjects.length === 0 || confirmDiscard(subjects)
}

export function runWithContextGuard(action: () => void): void {
  if (guardContextChange(action)) action()
}

/** Asks once for all that a pane would lose, or the window where it shows one screen. */
export async function confirmPaneClose(side: PaneSide | undefined): Promise<boolean> {
  const subjects = draftSubjects(side)
  return subjects.length === 0 || confirmDiscard(subjects)
}
