import { getWholeTable } from '#ledger/snapshot.ts'
import { findById } from '#model/base/index-of-id.ts'
import { must } from '#model/base/refusal.ts'
import type { CharacterSheet } from '#model/records/characters/character-sheet.ts'
import { carriedBy, characterToTakeAlong } from '#model/rules/characters/character-sheet-view.ts'
import type { EarlierCharacter } from '#storage/ops/character-edits.ts'

export interface SheetInCampaign extends EarlierCharacter {
  sheet: CharacterSheet
}

/**
 * The characters in the copy of a campaign, with the party's companions, first those that the open one has no more: whoever
 * was removed comes back out of the copy that was taken before, also while a room is played in.
 */
export async function sheetsInCampaign(copy: unknown): Promise<[SheetInCampaign, ...SheetInCampaign[]]> {
  const [{ unlocked }, { readBackup }] = await Promise.all([
    import('#ledger/backups/restore-file.ts'),
    import('#storage/backup/parse-backup.ts'),
  ])
  const campaign = await unlocked(copy)
  must(campaign, 'This copy opens only with its password.')
  const { table } = await readBackup(campaign)
  const here = getWholeTable()?.purses ?? []
  const [first, ...others] = table.purses
    .filter(({ kind, control, nonParty }) => kind === 'character' && !(control === 'npc' && nonParty))
    .toSorted((a, b) => Number(!!findById(here, a.id)) - Number(!!findById(here, b.id)))
    .map((purse) => ({
      purse,
      carried: carriedBy(purse.id, table.holdings),
      sheet: characterToTakeAlong(table, purse),
    }))
  must(first, 'Nobody’s character is in this copy of a campaign.')
  return [first, ...others]
}
