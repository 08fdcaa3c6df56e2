import type { Kysely } from 'kysely'
import { findById } from '#model/base/index-of-id.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { CharacterSheet } from '#model/records/characters/character-sheet.ts'
import type { Purse } from '#model/records/characters/purse.ts'
import {
  characterSheetView,
  importedSheetOf,
  sheetWithoutPossessions,
} from '#model/rules/characters/character-sheet-view.ts'
import type { Schema } from '../database/schema.ts'
import { assignedPurse } from './account-seat.ts'
import type { Room } from './room.ts'

/**
 * What an account keeps of its character when a campaign ends for it: the sheet as it was last, but the money and items
 * that were its `own` before. Those of the campaign stay there.
 */
export function assignedSheet(table: CampaignTable, purse: Purse, own: string): { name: string; sheet: string } {
  const sheet = sheetWithoutPossessions(characterSheetView(purse, [], importedSheetOf(table, purse.id)))
  const { coins, equipment, name: ownName } = JSON.parse(own) as CharacterSheet
  // A number that told namesakes apart there stays there, too.
  const name = sheet.name.replace(/ \d{1,3}$/, '') === ownName ? ownName : sheet.name
  return { name, sheet: JSON.stringify({ ...sheet, name, coins, equipment }) }
}

/**
 * Whoever leaves a campaign, or loses the character there, keeps the sheet as it was last: it is written to the account
 * with the very change that takes the campaign away.
 */
export async function keepSheets(db: Kysely<Schema>, before: Room, after: Room): Promise<void> {
  const { code, table } = before
  const isLeft = before.seats !== after.seats || before.closed !== after.closed
  const changed = table.purses.filter(
    ({ id, profileId }) =>
      profileId !== undefined && (isLeft || findById(after.table.purses, id)?.profileId !== profileId),
  )
  if (changed.length === 0) return
  const characters = await db
    .selectFrom('accountCharacter')
    .select(['id', 'userId', 'purseId', 'revision', 'sheet'])
    .where('code', '=', code)
    .execute()
  for (const character of characters) {
    const purse = assignedPurse(before, character)
    if (!purse || assignedPurse(after, character)) continue
    await db
      .updateTable('accountCharacter')
      .set({ ...assignedSheet(table, purse, character.sheet), revision: character.revision + 1 })
      .where('id', '=', character.id)
      .where('code', '=', code)
      .execute()
  }
}
