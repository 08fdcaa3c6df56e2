import { askConfirm } from '#platform/dialogs.ts'
import type { RoomTools } from '#rooms/resume-room.ts'

/** Drops what waits for the room, if its user wants that; gives whether nothing waits any more. */
export async function discardWhenSure({ exportPendingActions, discardPendingOnServer }: RoomTools): Promise<boolean> {
  const isSure = await askConfirm({
    title: 'Discard pending actions?',
    body: 'These unsubmitted actions will be removed and the server copy restored.',
    tone: 'danger',
    copy: exportPendingActions,
    confirmLabel: 'Discard',
  })
  if (isSure) await discardPendingOnServer()
  return isSure
}
