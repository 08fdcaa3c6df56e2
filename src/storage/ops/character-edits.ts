import { current } from '#model/base/draft.ts'
import { findById } from '#model/base/index-of-id.ts'
import { coinsToCopper, emptyCoins } from '#model/base/money/coins.ts'
import { must, refuse } from '#model/base/refusal.ts'
import { detachProfile, putProfile } from '#model/commands/characters/account-profile.ts'
import type { CommandContext } from '#model/commands/command-context.ts'
import { blankCharacterSheet } from '#model/records/characters/blank-sheet.ts'
import type { CharacterSheet, SheetEquipmentLine } from '#model/records/characters/character-sheet.ts'
import type { ImportedSheet } from '#model/records/characters/imported-sheet.ts'
import type { Purse } from '#model/records/characters/purse.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { Holding } from '#model/records/items/holding.ts'
import { characterSheetView, importedSheetOf } from '#model/rules/characters/character-sheet-view.ts'
import { applyCharacterCommand } from '#model/rules/characters/save-character.ts'
import { saveImportedSheet } from '#model/rules/characters/save-imported-sheet.ts'
import { blankSheetFields } from '#model/rules/sheet-import/blank-sheet-fields.ts'
import { combineSheetReadings } from '#model/rules/sheet-import/combine-sheet-readings.ts'
import { sheetFromReading } from '#model/rules/sheet-import/sheet-from-reading.ts'
import type { CampaignEdit } from '../rules/apply-edit.ts'
import { newPurseTemplate } from './purse-edits.ts'

/** Somebody as a copy of their campaign has them: sheets tell neither rights nor what an unidentified item truly is. */
export interface EarlierCharacter {
  purse: Purse
  carried: readonly Holding[]
}

/**
 * Adds a character with what its sheet says it owns, and gives its purse's id. Whoever is brought back after a removal is
 * the same again, `earlier`: with their purse's id come their player's seat, their messages and their history.
 */
export function addCampaignCharacter(
  sheet: CharacterSheet = blankCharacterSheet(),
  earlier?: EarlierCharacter,
): CampaignEdit<string> {
  return (context) => {
    const { actor, before, draft, now } = context
    must(actor.role === 'dm', 'Ask the DM to add a campaign character.')
    const template = newPurseTemplate('character')
    const again = earlier && !findById(before.purses, earlier.purse.id) ? earlier : undefined
    const purse: Purse = { ...template, ...again?.purse, coins: emptyCoins(), ...identityOf(sheet) }
    const purseId = purse.id
    draft.purses.push({ ...purse })
    const equipment = (again?.carried ?? sheet.equipment).map(({ id: _, weight = 0, equipped = false, ...line }) => {
      return { ...line, weight, equipped }
    })
    applyCharacterCommand({ ...before, purses: [purse] }, draft, actor, {
      purseId,
      before: characterSheetView(purse, [], undefined),
      sheet: { ...sheet, equipment },
      changeId: template.id,
      at: now,
    })
    context.writeEvent({ summary: `Created character: ${sheet.name}`, purseId })
    return purseId
  }
}

/**
 * Puts a character that its player keeps with their own account onto a purse of the campaign. Money and goods stay
 * the campaign's. `keepExisting`: only where there is no sheet yet.
 */
export function importCharacterProfile(
  purseId: string,
  profileId: string,
  sheet: CharacterSheet,
  keepExisting = false,
): CampaignEdit {
  return (context) => {
    const hasSheet = findById(context.before.purses, purseId)?.sheet !== undefined
    if (keepExisting && hasSheet) return
    // It plays as one of them at a time.
    detachProfile(context, profileId)
    putProfile(context, { purseId, profileId, sheet })
  }
}

export function detachAccountProfile(profileId: string): CampaignEdit {
  return (context) => detachProfile(context, profileId)
}

/** Gives goods that were only named their usual prices. */
type EquipmentValuer = (equipment: readonly SheetEquipmentLine[]) => SheetEquipmentLine[]

/**
 * Takes over a sheet that came as a file, and names what it left blank. The DM may bring in money and goods with it,
 * where the character has none yet.
 */
export function importSheet(read: ImportedSheet, priced?: EquipmentValuer): CampaignEdit<string[]> {
  return (context) => {
    const { purseId } = read
    // A picture of one page says little; what an earlier file said about the rest still holds.
    const imported = { ...read, ...combineSheetReadings(read, importedSheetOf(context.before, purseId)) }
    saveImportedSheet(context.before, context.draft, context.actor, imported, undefined)
    // Money and goods that an earlier file told of may be spent by now.
    if (context.actor.role === 'dm') takePossessions(context, read, priced)
    const purse = context.find('purses', purseId)
    context.writeEvent({ summary: `Imported character sheet: ${purse?.name}`, purseId })
    return purse?.sheet
      ? blankSheetFields(imported, { ...purse.sheet, name: purse.name }).map(({ label }) => label)
      : []
  }
}

function takePossessions(context: CommandContext, imported: ImportedSheet, priced?: EquipmentValuer): void {
  const { purseId, coins } = imported
  const table = current(context.draft) as CampaignTable
  const purse = table.purses.find(({ id }) => id === purseId) ?? refuse('You do not control this character.')
  const before = characterSheetView(purse, table.holdings, imported)
  const { equipment } = sheetFromReading(imported)
  const sheet = { ...before }
  if (before.equipment.length === 0) sheet.equipment = priced ? priced(equipment) : equipment
  if (coinsToCopper(before.coins) === 0) sheet.coins = coins
  const save = { purseId, before, sheet, changeId: context.run.command.id, at: context.now }
  applyCharacterCommand(table, context.draft, context.actor, save)
}

function identityOf({ name, portrait }: CharacterSheet): Pick<Purse, 'name' | 'portrait'> {
  return { name, ...(portrait && { portrait }) }
}
