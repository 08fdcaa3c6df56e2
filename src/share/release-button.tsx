import { type ReactNode, useState } from 'react'
import { Button } from '#ui/controls/button.tsx'
import { DialogFoot, ThemedDialog } from '#ui/dialogs/themed-dialog.tsx'
import { useRoomActions } from './room-action.tsx'

interface ReleaseButtonProps {
  seatIds: readonly string[]
  /** Says whose seat it is, where the button's text alone doesn't. */
  label?: string
  children: ReactNode
}

/** Frees the characters that some people play. Only the DM knows whether the same person will go on with it. */
export function ReleaseButton({ seatIds, label, children }: ReleaseButtonProps) {
  const { isLocked, changeRoom } = useRoomActions()
  const [isAsking, setAsking] = useState(false)
  const release = (isSamePlayer: boolean) => {
    setAsking(false)
    void changeRoom(async (room) => {
      for (const seatId of seatIds) await room.seatAction('release', seatId, { isSamePlayer })
    })
  }
  const areSeveral = seatIds.length > 1
  const trigger = { 'aria-label': label, disabled: isLocked, onClick: () => setAsking(true), children }
  return (
    <>
      {areSeveral ? <button type="button" className="link" {...trigger} /> : <Button variant="ghost" {...trigger} />}
      <ThemedDialog
        open={isAsking}
        onOpenChange={setAsking}
        title={areSeveral ? 'Release all characters?' : 'Release this character?'}
        role="alertdialog"
      >
        <p>
          Their old connection will stop working. They can join again with a current session invitation. Pending actions
          must be resolved first.
        </p>
        <p className="mt-3">
          <strong>{areSeveral ? 'Who will play them next?' : 'Who will play the character next?'}</strong> If it’s the
          same player, private messages and notes go to whoever next joins under that name, also on a new phone.
          Otherwise they stay with the old player. What is on the sheet stays with the character.
        </p>
        <DialogFoot>
          <Button variant="secondary" onClick={() => release(true)}>
            The same player{areSeveral && 's'}
          </Button>
          <Button variant="secondary" onClick={() => release(false)}>
            Somebody else
          </Button>
        </DialogFoot>
      </ThemedDialog>
    </>
  )
}
