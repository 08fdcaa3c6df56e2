import { compareNames } from '../../base/compare-names.ts'
import { emptyCoins } from '../../base/money/coins.ts'
import { byId } from '../../base/text.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import {
  type CharacterSheet,
  type SheetEquipmentLine,
  shortSheetText,
} from '../../records/characters/character-sheet.ts'
import type { ImportedSheet } from '../../records/characters/imported-sheet.ts'
import type { Purse } from '../../records/characters/purse.ts'
import type { Holding } from '../../records/items/holding.ts'
import { toldHolding } from '../items/told-holding.ts'
import { sheetFromReading } from '../sheet-import/sheet-from-reading.ts'

/** What somebody has with them, and not in a store, on its way or promised to some work. */
export function carriedBy(purseId: string, holdings: readonly Holding[]): Holding[] {
  const carried: Holding[] = []
  // A plain loop: over thousands, `filter` takes four times as long, and each command shows several sheets.
  for (const holding of holdings)
    if (holding.purseId === purseId && !holding.custody && !holding.reservedFor) carried.push(holding)
  return carried
}

/** The sheet as screens show it and saves are compared with: with the purse's own coins, and what it carries. */
export function characterSheetView(
  purse: Purse,
  holdings: readonly Holding[],
  imported: ImportedSheet | undefined,
): CharacterSheet {
  const sheet = purse.sheet ?? sheetFromReading(imported, purse.name)
  return {
    ...sheet,
    name: shortSheetText(purse.name),
    portrait: purse.portrait ?? sheet.portrait,
    coins: { ...purse.coins },
    equipment: carriedBy(purse.id, holdings).toSorted(byId).map(equipmentLine),
  }
}

/** The same for a screen, with its things as people look for them. */
export function sheetToRead(...[purse, holdings, imported]: Parameters<typeof characterSheetView>): CharacterSheet {
  const sheet = characterSheetView(purse, holdings, imported)
  return { ...sheet, equipment: sheet.equipment.toSorted((a, b) => compareNames(a.name, b.name)) }
}

function equipmentLine(holding: Holding): SheetEquipmentLine {
  const { id, name, kind, unitCopper, quantity, weight = 0, equipped = false, notes } = toldHolding(holding)
  return { id, name, kind, unitCopper, quantity, weight, equipped, notes }
}

/** The sheet for a file, from which another campaign can make the character anew: with all that is told of its items. */
export function sheetToTakeAlong(sheet: CharacterSheet, holdings: readonly Holding[]): CharacterSheet {
  const held = new Map(holdings.map((holding) => [holding.id, holding]))
  const equipment = sheet.equipment.map((line) => {
    const holding = line.id === undefined ? undefined : held.get(line.id)
    if (!holding) return line
    const { category, image, uses, requiresAttunement } = toldHolding(holding)
    return { ...line, category, image, uses, requiresAttunement }
  })
  return { ...sheet, equipment }
}

/** The same of somebody in a campaign. */
export function characterToTakeAlong(table: CampaignTable, purse: Purse): CharacterSheet {
  const sheet = characterSheetView(purse, table.holdings, importedSheetOf(table, purse.id))
  return sheetToTakeAlong(sheet, table.holdings)
}

/** The sheet as it is stored: money and goods are kept by the purse, and only there. */
export function sheetWithoutPossessions(sheet: CharacterSheet): CharacterSheet {
  return { ...sheet, coins: emptyCoins(), equipment: [] }
}

/** Nobody has written yet who this is, or what they can do. */
export function isBlankSheet({ classes, species, background, attacks }: CharacterSheet): boolean {
  return !classes && !species && !background && attacks.length === 0
}

/** Somebody may have begun, but the character could do nothing in a fight yet. Whoever is told in words alone lacks nothing. */
export function isUnfinishedSheet({ attacks, spells, classes, description }: CharacterSheet): boolean {
  return attacks.length + spells.length === 0 && (classes !== '' || description === '')
}

export function importedSheetOf({ sheets }: Pick<CampaignTable, 'sheets'>, purseId: string): ImportedSheet | undefined {
  return sheets.find((sheet) => sheet.purseId === purseId)
}

/** The sheet that an award is written on, whether or not the character has a structured one yet. */
export function awardSheet(table: Pick<CampaignTable, 'sheets'>, purse: Purse): CharacterSheet {
  return purse.sheet ?? sheetWithoutPossessions(sheetFromReading(importedSheetOf(table, purse.id), purse.name))
}
