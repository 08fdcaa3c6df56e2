/*
 * Tells the user how the last map action ended and how the shared room stands. `ToolFeedback` gets
 * its notice, error and token moves from the caller, adds two buttons while a move is refused, and
 * ends with `RoomLine`. `RoomLine` reads the room and the connection through its own hooks, so it
 * can also stand alone. Its cases are tried in order and the first that fits is shown, so a new
 * case must go in at the right place.
 */
import { countOf } from '#model/base/text.ts'
import { useIsOnline } from '#platform/online-status.ts'
import { roomStatusLines } from '#rooms/status/room-status.ts'
import { TakeTurn } from '#shell/connection/turn-notice.tsx'
import { useSettledRoom } from '#shell/connection/use-settled-room.ts'
import { ArrowLink } from '#shell/links/arrow-link.tsx'
import { LinkButton } from '#ui/controls/text-button.tsx'
import { ErrorLine } from '#ui/messages/error-line.tsx'
import { type TokenMoving, useIsRefused } from './use-token-moving.ts'

interface ToolFeedbackProps {
  notice: string
  error: string
  moving: TokenMoving
  isBusy: boolean
}

/** What became of the last action, and how the room is. */
export function ToolFeedback({ notice, error, moving, isBusy }: ToolFeedbackProps) {
  const isRefused = useIsRefused(moving)
  // Both labels of the first button call the same `retry`; `isWalled` merely picks the wording.
  // Retrying is held back while the tools are busy, putting back is not.
  return (
    <>
      <p role="status" className="read-aloud">
        {notice}
      </p>
      <ErrorLine>{error}</ErrorLine>
      {isRefused && (
        <p className="map-notice">
          Not moved.
          <LinkButton disabled={isBusy} onClick={moving.retry}>
            {moving.isWalled() ? 'Move anyway' : 'Try again'}
          </LinkButton>
          <LinkButton onClick={() => moving.dropRefused()}>Put back</LinkButton>
        </p>
      )}
      <RoomLine />
    </>
  )
}

/** Seen only while something is the matter. Whose turn it is, is said on every screen (`HeardRoom`). */
export function RoomLine() {
  const room = useSettledRoom()
  const { joined, role, mine, live, who, status, pending, error, viewOnly } = room
  // Stands before the first return, because React needs the same hooks in each render.
  const isOnline = useIsOnline()
  if (!joined) return null
  if (!isOnline)
    return (
      <p role="status" className="map-room-line">
        {roomStatusLines(room, { online: false }).save}
      </p>
    )
  // Nothing is left to send or to repair. With 2 actions pending it is false, so the last
  // paragraph becomes a `status` and names the count.
  const isSent = status !== 'attention' && status !== 'saving' && pending === 0
  const isIdle = isSent && mine
  if (viewOnly && isIdle && role === 'player')
    return (
      <p role="status" className="map-room-line">
        The map waits until the DM resumes play.
      </p>
    )
  // What was done in one's turn waits until it is submitted.
  if (!live && mine && !viewOnly && status !== 'attention' && status !== 'saving')
    return (
      <p className="map-room-line">
        {/* In a fight, somebody else may be acting. */}
        Room: your turn{pending > 0 && ` · ${connectionText(status, pending, error)}`}.{' '}
        <ArrowLink href="/share">Submit your changes &amp; end it</ArrowLink>
      </p>
    )
  return (
    <p role={isSent ? undefined : 'status'} className={isIdle ? 'read-aloud' : 'map-room-line'}>
      {connectionText(status, pending, error)}
      {!mine && ` · Waiting for ${who}`}
      {!mine && role === 'dm' && (
        <>
          . <TakeTurn />
        </>
      )}
    </p>
  )
}

/**
 * The order matters: while the room is saving, 3 pending actions go unmentioned.
 */
function connectionText(status: string, pending: number, error: string): string {
  if (status === 'attention') return `Reconnect required · ${error}`
  if (status === 'saving') return 'Sending map changes…'
  if (pending > 0) return `${countOf(pending, 'action')} pending`
  return 'Shared campaign connected'
}
