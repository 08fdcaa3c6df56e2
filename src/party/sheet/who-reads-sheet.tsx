import { useLedgerValue, useSeat } from '#ledger/use-ledger.ts'
import { useRoomState } from '#ledger/use-room-state.ts'
import type { Purse } from '#model/records/characters/purse.ts'
import { isSheetClosed } from '#model/rules/party/can-view-sheet.ts'

/** A DM may think that only they read what they write of a character whom they run. */
export function WhoReadsSheet({ purse }: { purse: Purse }) {
  const isClosed = useLedgerValue((table) => isSheetClosed(table, purse))
  const { role } = useSeat()
  const player = useRoomState().seats.find(({ purseId }) => purseId === purse.id)
  if (role !== 'dm' || purse.control !== 'npc') return null
  return (
    <p className="small hint">
      {isClosed
        ? 'Players can’t open this character’s sheet, unless you let one of them play it.'
        : 'Players can open this character’s sheet and read all of it, notes too.'}{' '}
      “NPC sheet visible to players” is in Party → Characters. Whoever you let play the character also reads what it has
      paid and got so far.
      {player &&
        ` ${player.name} still has this character’s seat, and can spend its coins and goods. “Release” is in Campaign → Room.`}
    </p>
  )
}
