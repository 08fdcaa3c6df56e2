/*
 * Asks the DM who will play the released characters next, then frees the seats one after the
 * other. The same dialog serves one seat or several, with tick boxes only for several. What was
 * ticked is narrowed at each render to the seats that are still free, and that narrower list is
 * what gets released. After a single release, an invitation found with the departed seat is copied
 * for handing on.
 */
import { type ReactNode, useState } from 'react'
import type { SeatEntry } from '#contract/rooms/room-answers.ts'
import { useLedgerValue } from '#ledger/use-ledger.ts'
import { findById } from '#model/base/index-of-id.ts'
import { getRoomState } from '#rooms/room-state-store.ts'
import { LinkButton } from '#ui/controls/text-button.tsx'
import { Button } from '#ui/controls/button.tsx'
import { TickRows } from '#ui/controls/tick-rows.tsx'
import { DialogFoot, ThemedDialog } from '#ui/dialogs/themed-dialog.tsx'
import { copyFreshInvitation } from './hand-out.ts'
import { useRoomActions } from './room-action.tsx'

interface ReleaseButtonProps {
  /**
   * The count decides the form: one seat gives a ghost button, two or more a text link and the
   * tick list.
   */
  seats: readonly SeatEntry[]
  /** Says whose seat it is, where the button's text alone doesn't. */
  label?: string
  children: ReactNode
}

/** Frees the characters that some people play. Only the DM knows whether the same person will go on with it. */
export function ReleaseButton({ seats, label, children }: ReleaseButtonProps) {
  const { isLocked, changeRoom } = useRoomActions()
  const purses = useLedgerValue((table) => table.purses) ?? []
  const [isAsking, setAsking] = useState(false)
  // Holds ids, not seats, so the ticks outlast a new seats array from the parent.
  const [chosen, setChosen] = useState<readonly string[]>([])
  // Of three seats with 0, 2 and 0 pending, the first and third are free. A lone seat with 2
  // pending counts as free all the same.
  const areSeveral = seats.length > 1
  /** Only one who is released alone may be in their turn: the room says why that can't be. */
  const free = seats.filter(({ pending }) => pending === 0 || !areSeveral).map(({ id }) => id)
  // Whoever joins while the DM decides isn't among them, nor who begins their turn.
  const leaving = chosen.filter((id) => free.includes(id))
  // Everybody free at the press starts out ticked. A player whose turn ends later isn't ticked by
  // that, since their id was never put into `chosen`.
  const ask = () => {
    setChosen(free)
    setAsking(true)
  }
  const release = async (isSamePlayer: boolean) => {
    setAsking(false)
    const [only = ''] = areSeveral ? [] : leaving
    // Noted before the release, while the seat is still listed among the seats; afterwards it is
    // looked for among the departed.
    const character = findById(getRoomState().seats, only)?.purseId
    // One changeRoom spans the whole loop, so no other action gets in between. A rejection at the
    // second of three ends the loop before the third is asked, and doesn't take back the first.
    await changeRoom(async (room) => {
      for (const seatId of leaving) await room.seatAction('release', seatId, { isSamePlayer })
    })
    // Read anew, because the values from the render are older than the release. Without an
    // invitation there, nothing is copied; for several seats the dialog points to Room settings
    // instead.
    const room = getRoomState()
    const invitation = findById(room.departed, only)?.invitation
    if (invitation) await copyFreshInvitation(room, invitation, character)
  }
  const trigger = { 'aria-label': label, disabled: isLocked, onClick: ask, children }
  return (
    <>
      {areSeveral ? <LinkButton {...trigger} /> : <Button variant="ghost" {...trigger} />}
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
        {areSeveral && (
          <fieldset className="mt-3">
            <legend>Untick those who are back already. They play on.</legend>
            <TickRows
              rows={seats.map((seat) => ({
                id: seat.id,
                name: findById(purses, seat.purseId ?? '')?.name ?? seat.name,
                ...(seat.pending > 0 && { disabled: true, hint: 'Their turn has to end first, or be skipped.' }),
              }))}
              ticked={leaving}
              onTick={setChosen}
            />
          </fieldset>
        )}
        <p className="mt-3">
          <strong>
            {areSeveral
              ? 'Who will play them next?'
              : `${seats[0]?.name} plays the character now. Who will play it next?`}
          </strong>{' '}
          The same player finds their private messages and notes again. For a new device, send them, and nobody else,{' '}
          {areSeveral ? 'their fresh invitation from Room settings' : 'the invitation that is copied then'}. Somebody
          else gets only the character.
        </p>
        <DialogFoot>
          <Button variant="secondary" disabled={leaving.length === 0} onClick={() => void release(true)}>
            The same player{areSeveral && 's'}
          </Button>
          <Button variant="secondary" disabled={leaving.length === 0} onClick={() => void release(false)}>
            Somebody else
          </Button>
        </DialogFoot>
      </ThemedDialog>
    </>
  )
}
