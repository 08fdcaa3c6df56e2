import { failureText } from '#ledger/run.ts'
import { toast } from '#platform/toasts.ts'
import { roomLink } from '#storage/state/room-link.ts'

/** For a DM who needs another campaign than the room's: no button has the name of what the refusals ask for. */
export const wayOutOfRoom = 'To leave the room, end play in Multiplayer, then press “Leave room online” there.'

/** Says why the campaigns of this device stay as they are. */
export function tellRefusal(error: unknown, fallback: string): void {
  const text = failureText(error, fallback)
  if (roomLink().joined) toast.error(text, { description: wayOutOfRoom })
  else toast.error(text)
}
