import { useRoomState } from '#ledger/use-room-state.ts'
import { useStored } from '#platform/store.ts'
import { endedToken, isEndedToken } from '#rooms/account-service/account-request.ts'
import { buttonClass } from '#ui/controls/button.tsx'
import { AppLink } from '../links/app-link.tsx'

/**
 * An account is signed out after thirty days, also in the middle of an evening. The room goes on by the DM's seat, but its
 * encounters belong to the account: the players' turn order would stand still, and nothing would say why.
 */
export function SessionEndedNotice() {
  const ended = useStored(endedToken)
  const { joined, role } = useRoomState()
  if (!joined || role !== 'dm' || !isEndedToken(ended)) return null
  return (
    <div role="status" className="banner">
      <p>Your account has been signed out. What you do in encounters stays on this device until you sign in again.</p>
      <AppLink href="/account" className={buttonClass('secondary')}>
        Sign in
      </AppLink>
    </div>
  )
}
