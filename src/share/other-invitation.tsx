/*
 * Settles what happens when an invitation is opened where a seat is already held. A link to the
 * same room gets a banner, one to a different room a dialog that offers to stay or to go over.
 * Whoever has an account's seat, or already one for the invited room, goes over at once through
 * onFollow; a guest is asked first, and gives up the old seat only after the invited room has been
 * looked up.
 */
import { useRouter } from '@tanstack/react-router'
import { AlertDialog } from 'radix-ui'
import { useRoomState } from '#ledger/use-room-state.ts'
import { must } from '#model/base/refusal.ts'
import { lookupRoom } from '#rooms/client/look-up-room.ts'
import type { RoomTools } from '#rooms/resume-room.ts'
import { TextLink } from '#shell/links/text-link.tsx'
import { Button } from '#ui/controls/button.tsx'
import { beginInside } from '#ui/dialogs/begin-inside.ts'
import { DialogFoot } from '#ui/dialogs/themed-dialog.tsx'
import { assertLeadsIn, type Invitation, useClearInvitation } from './invitation.ts'
import { isAccountSeat } from './other-tables.tsx'
import { useRoomActions } from './room-action.tsx'
import { seatsFor } from './way-back.tsx'

interface OtherInvitationProps {
  link: Invitation
  /** Shows the way into the invited room: the seat in this one stays. */
  onFollow: () => void
}

/** An invitation that was opened by somebody who already sits in a room. */
export function OtherInvitation({ link, onFollow }: OtherInvitationProps) {
  const room = useRoomState()
  const router = useRouter()
  const { isBusy, isLocked, changeWhenSure } = useRoomActions()
  const stay = useClearInvitation()
  // Only the codes are compared: a link to another session of the same room still gets the banner.
  if (link.code === room.code)
    return (
      <div role="status" className="banner">
        <p>
          You are already connected to room {room.code}.
          {room.role === 'dm' && (
            <span className="small block">
              To play a character here yourself, open the link on another device, or sign out in{' '}
              <TextLink href="/account">My account</TextLink> first.
            </span>
          )}
        </p>
        <Button variant="secondary" onClick={stay}>
          Stay in this room
        </Button>
      </div>
    )

  // Whoever sits in both rooms only goes over, as from “Your other tables”.
  const isOwn = isAccountSeat() || seatsFor(link).length > 0
  // For those whose seat doesn't stay. It doesn't call onFollow: leaving the room is its last
  // step.
  const switchRooms = () => {
    const question = {
      title: 'Switch to the invited room?',
      body: 'You will leave this room; your character becomes available for reassignment. Then you can choose a character in the invited room.',
      confirmLabel: 'Leave and continue',
    }
    // Keeps the query as it was at the press, while isSameLink reads the router afresh. If another
    // link lands during the question or the lookup, the two strings differ and the guest stays
    // seated.
    const asked = router.state.location.searchStr
    const isSameLink = () => router.state.location.searchStr === asked
    return changeWhenSure(question, (tools) => leaveForInvitation(tools, link, isSameLink))
  }
  // Open is constant and has no onOpenChange, so Escape doesn't close the dialog. Staying waits
  // only for isBusy and so works offline; switching also needs an unlocked room and nothing
  // pending.
  return (
    <AlertDialog.Root open>
      <AlertDialog.Portal>
        <AlertDialog.Overlay className="modal-overlay" />
        <AlertDialog.Content className="modal-pop" onOpenAutoFocus={beginInside}>
          <div className="modal-head">
            <AlertDialog.Title className="heading">Invitation to a different room</AlertDialog.Title>
          </div>
          <div className="modal-body">
            <AlertDialog.Description>
              This link is for room {link.code}. This device is still in room {room.code}; you have not joined the
              invited room.{' '}
              {room.pending > 0
                ? 'Stay here to submit or resolve pending actions before switching.'
                : isOwn
                  ? 'Your place in this one stays yours.'
                  : 'Choose which room to use.'}
            </AlertDialog.Description>
            <DialogFoot>
              <Button variant="secondary" disabled={isBusy} onClick={stay}>
                Stay in this room
              </Button>
              <Button disabled={isLocked || room.pending > 0} onClick={isOwn ? onFollow : () => void switchRooms()}>
                {isOwn ? 'Switch rooms' : 'Switch rooms…'}
              </Button>
            </DialogFoot>
          </div>
        </AlertDialog.Content>
      </AlertDialog.Portal>
    </AlertDialog.Root>
  )
}

/** A guest leaves the room only when the invited one is there to go to. */
async function leaveForInvitation(
  { leaveRoom }: RoomTools,
  link: Invitation,
  isSameLink: () => boolean,
): Promise<void> {
  // Leaving comes last because it gives up the character: a failed lookup or a changed link throws
  // before that. The link is compared after the lookup, since it can change during that wait, too.
  const { characters } = await lookupRoom(link.code, link.session)
  assertLeadsIn(link, characters)
  must(isSameLink(), 'The invitation changed. Review the current link before switching rooms.')
  await leaveRoom()
}
