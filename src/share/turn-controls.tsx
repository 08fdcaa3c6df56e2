/*
 * Shows the state of the session and offers the actions that move it on. TurnControls turns the
 * room state into a line of text and picks the buttons: the one whose turn it is can end it, the
 * host can skip someone else's, and the host alone gets the mode switch. All changes to the room
 * go through useRoomActions, whose isLocked disables the controls.
 */
import { useRoomState } from '#ledger/use-room-state.ts'
import { asSentence } from '#model/base/text.ts'
import type { RoomState } from '#storage/state/room-state.ts'
import { Button } from '#ui/controls/button.tsx'
import { SegmentedControl } from '#ui/controls/segmented-control.tsx'
import { NavigationEmblem } from '#ui/icons/navigation-emblem.tsx'
import { Initial } from '#ui/icons/person.tsx'
import { useSeatsCalled } from './participants.tsx'
import { type RoomMode, roomModes } from './room-modes.ts'
import { useRoomActions } from './room-action.tsx'

/** Whose move it is, and how that goes on. */
export function TurnControls() {
  const room = useRoomState()
  const { role, live, mine, viewOnly, who } = room
  const [called] = useSeatsCalled()
  const { isLocked, isOnline, changeRoom } = useRoomActions()
  const isHost = role === 'dm'
  const [state, next] = turnLine(room)
  // Offline, the note about waiting changes replaces the usual second sentence. In live mode this
  // reads "Everyone can make changes. Changes wait for the connection." An ended session keeps its
  // own sentence, connected or not.
  const more = isOnline || viewOnly ? next : 'Changes wait for the connection.'
  // Decides between the face of the one who is called and the party emblem. With nobody called,
  // the name in the room state stands in.
  const hasTurns = !live && !viewOnly
  // All else is told above, and the DM alone goes on from here.
  const isOver = viewOnly && !isHost
  // After the session has ended, a player sees this section only in turn mode and on their own
  // turn, because there is still a turn to submit. The return has to stay below the hooks, which
  // React needs to run in the same order on each render.
  if (isOver && (live || !mine)) return null
  return (
    <section className="hub-turn" aria-label="Session mode and turn">
      {hasTurns ? (
        <Initial name={called?.name ?? who} className="hub-turn-face" />
      ) : (
        <span aria-hidden className="who hub-turn-face">
          <NavigationEmblem icon="Party" size={32} />
        </span>
      )}
      <div className="hub-turn-line">
        <p>
          <strong>{state}</strong> {!isOver && more}
        </p>
        {!isHost && !isOver && <p>The DM runs this room in {live ? 'Live' : 'Turn-based'} mode.</p>}
        {isHost && viewOnly && !live && (
          <p>Existing turn controls still advance turns during DM preparation; they do not resume player play.</p>
        )}
      </div>
      {!live && mine && (
        <Button
          variant={viewOnly ? 'secondary' : 'primary'}
          disabled={isLocked}
          onClick={() => void changeRoom((tools) => tools.endTurn(), 'Turn ended.')}
        >
          {viewOnly ? 'Submit preparation & end turn' : 'Submit changes & end turn'}
        </Button>
      )}
      {!live && !mine && isHost && (
        <Button
          variant="secondary"
          disabled={isLocked}
          onClick={() => void changeRoom((tools) => tools.skipTurn(), 'Turn skipped.')}
        >
          {viewOnly ? 'Skip turn during preparation' : 'Skip this turn'}
        </Button>
      )}
      {isHost && <ModeControl />}
    </section>
  )
}

/** What stands out, and what else there is to say. */
function turnLine({ live, mine, viewOnly, who }: RoomState): [string, string?] {
  // The order of the tests is the order of precedence. An ended session is announced as such even
  // if the room is live or the turn is the user's own, and live mode hides whose turn it is.
  if (viewOnly) return ['Session ended.', 'Players can view their sheets and campaign information.']
  if (live) return ['Everyone can make changes.']
  // While waiting for someone else there is no second entry, so it is undefined and nothing
  // follows the bold text.
  return mine ? ['Your turn.', 'Submit your changes when you’re done.'] : [asSentence(`Waiting for ${who}`)]
}

/**
 * Switches between live and turns once the host has confirmed. The same choice does two things: in
 * an ended session it resumes play in the chosen mode, otherwise it changes the mode of the
 * running one.
 */
function ModeControl() {
  const { live, viewOnly } = useRoomState()
  const { isLocked, changeWhenSure } = useRoomActions()
  const current: RoomMode = live ? 'live' : 'turns'
  // The question has to match the call made in onChange. Both depend on viewOnly, so a change to
  // one branch needs the same change in the other.
  const question = viewOnly
    ? {
        title: 'Resume play in the selected mode?',
        body: 'This resumes player gameplay in the selected mode. Existing sheets, records and room memberships remain.',
        confirmLabel: 'Resume play',
      }
    : {
        title: 'Change session mode?',
        body: 'Players must submit or discard pending changes before the mode can change.',
        confirmLabel: 'Change mode',
      }
  return (
    <SegmentedControl
      label="Session mode"
      value={current}
      options={roomModes}
      disabled={isLocked}
      onChange={(mode) =>
        mode !== current &&
        void changeWhenSure(question, (room) => (viewOnly ? room.resumePlay(mode) : room.setRoomMode(mode)))
      }
    />
  )
}
