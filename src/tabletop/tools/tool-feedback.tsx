import { useSettledRoom } from '#shell/connection/use-settled-room.ts'
import { ErrorLine } from '#ui/messages/error-line.tsx'

/** What became of the last action, and how the room is. */
export function ToolFeedback({ notice, error }: { notice: string; error: string }) {
  return (
    <>
      <p role="status" className="sr-only">
        {notice}
      </p>
      <ErrorLine>{error}</ErrorLine>
      <RoomLine />
    </>
  )
}

/** Seen only while something is the matter. */
function RoomLine() {
  const { joined, mine, who, status, pending, error, viewOnly } = useSettledRoom()
  if (!joined) return null
  const isIdle = status !== 'attention' && status !== 'saving' && pending === 0 && mine
  if (viewOnly && isIdle)
    return (
      <p role="status" className="map-room-line">
        The map waits until the DM resumes play.
      </p>
    )
  return (
    <p role="status" className={isIdle ? 'sr-only' : 'map-room-line'}>
      {connectionText(status, pending, error)}
      {!mine && ` · Waiting for ${who}`}
    </p>
  )
}

function connectionText(status: string, pending: number, error: string): string {
  if (status === 'attention') return `Reconnect required · ${error}`
  if (status === 'saving') return 'Sending map changes…'
  if (pending > 0) return `${pending} ${pending === 1 ? 'action' : 'actions'} pending`
  return 'Shared campaign connected'
}
