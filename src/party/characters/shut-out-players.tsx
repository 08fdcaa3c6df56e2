import { reportFailure, runCommand, tellOutcome } from '#ledger/run.ts'
import { useTable } from '#ledger/use-ledger.ts'
import { useRoomState } from '#ledger/use-room-state.ts'
import { findById } from '#model/base/index-of-id.ts'
import { joinNames } from '#model/base/text.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { Purse } from '#model/records/characters/purse.ts'
import { characterSheetView, importedSheetOf, isUnfinishedSheet } from '#model/rules/characters/character-sheet-view.ts'
import { readyLevel } from '#model/rules/characters/experience.ts'
import { mayEditSheetField } from '#model/rules/characters/may-edit-sheet-field.ts'
import { isPlayerCharacter } from '#model/rules/party/character-placement.ts'
import { onePress } from '#platform/one-press.ts'
import type { CommandOutcome } from '#rooms/command-outcome.ts'
import { useAction } from '#shell/use-action.ts'
import { useKeptFocus } from '#ui/use-kept-focus.ts'

/** Characters who aren't finished, or are ready for a new level, while their players may write neither on the sheet. */
function shutOutCharacters(table: CampaignTable): Purse[] {
  return table.purses.filter((purse) => {
    if (!isPlayerCharacter(table, purse) || mayEditSheetField(purse, 'level')) return false
    const sheet = characterSheetView(purse, [], importedSheetOf(table, purse.id))
    return isUnfinishedSheet(sheet) || readyLevel(sheet) !== null
  })
}

/**
 * Lets the DM of a room open the sheets that wait for their players, wherever a level is given. It opens those of who
 * hasn't joined yet, too: on a first evening, players come one after the other.
 */
export function ShutOutPlayers() {
  const table = useTable()
  const { role, seats, viewOnly } = useRoomState()
  const { isBusy, whileBusy } = useAction()
  const characters = role === 'dm' && table ? shutOutCharacters(table) : []
  const isAnybodyHere = seats.some(({ purseId }) => purseId && findById(characters, purseId))
  const keepFocus = useKeptFocus(isAnybodyHere)
  const letEdit = async () => {
    keepFocus()
    let outcome: CommandOutcome | undefined
    for (const { id: purseId } of characters)
      outcome = await runCommand({ kind: 'character-editing', purseId, allowed: true })
    if (outcome)
      tellOutcome(outcome, `Character editing is allowed for ${joinNames(characters.map(({ name }) => name))}.`)
  }
  if (!isAnybodyHere) return null
  return (
    <p className="py-3">
      Some players have an unfinished character or a new level that they can’t fill in yet.{' '}
      <button
        type="button"
        className="link"
        disabled={isBusy}
        onClick={() => void whileBusy(() => onePress(() => reportFailure(letEdit)))}
      >
        Allow character editing
      </button>
      {viewOnly && ' What they write waits until you resume play.'}
    </p>
  )
}
