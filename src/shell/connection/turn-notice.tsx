import { useLocation } from '@tanstack/react-router'
import { useEffect, useRef, useState } from 'react'
import { reportFailure } from '#ledger/run.ts'
import { useRoomState } from '#ledger/use-room-state.ts'
import { askConfirm } from '#platform/dialogs.ts'
import { toast } from '#platform/toasts.ts'
import { loadRoomTools } from '#rooms/resume-room.ts'
import { LinkButton } from '#ui/controls/text-button.tsx'
import { openDrafts } from '../drafts/open-drafts.ts'
import { readAppUrl } from '../links/app-paths.ts'
import { useSplitView } from '../panes/split-view.ts'
import { tellsOfRoom } from './offline-notice.tsx'

/** What the DM writes there is for the device or the account, or is saved on anybody's turn. */
const needsNoTurn = /^\/(?:encounters|catalog|books?|favorites|features\/(?:journal|quests|music))(?:\/|$)/

/** Where players write at length. What else they do says itself that it has to wait. */
const isForPlayers = /^\/features\/(?:trading|properties|npcs|factions|economy)$/

/** Above every screen on which changes have to wait, and above two of them if either is one. */
export function ScreenTurnNotice() {
  const isDm = useRoomState().role === 'dm'
  const isToldAt = (pathname: string) =>
    tellsOfRoom(pathname) || (isDm ? needsNoTurn.test(pathname) : !isForPlayers.test(pathname))
  const pathname = useLocation({ select: (location) => location.pathname })
  const { secondaryHref } = useSplitView()
  const isTold = isToldAt(pathname) && (secondaryHref === null || isToldAt(readAppUrl(secondaryHref).pathname))
  useEndOfTurn(isTold)
  return isTold ? null : <TurnNotice />
}

/**
 * Whose turn keeps this seat from saving: to be read before a form is filled in, not after. What covers the whole window and
 * holds a form shows it as well.
 */
export function TurnNotice() {
  const { role, who } = useRoomState()
  if (!useIsOffTurn()) return null
  return (
    // Whose turn it is now is said on every screen (`HeardRoom`).
    <div className="banner">
      <p>It is {who}’s turn. Changes wait for yours.</p>
      {role === 'dm' && <TakeTurn />}
    </div>
  )
}

/** For the DM, who may step in on anybody's turn. */
export function TakeTurn() {
  const { seatId, who } = useRoomState()
  // `useAction` would bring a large file along to the first screen of a room.
  const [isBusy, setBusy] = useState(false)
  const takeTurn = async () => {
    const isSure = await askConfirm({
      title: `Take the turn from ${who}?`,
      body: `What ${who} has not submitted yet waits. After your turn, it is ${who}’s again.`,
      confirmLabel: 'Take the turn',
    })
    if (!isSure) return
    setBusy(true)
    await reportFailure(async () => {
      const room = await loadRoomTools()
      await room.askIfLost(() => room.seatAction('start', seatId))
    }, 'The room could not be reached.')
    setBusy(false)
  }
  return (
    <LinkButton disabled={isBusy} onClick={() => void takeTurn()}>
      Take the turn
    </LinkButton>
  )
}

function useIsOffTurn(): boolean {
  const { joined, role, viewOnly, mine, lastSync } = useRoomState()
  // Between sessions players wait for the DM, whose turn it isn't always.
  return joined && lastSync > 0 && !mine && (role === 'dm' || !viewOnly)
}

/** The turn may also end on somebody's other device, while a dialog with a form hides the notice. */
function useEndOfTurn(isTold: boolean): void {
  const isOff = useIsOffTurn() && !isTold
  const wasOff = useRef(isOff)
  useEffect(() => {
    const hasEnded = isOff && !wasOff.current
    wasOff.current = isOff
    if (hasEnded && openDrafts().length > 0)
      toast('What you have written stays.', { description: 'It can be saved in your next turn.' })
  }, [isOff])
}
