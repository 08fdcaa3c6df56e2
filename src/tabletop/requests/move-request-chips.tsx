/*
 * Shows a player's movement notes: that moves need approval here, and a line for each request
 * passed in, with a button to withdraw it. The list isn't filtered here, so callers pass just what
 * is still waiting.
 */
import { Hourglass } from 'lucide-react'
import { reportCommand } from '#ledger/run.ts'
import { findById } from '#model/base/index-of-id.ts'
import type { MapRecord } from '#model/records/world/map-record.ts'
import type { MoveRequest } from '#model/records/world/move-request.ts'
import { useAction } from '#shell/use-action.ts'
import { LinkButton } from '#ui/controls/text-button.tsx'
import './requests.css'

interface MoveRequestChipsProps {
  map: MapRecord
  /** Players have to ask for every move here. */
  mustAsk: boolean
  requests: readonly MoveRequest[]
}

/** Tells players whether they have to ask for moves here, and which of theirs the DM hasn't decided yet. */
export function MoveRequestChips({ map, mustAsk, requests }: MoveRequestChipsProps) {
  const { isBusy, whileBusy } = useAction()
  // One busy flag serves all the buttons, so no second withdrawal can start while one is running.
  const withdraw = (requestId: string) =>
    whileBusy(() =>
      reportCommand({ kind: 'map-move-request-withdraw', requestId }, { fallback: 'The move could not be withdrawn.' }),
    )
  // Tokens are looked up on this map alone. One that isn't here is called "Your way here" if the
  // request leads to another map, otherwise "Token".
  return (
    <div role="group" aria-label="Your movement" className="map-asked">
      {mustAsk && (
        <p>
          <Hourglass className="ico" aria-hidden />
          Ask the DM: your moves wait for approval
        </p>
      )}
      {requests.map(({ id, tokenId, toMapId }) => (
        <p key={id}>
          {findById(map.tokens ?? [], tokenId)?.label ?? (toMapId === undefined ? 'Token' : 'Your way here')}: waiting
          for the DM ·
          <LinkButton disabled={isBusy} onClick={() => void withdraw(id)}>
            Withdraw
          </LinkButton>
        </p>
      ))}
    </div>
  )
}
