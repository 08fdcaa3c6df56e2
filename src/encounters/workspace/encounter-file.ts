import { randomId } from '#contract/cryptography.ts'
import { isRecord } from '#model/base/is-record.ts'
import { findById } from '#model/base/index-of-id.ts'
import { whereFileBelongs } from '#model/base/own-file.ts'
import { must, parseOrRefuse } from '#model/base/refusal.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { Combatant } from '#model/records/encounters/combatant.ts'
import type { EncounterLoot } from '#model/records/encounters/encounter-loot.ts'
import { type Encounter, encounterSchema } from '#model/records/encounters/encounter.ts'
import { withoutTableLoot } from '#model/rules/encounters/change-encounter.ts'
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

export const notAnEncounter = 'This file is no encounter.'

/** The encounter in a file, an exported one or the bare record, to be created anew: who receives what is open again. */
export function encounterFromFile(value: unknown): Encounter {
  const body = (isRecord(value) && value['body']) || value
  must(isRecord(body) && 'combatants' in body, notAnEncounter + whereFileBelongs(value))
  const encounter = parseOrRefuse(encounterSchema, body)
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

/** An encounter for the campaign of today, which may have lost characters and funds since it was prepared. */
export function withoutGone(encounter: Encounter, campaign: Pick<CampaignTable, 'purses'> | undefined): Encounter {
  if (!campaign) return encounter
  const isHere = (purseId: string) => findById(campaign.purses, purseId) !== undefined
  const known = (loot: EncounterLoot) => (isHere(loot.purseId) ? loot : { ...loot, purseId: '' })
  const { coinSplit, poolFundId = '', ...rest } = encounter
  const { remainderPurseId = '', ...split } = coinSplit ?? { remainderRule: 'party-fund', purseIds: [] }
  const purseIds = split.purseIds.filter(isHere)
  const combatants = encounter.combatants.filter(({ joinedAs, id }) => joinedAs === undefined || isHere(id))
  return {
    ...rest,
    combatants,
    activeId: findById(combatants, encounter.activeId)?.id ?? '',
    loot: encounter.loot.map(known),
    tables: encounter.tables.map((table) => ({
      ...table,
      entries: table.entries.map(({ weight, loot }) => ({ weight, loot: known(loot) })),
    })),
    coinPurseId: isHere(encounter.coinPurseId) ? encounter.coinPurseId : '',
    ...(purseIds.length > 0 && {
      coinSplit: { ...split, purseIds, ...(isHere(remainderPurseId) && { remainderPurseId }) },
    }),
    ...(isHere(poolFundId) && { poolFundId }),
  }
}

/**
 * What was made from another encounter gets creatures of its own: on a map, the fallen of the first fight would be taken
 * for those of the next one. Characters are the same everywhere.
 */
export function withOwnCreatures(encounter: Encounter): Encounter {
  const ids = new Map(
    encounter.combatants.map(({ id, joinedAs }) => [id, joinedAs === undefined ? randomId() : id] as const),
  )
  const ownId = (id: string) => ids.get(id) ?? ''
  return {
    ...encounter,
    activeId: ownId(encounter.activeId),
    combatants: encounter.combatants.map((one) => ({ ...one, id: ownId(one.id) })),
  }
}

/** A copy to be played from the start. */
export function encounterCopy(encounter: Encounter, name: string): Encounter {
  const rested = (combatant: Combatant) => ({
    ...combatant,
    hp: combatant.maxHp,
    taken: undefined,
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
