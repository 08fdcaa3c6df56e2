import { must } from '#model/base/refusal.ts'
import { accountRequest } from '#rooms/account-service/account-request.ts'
import { awaitPlayer, loadRoomTools } from '#rooms/resume-room.ts'
import { getRoomState, hasPendingCommands } from '#rooms/room-state-store.ts'
import { confirmInAllWindows } from '#shell/drafts/context-guard.ts'
import { forgetAccountCopies } from '#storage/device/account-copies.ts'
import { forgetAccountSeats } from '#storage/device/room/device-copies.ts'
import { shownKey } from './shown-key.ts'

/** Signs out, and takes the account's seats off this device; false: the user thought better of it. */
export async function signOutAccount(onSignedOut: () => void): Promise<boolean> {
  if (!(await confirmInAllWindows())) return false
  must(!hasPendingCommands(), 'Submit or resolve your pending campaign actions before signing out.')
  const { joined, role } = getRoomState()
  const room = joined ? await loadRoomTools() : undefined
  if (role === 'dm') await room?.ensureHistoryForChange()
  await accountRequest('auth/sign-out', {})
  awaitPlayer()
  // Nobody is signed in any more, so whatever fails from here on must leave no seat behind.
  try {
    await room?.disconnectRoom(true)
  } finally {
    forgetAccountSeats()
    void forgetAccountCopies()
    shownKey.write(undefined)
    onSignedOut()
  }
  return true
}
