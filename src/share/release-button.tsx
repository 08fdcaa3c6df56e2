import { type ReactNode, useState } from 'react'
import { Button } from '#ui/controls/button.tsx'
import { DialogFoot, ThemedDialog } from '#ui/dialogs/themed-dialog.tsx'
import { useRoomActions } from './room-action.tsx'

interface ReleaseButtonProps {
  seatId: string
  /** Says whose seat it is, where the button's text alone doesn't. */
  label?: string
  children: ReactNode
}

/** Frees the character that somebody plays. Only the DM knows whether the same person will go on with it. */
export function ReleaseButton({ seatId, label, children }: ReleaseButtonProps) {
  const { isLocked, changeRoom } = useRoomActions()
  const [isAsking, setAsking] = useState(false)
  const release = (isSamePlayer: boolean) => {
    setAsking(false)
    void changeRoom((room) => room.seatAction('release', seatId, { isSamePlayer }))
  }
  return (
    <>
      <Button variant="ghost" aria-label={label} disabled={isLocked} onClick={() => setAsking(true)}>
        {children}
      </Button>
      <ThemedDialog open={isAsking} onOpenChange={setAsking} title="Release this character?" role="alertdialog">
        <p>
          Their old connection will stop working. They can join again with a current session invitation. Pending actions
          must be resolved first.
        </p>
        <p className="mt-3">
          <strong>Who will play the character next?</strong> Private messages and notes stay with the old player, who
          finds them again under the same name, also on a new phone. What is on the sheet stays with the character.
        </p>
        <DialogFoot>
          <Button variant="secondary" onClick={() => release(true)}>
            The same player
          </Button>
          <Button variant="secondary" onClick={() => release(false)}>
            Somebody else
          </Button>
        </DialogFoot>
      </ThemedDialog>
    </>
  )
}
