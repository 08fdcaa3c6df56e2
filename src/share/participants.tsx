import { Crown } from 'lucide-react'
import { useLedgerValue } from '#ledger/use-ledger.ts'
import { useRoomState } from '#ledger/use-room-state.ts'
import { findById } from '#model/base/index-of-id.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { characterSheetView, importedSheetOf } from '#model/rules/characters/character-sheet-view.ts'
import { mayEditSheetField } from '#model/rules/characters/may-edit-sheet-field.ts'
import { AppLink } from '#shell/links/app-link.tsx'
import { PreviewAsPlayerDialog } from '#shell/preview/preview-as-player-dialog.tsx'
import type { SeatEntry } from '#storage/state/room-state.ts'
import { Button } from '#ui/controls/button.tsx'
import { NavigationEmblem } from '#ui/icons/navigation-emblem.tsx'
import { Initial } from '#ui/icons/person.tsx'
import { useRoomActions } from './room-action.tsx'

/** What a seat's holder is called. */
export function seatName({ name }: Pick<SeatEntry, 'name'>): string {
  return name || 'Dungeon master'
}

/** Whether a player has an empty sheet, and may write nothing into it. */
function isShutOut(table: CampaignTable, purseId = ''): boolean {
  const purse = findById(table.purses, purseId)
  if (!purse || mayEditSheetField(purse, 'classes')) return false
  const { classes, maxHp } = characterSheetView(purse, [], importedSheetOf(table, purseId))
  return !classes && maxHp === 0
}

/** Frees the character that somebody plays, when the DM is sure. */
export function useRelease(): (seatId: string) => Promise<void> {
  const { changeWhenSure } = useRoomActions()
  const question = {
    title: 'Release this character?',
    body: 'Their old connection will stop working. They can join again with a current session invitation. Pending actions must be resolved first.',
    confirmLabel: 'Release character',
  }
  return (seatId) => changeWhenSure(question, (room) => room.seatAction('release', seatId))
}

/** Everybody who has a seat in the room. */
export function Participants() {
  const { seats, seatId, live, viewOnly, who, role } = useRoomState()
  const table = useLedgerValue((campaign) => campaign)
  const { isLocked } = useRoomActions()
  const release = useRelease()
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
          const character = seat.purseId && findById(table?.purses ?? [], seat.purseId)?.name
          return (
            <li key={seat.id} className={isAtTurn ? 'hub-seat hub-seat--turn' : 'hub-seat'}>
              <Initial name={seatName(seat)} />
              <div>
                <span className="name">
                  {seatName(seat)}
                  {seat.id === seatId && ' (you)'}
                </span>
                <span className="meta">
                  {character && `${character} · `}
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
              {role === 'dm' && seat.role === 'player' && (
                <Button
                  variant="ghost"
                  aria-label={`Release ${character ?? seatName(seat)}`}
                  disabled={isLocked}
                  onClick={() => void release(seat.id)}
                >
                  Release
                </Button>
              )}
              {seat.role === 'dm' && <Crown className="ico" role="img" aria-label="Host" />}
            </li>
          )
        })}
      </ul>
      {role === 'dm' && table && seats.some(({ purseId }) => isShutOut(table, purseId)) && (
        <p>
          Some players have an empty sheet that they can’t fill in yet.{' '}
          <AppLink href="/party?section=characters" className="link">
            Allow character editing <span className="arrow">→</span>
          </AppLink>
        </p>
      )}
      <p className="small hint">Joined participants may be offline. Your connection status appears above.</p>
    </section>
  )
}
