import { Crown } from 'lucide-react'
import { useRoomState } from '#ledger/use-room-state.ts'
import { PreviewAsPlayerDialog } from '#shell/preview/preview-as-player-dialog.tsx'
import type { SeatEntry } from '#storage/state/room-state.ts'
import { NavigationEmblem } from '#ui/icons/navigation-emblem.tsx'
import { Initial } from '#ui/icons/person.tsx'

/** What a seat's holder is called. */
export function seatName({ name }: Pick<SeatEntry, 'name'>): string {
  return name || 'Dungeon master'
}

/** Everybody who has a seat in the room. */
export function Participants() {
  const { seats, seatId, live, viewOnly, who, role } = useRoomState()
  // The room tells whose turn it is by name: of two who share one, nobody knows.
  const [atTurn, another] = live || viewOnly ? [] : seats.filter(({ name }) => name === who)
  return (
    <section className="hub-seats" aria-label="Room players">
      <div className="section-head">
        <h2 className="subheading">Joined participants ({seats.length})</h2>
        {role === 'dm' && <PreviewAsPlayerDialog variant="ghost" />}
      </div>
      <ul>
        {seats.map((seat) => {
          const isAtTurn = seat === atTurn && !another
          return (
            <li key={seat.id} className={isAtTurn ? 'hub-seat hub-seat--turn' : 'hub-seat'}>
              <Initial name={seatName(seat)} />
              <div>
                <span className="name">
                  {seatName(seat)}
                  {seat.id === seatId && ' (you)'}
                </span>
                <span className="meta">
                  {seat.role === 'dm' ? 'Host' : 'Player'}
                  {seat.pending > 0 && (
                    <>
                      {' · '}
                      <strong>{seat.pending} pending</strong>
                    </>
                  )}
                </span>
              </div>
              {isAtTurn && (
                <span className="hub-seat-quill">
                  <NavigationEmblem icon="Turn" size={28} />
                </span>
              )}
              {seat.role === 'dm' && <Crown className="ico" role="img" aria-label="Host" />}
            </li>
          )
        })}
      </ul>
      <p className="small hint">Joined participants may be offline. Your connection status appears above.</p>
    </section>
  )
}
