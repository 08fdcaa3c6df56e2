import { useState } from 'react'
import { useActiveCampaign } from '#ledger/use-campaign-name.ts'
import { useRoomState } from '#ledger/use-room-state.ts'
import { listLastSeats } from '#storage/device/room/last-seats.ts'
import { readRoomSeat } from '#storage/device/room/room-seat.ts'
import { ownsOpenCampaign, isOwnSeat } from '#storage/device/whose.ts'
import { isGuestSession } from '#storage/state/guest-session.ts'
import { Button } from '#ui/controls/button.tsx'
import { ErrorLine } from '#ui/messages/error-line.tsx'
import { useRoomActions } from './room-action.tsx'
import { LastSeatSlip } from './way-back.tsx'

/** Whether this window's seat stays the account's when the window goes over to another room. */
export function isAccountSeat(): boolean {
  const seat = readRoomSeat()
  return seat?.userId !== undefined && isOwnSeat(seat)
}

/** The other tables of somebody who is the DM at one, perhaps, and plays at the next: every seat stays when one goes over. */
export function OtherTables() {
  const { seatId } = useRoomState()
  const [lastSeats, setLastSeats] = useState(listLastSeats)
  const [fault, setFault] = useState('')
  // A DM who looks on as a player hasn't left their own table.
  const isDmElsewhere = isGuestSession() && ownsOpenCampaign()
  const others = lastSeats.filter((seat) => seat.seatId !== seatId)
  // Whoever has just lost the only one still reads why.
  if (!isDmElsewhere && others.length === 0 && !fault) return null
  return (
    <section aria-labelledby="other-tables" className="my-6 grid grid-cols-1 gap-3">
      <h2 id="other-tables" className="subheading">
        Your other tables
      </h2>
      {isDmElsewhere && <OwnTable />}
      {others.map((seat) => (
        <LastSeatSlip
          key={seat.seatId}
          seat={seat}
          isNamed
          onLost={({ why }) => {
            setFault(why)
            setLastSeats(listLastSeats)
          }}
        />
      ))}
      <ErrorLine>{fault}</ErrorLine>
    </section>
  )
}

function OwnTable() {
  const { name } = useActiveCampaign()
  const { isBusy, changeRoom } = useRoomActions()
  return (
    <div className="join-slip join-slip--back join-slip--listed" data-tone="paper">
      <p>
        <strong>You are the DM here.</strong>
        <span className="small hint block">{name}</span>
      </p>
      <Button id="own-campaign" disabled={isBusy} onClick={() => void changeRoom((room) => room.goBackAsDm())}>
        Go back as the DM
      </Button>
    </div>
  )
}
