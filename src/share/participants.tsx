import { Crown } from 'lucide-react'
import type { SeatEntry } from '#contract/rooms/room-answers.ts'
import { nameAtTable, seatInSentence } from '#contract/rooms/seat-in-sentence.ts'
import { runCommand, tellOutcome } from '#ledger/run.ts'
import { useLedgerValue, useTable } from '#ledger/use-ledger.ts'
import { useRoomState } from '#ledger/use-room-state.ts'
import { findById } from '#model/base/index-of-id.ts'
import { joinNames } from '#model/base/text.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { Purse } from '#model/records/characters/purse.ts'
import { characterSheetView, importedSheetOf, isUnfinishedSheet } from '#model/rules/characters/character-sheet-view.ts'
import { readyLevel } from '#model/rules/characters/experience.ts'
import { mayEditSheetField } from '#model/rules/characters/may-edit-sheet-field.ts'
import { isPlayerCharacter } from '#model/rules/party/character-placement.ts'
import type { CommandOutcome } from '#rooms/command-outcome.ts'
import { askPrompt } from '#platform/dialogs.ts'
import { toast } from '#platform/toasts.ts'
import { PreviewAsPlayerDialog } from '#shell/preview/preview-as-player-dialog.tsx'
import { isCalled } from '#storage/device/room/last-seats.ts'
import { readRoomSeat } from '#storage/device/room/room-seat.ts'
import { Button } from '#ui/controls/button.tsx'
import { NavigationEmblem } from '#ui/icons/navigation-emblem.tsx'
import { Initial } from '#ui/icons/person.tsx'
import { useKeptFocus } from '#ui/use-kept-focus.ts'
import { askIfBack, namesakeText } from './ask-if-back.ts'
import { ReleaseButton } from './release-button.tsx'
import { useRoomActions } from './room-action.tsx'

/** What a seat's holder is called. */
export function seatName({ name }: Pick<SeatEntry, 'name'>): string {
  return name || 'Dungeon master'
}

/** Those who may be meant by the room's word for whose turn it is. */
export function useSeatsCalled(): SeatEntry[] {
  const { who, seats } = useRoomState()
  const purses = useLedgerValue((table) => table.purses) ?? []
  return seats.filter((seat) => seatInSentence(nameAtTable(seat, seats, purses)) === who)
}

/** Characters who aren't finished, or are ready for a new level, while their players may write neither on the sheet. */
function shutOutCharacters(table: CampaignTable): Purse[] {
  return table.purses.filter((purse) => {
    if (!isPlayerCharacter(table, purse) || mayEditSheetField(purse, 'level')) return false
    const sheet = characterSheetView(purse, [], importedSheetOf(table, purse.id))
    return isUnfinishedSheet(sheet) || readyLevel(sheet) !== null
  })
}

/** Opens the sheets of those who haven't joined yet, too: on a first evening, players come one after the other. */
function ShutOutPlayers({ table, seats }: { table: CampaignTable; seats: readonly SeatEntry[] }) {
  const characters = shutOutCharacters(table)
  const isAnybodyHere = seats.some(({ purseId }) => purseId && findById(characters, purseId))
  const { isLocked, runRoomAction } = useRoomActions()
  const { viewOnly } = useRoomState()
  const keepFocus = useKeptFocus(isAnybodyHere)
  const letEdit = () => {
    keepFocus()
    return runRoomAction(async () => {
      let outcome: CommandOutcome | undefined
      for (const { id: purseId } of characters)
        outcome = await runCommand({ kind: 'character-editing', purseId, allowed: true })
      if (outcome)
        tellOutcome(outcome, `Character editing is allowed for ${joinNames(characters.map(({ name }) => name))}.`)
    })
  }
  if (!isAnybodyHere) return null
  return (
    <p className="pt-3">
      Some players have an unfinished character or a new level that they can’t fill in yet.{' '}
      <button type="button" className="link" disabled={isLocked} onClick={() => void letEdit()}>
        Allow character editing
      </button>
      {viewOnly && ' What they write waits until you resume play.'}
    </p>
  )
}

/** For whoever mistyped at the door: another seat would not have what is private in this one. */
function RenameButton({ name, purseId = '' }: Pick<SeatEntry, 'name' | 'purseId'>) {
  const { isLocked, changeRoom } = useRoomActions()
  const { code } = useRoomState()
  const rename = async () => {
    const typed = await askPrompt({
      title: 'What should the party call you?',
      body: 'Your character, your messages and your private notes stay yours.',
      label: 'Your name',
      defaultValue: name,
      confirmLabel: 'Save name',
      validate: (text) => (text.trim() ? undefined : 'Enter the name the party should call you.'),
    })
    const next = typed?.trim()
    if (!next || next === name) return
    // An account has its private notes under any name.
    const isKnown = Boolean(readRoomSeat()?.userId) || isCalled({ player: name }, next)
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
      {role === 'dm' && table && <ShutOutPlayers table={table} seats={seats} />}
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
