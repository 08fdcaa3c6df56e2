import { askToRemove } from '#ledger/ask-to-remove.ts'
import { ledgerActions } from '#ledger/ledger-actions.ts'
import { getWholeTable } from '#ledger/snapshot.ts'
import { countOf } from '#model/base/text.ts'
import type { Purse } from '#model/records/characters/purse.ts'
import { isInParty } from '#model/rules/party/character-placement.ts'
import { returnableSummary } from '#model/rules/treasure/loot-return.ts'
import { getRoomState } from '#rooms/room-state-store.ts'
import { Button } from '#ui/controls/button.tsx'

interface RemovePurseButtonProps {
  purse: Purse
  label: string
  /** What else is lost with them. */
  also?: readonly string[]
  /** Told before the purse goes, and again when it stays after all. */
  onRemoving?: (isRemoving: boolean) => void
}

/** Takes somebody, or a fund, out of the campaign with all that they hold, when the DM is sure. */
export async function removePurse(
  purse: Purse,
  alwaysAsks: boolean,
  { also = [], onRemoving }: Pick<RemovePurseButtonProps, 'also' | 'onRemoving'> = {},
): Promise<void> {
  const { id, name, kind, control } = purse
  // All that a hasty press could cost somebody whose purse and sheet are empty.
  const factions = getWholeTable()?.journal.factions?.filter(({ standing, deleted }) => !deleted && standing[id]) ?? []
  const renown = factions.length > 0 ? [`renown and Favor with ${countOf(factions.length, 'faction')}`] : []
  const player = getRoomState().seats.find(({ purseId }) => purseId === id)?.name
  const isPlayers = kind === 'character' && control !== 'npc'
  const wayBack = isPlayers ? ' “Import a new character” in Character sheets brings them back out of a copy.' : ''
  const question = {
    title: `Remove ${name}?`,
    named: { [kind === 'party' ? 'party fund' : control === 'npc' ? 'person' : 'character']: 1 },
    also: [...also, ...renown, ...(player ? [`${player}’s character`] : [])],
    body: `Transaction history is retained.${wayToKeep(purse)}${wayBack}${player ? ` ${player} stays in the room, and can choose another character.` : ''}`,
    alwaysAsks,
  }
  if (!(await askToRemove((engine) => engine.removePurse(id), question))) return
  onRemoving?.(true)
  if (!(await ledgerActions.deletePurse(id))) onRemoving?.(false)
}

export function RemovePurseButton({ purse, label, ...removal }: RemovePurseButtonProps) {
  return (
    <Button variant="remove" onClick={() => void removePurse(purse, false, removal)}>
      {label}
    </Button>
  )
}

/** The last chance to keep a character's belongings is before it is removed. */
function wayToKeep(purse: Purse): string {
  const table = getWholeTable()
  const isReturnable = table !== undefined && purse.kind === 'character' && returnableSummary(table, purse) !== null
  if (!isReturnable) return ''
  const before = isInParty(table, purse) ? ` (take ${purse.name} out of the party first)` : ''
  return ` To keep money and goods for the party, cancel and use Return to party in Party → Characters${before}.`
}
