/*
 * Shows how far ended sessions have arrived, from the history state, and offers to stop waiting
 * through a confirmed room action. With nothing arriving it renders nothing.
 */
import { ArrivingSessions } from '#shell/history/arriving-sessions.tsx'
import { useHistoryState } from '#shell/history/use-history.ts'
import { Button } from '#ui/controls/button.tsx'
import { useRoomActions } from './room-action.tsx'

/** Shows the DM how far the campaign's past has come online, and the way out when the device that has it is lost. */
export function SessionsOnTheirWay() {
  const { arriving } = useHistoryState()
  const { isLocked, changeWhenSure } = useRoomActions()
  // Stands after both hooks, because React needs the same hooks on every render, whether or not
  // something is arriving.
  if (!arriving) return null
  const giveUp = () =>
    changeWhenSure(
      {
        title: 'Go on without the missing sessions?',
        body: 'Do this only if the device that put the campaign online is lost. The room then waits for them no longer, so that you can save and close the campaign without them. If the device does come back, it still sends them.',
        confirmLabel: 'Go on without them',
      },
      (room) => room.giveUpSessions(),
    )
  // The progress shows wherever sessions are arriving, but the button to give them up is left out
  // when arriving.isHere is set.
  return (
    <section className="banner" aria-label="Ended sessions on their way">
      <div className="grid grow gap-2">
        <ArrivingSessions {...arriving} />
        {!arriving.isHere && (
          <Button variant="secondary" disabled={isLocked} onClick={() => void giveUp()}>
            Go on without them
          </Button>
        )}
      </div>
    </section>
  )
}
