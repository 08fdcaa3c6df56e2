/*
 * Shows who sits in the room and whose turn it is, and holds the buttons by which a player renames
 * their own seat and the DM releases the players' seats. The seats come from the room's state and
 * the characters' names from the table's purses, joined by purseId. The room gives the turn only
 * as words, so useSeatsCalled works back from them to seats, and Participants marks one only when
 * the match is unique. Renaming goes through useRoomActions, as releasing does, so the two can't
 * run at once.
 */
import { clsx } from 'clsx'
import { Crown } from 'lucide-react'
import type { SeatEntry } from '#contract/rooms/room-answers.ts'
import { nameAtTable, seatInSentence } from '#contract/rooms/seat-in-sentence.ts'
import { useLedgerValue, useTable } from '#ledger/use-ledger.ts'
import { useRoomState } from '#ledger/use-room-state.ts'
import { findById } from '#model/base/index-of-id.ts'
import { LeftBehindPlayers, OwnPossessions, ShutOutPlayers } from '#party/characters/shut-out-players.tsx'
import { askPrompt } from '#platform/dialogs.ts'
import { toast } from '#platform/toasts.ts'
import { PreviewAsPlayerDialog } from '#shell/preview/preview-as-player-dialog.tsx'
import { isCalled } from '#storage/device/room/last-seats.ts'
import { readRoomSeat } from '#storage/device/room/room-seat.ts'
import { Button } from '#ui/controls/button.tsx'
import { NavigationEmblem } from '#ui/icons/navigation-emblem.tsx'
import { Initial } from '#ui/icons/person.tsx'
import { askIfBack, namesakeText } from './ask-if-back.ts'
import { ReleaseButton } from './release-button.tsx'
import { useRoomActions } from './room-action.tsx'

/** What a seat's holder is called. */
export function seatName({ name }: Pick<SeatEntry, 'name'>): string {
  // The role isn't looked at: an empty name alone brings up the title.
  return name || 'Dungeon master'
}

/** Those who may be meant by the room's word for whose turn it is. */
export function useSeatsCalled(): SeatEntry[] {
  // Builds for each seat the words that the room would use and keeps the seats whose words equal
  // `who`. The result can be empty or hold several seats, so callers have to deal with both.
  const { who, seats } = useRoomState()
  // Without a table the names are compared with no characters known, which can leave namesakes
  // indistinguishable.
  const purses = useLedgerValue((table) => table.purses) ?? []
  return seats.filter((seat) => seatInSentence(nameAtTable(seat, seats, purses)) === who)
}

/** For whoever mistyped at the door: another seat would not have what is private in this one. */
function RenameButton({ name, purseId = '' }: Pick<SeatEntry, 'name' | 'purseId'>) {
  const { isLocked, changeRoom } = useRoomActions()
  const { code } = useRoomState()
  // Both questions are asked before changeRoom, so the room isn't held busy while somebody types.
  const rename = async () => {
    const typed = await askPrompt({
      title: 'What should the party call you?',
      body: 'Your character, your messages and your private notes stay yours.',
      label: 'Your name',
      defaultValue: name,
      confirmLabel: 'Save name',
      // Tests the trimmed text, as the code below trims it again: three spaces are refused here
      // instead of being dropped silently later.
      validate: (text) => (text.trim() ? undefined : 'Enter the name the party should call you.'),
    })
    // A dismissed prompt gives no text and ends here. So does a name that is the same after
    // trimming: “ Kim ” for Kim sends nothing to the room.
    const next = typed?.trim()
    if (!next || next === name) return
    // An account has its private notes under any name.
    const isKnown = Boolean(readRoomSeat()?.userId) || isCalled({ player: name }, next)
    // The order matters: askIfBack is reached only by a guest whose new name doesn't pass as the
    // old one. If it says no, the name stays and the toast explains.
    if (isKnown || (await askIfBack(code, purseId, next)))
      await changeRoom((room) => room.renameSeat(next), `The party calls you ${next} now.`)
    else toast.info(namesakeText)
  }
  return (
    <Button variant="ghost" disabled={isLocked} onClick={() => void rename()}>
      Change name
    </Button>
  )
}

/** Everybody who has a seat in the room. */
export function Participants() {
  const { seats, seatId, live, viewOnly, role } = useRoomState()
  const table = useTable()
  const called = useSeatsCalled()
  // Used only for releasing everybody, which is offered from two players on; a single one has the
  // button in their own row.
  const players = seats.filter((seat) => seat.role === 'player')
  // The room tells whose turn it is by name: of two who share one, with characters unknown here, nobody knows.
  const [atTurn, another] = live || viewOnly ? [] : called
  return (
    <section className="hub-seats" aria-label="Room players">
      <div className="section-head">
        <h2 className="subheading">Joined participants ({seats.length})</h2>
        {role === 'dm' && <PreviewAsPlayerDialog />}
      </div>
      <ul>
        {seats.map((seat) => {
          // With one seat called, `another` is undefined and that seat is marked; with two,
          // neither is. The comparison is by object, which works because useSeatsCalled filters
          // the seats without copying them: a copy would never match.
          const isAtTurn = seat === atTurn && !another
          // A character that isn't found among the purses gives undefined. The row then leaves its
          // name out, and the release button is labelled with the seat's name instead.
          const character = seat.purseId && findById(table?.purses ?? [], seat.purseId)?.name
          return (
            <li key={seat.id} className={clsx('list-line hub-seat', isAtTurn && 'hub-seat--turn')}>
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
                <ReleaseButton seats={[seat]} label={`Release ${character ?? seatName(seat)}`}>
                  Release
                </ReleaseButton>
              )}
              {seat.id === seatId && seat.role === 'player' && <RenameButton name={seat.name} purseId={seat.purseId} />}
              {seat.role === 'dm' && <Crown className="ico" role="img" aria-label="Host" />}
            </li>
          )
        })}
      </ul>
      <LeftBehindPlayers />
      <ShutOutPlayers />
      <OwnPossessions />
      <p className="small hint">Joined participants may be offline. Your connection status appears above.</p>
      {role === 'dm' && players.length > 1 && (
        <div className="small hint">
          Do the players come with other devices than last time?{' '}
          <ReleaseButton seats={players}>Release all characters</ReleaseButton>
        </div>
      )}
    </section>
  )
}
