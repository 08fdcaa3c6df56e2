/*
 * Shows the banner for the time between sessions, with explanations and two actions added for the
 * DM alone. Both buttons hand changeRoom a callback on the room and a text that goes with it, and
 * both are disabled while isLocked is set. Nothing is kept here: the role in the room state
 * decides what is rendered.
 */
import { useRoomState } from '#ledger/use-room-state.ts'
import { Button } from '#ui/controls/button.tsx'
import { useRoomActions } from './room-action.tsx'

const leftText =
  'Room left online. What you change here from now on stays on this device. To prepare for the room, open it from My account.'

/** Between sessions, the room is there to be looked at. */
export function EndedSession() {
  // Every role but 'dm' gets the first sentence alone, in a status region that screen readers
  // announce when it changes.
  const { role } = useRoomState()
  const { isLocked, changeRoom } = useRoomActions()
  return (
    // The DM hears it from what they pressed.
    <div role={role === 'dm' ? undefined : 'status'} className="banner">
      <div className="grid gap-1">
        <p className="font-semibold">
          Session ended · Room remains online for viewing sheets and campaign information.
        </p>
        {role === 'dm' && (
          <>
            <p>DM preparation remains available. Resume play when players should act again.</p>
            <p>The join link changes then. Players who have joined don’t need the new one.</p>
            <p>
              “Leave room online” is for opening another campaign. What you change here after that doesn’t reach the
              room.
            </p>
          </>
        )}
      </div>
      {role === 'dm' && (
        <div className="actions">
          <Button disabled={isLocked} onClick={() => void changeRoom((room) => room.resumePlay(), 'Play resumed.')}>
            Resume play
          </Button>
          <Button
            variant="secondary"
            disabled={isLocked}
            onClick={() => void changeRoom((room) => room.leaveRoomOnline(), leftText)}
          >
            Leave room online
          </Button>
        </div>
      )}
    </div>
  )
}
