import { must, parseOrRefuse } from '#model/base/refusal.ts'
import {
  type CharacterSheet,
  characterSheetSchema,
  type TrainingEntry,
} from '#model/records/characters/character-sheet.ts'
import type { SheetReading } from '#model/records/characters/imported-sheet.ts'
import { parseLegacyExperience, usualProficiency } from '#model/rules/characters/experience.ts'
import { fieldsInReading, type UnclearText, unclearSheetTexts } from '#model/rules/sheet-import/fields-in-reading.ts'
import { levelFromClasses, sheetFromReading } from '#model/rules/sheet-import/sheet-from-reading.ts'
import { loadItemValuer } from '#model/rules/worth/load-item-valuer.ts'
import type { ValuedEquipment } from '#model/rules/worth/value-equipment.ts'
import { readCharacterSheetFile } from './read-character-sheet-file.ts'
import type { SheetInCampaign } from './sheets-in-campaign.ts'
import { withTrainedBonuses } from './told-training.ts'

const largestFile = 20 * 1024 * 1024

const credit =
  'Imported character sheet. Review extracted values against the original; unspecified fields retain editor defaults. Original text is preserved in notes.'

/** What came out of a file, before anything is done with it. */
export interface ReviewedSheet {
  sheet: CharacterSheet
  /** Whom else the file holds, and this one; absent where it can only be one. */
  among?: readonly SheetInCampaign[]
  /** The fields that the file held; absent where it held all of them. */
  supplied?: string[]
  warnings: string[]
  /** What the file says and nothing was made of. */
  unclear?: UnclearText[]
  /** What was read, where the file isn't the application's own. */
  reading?: SheetReading
  /** What the equipment's missing values became; absent where the price list couldn't be loaded. */
  pricing?: ValuedEquipment
}

export async function reviewSheetFile(file: File): Promise<ReviewedSheet> {
  const read = await readSheetFile(file)
  // In a campaign, everything has its value.
  if (read.among) return read
  try {
    const { sheet, result } = await priceImportedSheet(read.sheet)
    return { ...read, sheet, pricing: result }
  } catch {
    return read
  }
}

async function priceImportedSheet(sheet: CharacterSheet): Promise<{ sheet: CharacterSheet; result: ValuedEquipment }> {
  const valuer = await loadItemValuer()
  const result = valuer(sheet.equipment, sheet.edition)
  return { sheet: parseOrRefuse(characterSheetSchema, { ...sheet, equipment: result.equipment }), result }
}

async function readSheetFile(file: File): Promise<ReviewedSheet> {
  // A campaign's copy has its pictures with it.
  must(file.size <= largestFile || /\.json$/i.test(file.name), 'Choose a file smaller than 20 MB.')
  const read = await readCharacterSheetFile(file)
  if ('sheet' in read) return read
  const { warnings } = read
  const reading = withTrainedBonuses(withProficiency(read.reading))
  const name = reading.name || file.name.replace(/\.\w+$/, '')
  const { coins, experience } = reading
  const xp = parseLegacyExperience(reading)
  const sheet = { ...asTrained(sheetFromReading(reading, name)), coins, source: credit, ...(xp !== null && { xp }) }
  const isXpUnclear = xp === null && experience !== ''
  return {
    sheet: parseOrRefuse(characterSheetSchema, sheet),
    supplied: fieldsInReading(reading),
    unclear: [
      ...unclearSheetTexts(reading),
      ...(isXpUnclear ? [{ field: 'xp', label: 'Experience', text: experience }] : []),
    ],
    reading,
    warnings: reading.equipment.endsWith('…')
      ? [...warnings, 'The file lists more equipment than fits: the rest is in the notes.']
      : warnings,
  }
}

/** Many leave out what follows from the level; up to level 4, every sheet has it. */
function withProficiency(reading: SheetReading): SheetReading {
  const level = levelFromClasses(reading.classLevel) ?? 1
  return reading.proficiency || level < 5 ? reading : { ...reading, proficiency: `+${usualProficiency(level)}` }
}

/** A file tells whole bonuses. Those that come from training are to rise with the next levels. */
function asTrained(sheet: CharacterSheet): CharacterSheet {
  const trained = <Entries extends Partial<Record<string, TrainingEntry>>>(entries: Entries, most: number, extra = 0) =>
    Object.fromEntries(
      Object.entries(entries).map(([name, entry]) => {
        const rank = ((entry?.extra ?? 0) - extra) / sheet.proficiency
        return [name, rank === 1 || rank === most ? { rank, extra } : entry]
      }),
    ) as Entries
  // What all six have comes from a cloak or a paladin’s aura: hardly anybody is trained in each.
  const saves = Object.values(sheet.saves).map(({ extra }) => extra)
  const shared = new Set(saves).size > 1 ? Math.max(0, Math.min(...saves)) : 0
  return { ...sheet, saves: trained(sheet.saves, 1, shared), skills: trained(sheet.skills, 2) }
}
