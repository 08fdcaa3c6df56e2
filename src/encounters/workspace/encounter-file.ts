import { isRecord } from '#model/base/is-record.ts'
import { must, parseOrRefuse } from '#model/base/refusal.ts'
import type { Combatant } from '#model/records/encounters/combatant.ts'
import { type Encounter, encounterSchema } from '#model/records/encounters/encounter.ts'
import { fileNameText } from '#platform/file-names.ts'

/** What an encounter is exported as. Status and award are for the reader; no import takes them over. */
export interface EncounterFile {
  body: Encounter
  status: string
  award: unknown
}

export function encounterFileName(name: string): string {
  return `${fileNameText(name, '_')}.json`
}

export function checkEncounterFileSize(bytes: number): void {
  must(bytes <= 500_000, 'Encounter imports must be under 500 KB.')
}

/** The encounter in a file, an exported one or the bare record, to be created anew: who receives what is open again. */
export function encounterFromFile(value: unknown): Encounter {
  const encounter = parseOrRefuse(encounterSchema, (isRecord(value) && value['body']) || value)
  return {
    ...encounter,
    coinPurseId: '',
    loot: withoutTableLoot(encounter).loot.map((line) => ({ ...line, purseId: '' })),
    tables: encounter.tables.map((table) => ({
      ...table,
      selected: null,
      entries: table.entries.map(({ weight, loot }) => ({ weight, loot: { ...loot, purseId: '' } })),
    })),
  }
}

/** A copy to be played from the start. */
export function encounterCopy(encounter: Encounter, name: string): Encounter {
  const rested = (combatant: Combatant) => ({
    ...combatant,
    hp: combatant.maxHp,
    // Wounds are nothing that the DM typed: whoever is whole as their sheet says goes on following it.
    sheetHp: combatant.sheetMaxHp,
    initiative: null,
    conditions: '',
  })
  return {
    ...withoutTableLoot(encounter),
    name,
    round: 1,
    activeId: '',
    combatants: encounter.combatants.map(rested),
  }
}

/** An encounter that is still to be concluded, or once more: only then its tables give their loot. */
export function withoutTableLoot(encounter: Encounter): Encounter {
  return { ...encounter, loot: encounter.loot.filter(({ sourceTableId }) => !sourceTableId) }
}
