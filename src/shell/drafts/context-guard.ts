import { joinNames } from '#model/base/text.ts'
import { askConfirm, isDiscardAgreed, runAgreed } from '#platform/dialogs.ts'
import type { PaneSide } from '../panes/pane-side.ts'
import { draftSubjectsElsewhere } from './drafts-elsewhere.ts'
import { mayGo, openDrafts } from './open-drafts.ts'

/*
 * Another campaign or another role replaces every screen without a navigation, so whoever changes them asks here first
 * whether drafts may go.
 */

/** True: go ahead. Else the user is asked, and the action runs after a yes. */
export function guardContextChange(action?: () => void): boolean {
  const drafts = openDrafts()
  if (isDiscardAgreed() || drafts.length === 0) return true
  void mayGo(drafts).then((isYes) => {
    if (isYes && action) runAgreed(action)
  })
  return false
}

export const confirmContextChange = (): Promise<boolean> => mayGo(openDrafts())

export function runWithContextGuard(action: () => void): void {
  if (guardContextChange(action)) action()
}

/** Asks once for all that a pane would lose, or the window where it shows one screen. */
export const confirmPaneClose = (side: PaneSide | undefined): Promise<boolean> => mayGo(openDrafts(side), 'screen')

/** For what takes the campaign away from every window of the device, until the same person is back. */
export async function confirmInAllWindows(): Promise<boolean> {
  return (await confirmContextChange()) && confirmInOtherWindows(undefined, true)
}

/** For a device that somebody else gets: what is kept in the name of whoever wrote it waits for them. */
export async function confirmOtherSeat(): Promise<boolean> {
  const endangered = openDrafts().filter(({ wait }) => !wait?.())
  return (await mayGo(endangered)) && confirmInOtherWindows(undefined, true)
}

/** The same for what replaces or removes one campaign, whose database is named, while this window stays as it is. */
export async function confirmInOtherWindows(database?: string, isWaitingEnough = false): Promise<boolean> {
  const subjects = await draftSubjectsElsewhere(database, isWaitingEnough)
  if (subjects.length === 0) return true
  return askConfirm({
    title: 'Discard unsaved changes?',
    body: `Another window has unsaved ${joinNames(subjects)} changes. They are lost if you go on.`,
    tone: 'discard',
  })
}
