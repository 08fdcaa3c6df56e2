import { findById } from '../../base/index-of-id.ts'
import { must, parseOrRefuse, refuse } from '../../base/refusal.ts'
import { sameParts } from '../../base/same-parts.ts'
import { largestManualTotal } from '../../records/characters/character-roll.ts'
import { type Encounter, encounterSchema } from '../../records/encounters/encounter.ts'
import type { DeviceEncounter } from '../../records/encounters/kept-encounter.ts'
import type { Random32 } from '../dice/roll-die.ts'
import { parseDiceFormula, rollFormula } from '../dice/roll-formula.ts'
import { type Characters, encounterOfToday } from './encounter-of-today.ts'
import { encounterChangedElsewhere, mergeEncounter } from './merge-encounter.ts'
import { type NewEncounterRoll, rollLootTable } from './roll-loot-table.ts'

/** An encounter as its place keeps it, this device or an account. */
type Kept = Pick<DeviceEncounter, 'body' | 'revision' | 'status'>
type Changed = Pick<Kept, 'body' | 'status'>

export function assertChangeable({ revision, status }: Kept, seen: number): void {
  must(revision === seen, encounterChangedElsewhere)
  must(status !== 'awarded', 'This encounter has already been awarded and is read-only.')
}

/**
 * Refuses an encounter under the id of another one. One that nobody changed since is the request's own, sent again; what
 * differs from it must not count as saved.
 */
export function assertCreatedBefore(known: Kept, created: Encounter): void {
  must(
    known.revision > 0 || sameParts(known.body, created),
    'Another encounter was saved in place of this one. Try again to save this one, too.',
  )
}

/** Takes over what the DM changed; with `before`, also where somebody else changed other fields meanwhile. */
export function saveEncounter(
  kept: Kept,
  { revision, encounter, before }: { revision: number; encounter: Encounter; before?: Encounter },
): Changed {
  assertChangeable(kept, before ? kept.revision : revision)
  const mine = parseOrRefuse(encounterSchema, encounter)
  const body = before
    ? parseOrRefuse(encounterSchema, mergeEncounter(parseOrRefuse(encounterSchema, before), mine, kept.body))
    : mine
  must(
    kept.status !== 'review' || sameParts(body.tables, kept.body.tables),
    'Loot tables are resolved. Edit the loot award directly.',
  )
  return { body, status: kept.status }
}

/** An encounter that is still to be concluded, or once more: only then its tables give their loot. */
export function withoutTableLoot({ endedAt: _, ...encounter }: Encounter): Encounter {
  return { ...encounter, loot: encounter.loot.filter(({ sourceTableId }) => !sourceTableId) }
}

/**
 * From now on, its characters have what their sheets say at this moment. A fight that was concluded too early goes on as it
 * stands.
 */
export function startEncounter(kept: Kept, revision: number, characters: Characters | undefined): Changed {
  assertChangeable(kept, revision)
  if (kept.status === 'review') return { body: withoutTableLoot(kept.body), status: 'active' }
  must(kept.status === 'draft', 'Only a draft encounter can be started.')
  return { body: encounterOfToday(kept, characters), status: 'active' }
}

/** Tells the DM where a thing came from. */
export const lootTableNote = ({ name }: { name: string }) => `Loot table: ${name}`

/**
 * Ends the fight: what the loot tables gave joins the loot, which the DM then hands out. Each gives one thing, which has its
 * id: a device that concludes without a line has the same as the room afterwards.
 */
export function concludeEncounter(
  kept: Kept,
  revision: number,
  characters: Characters | undefined,
  endedAt?: number,
): Changed {
  assertChangeable(kept, revision)
  if (kept.status === 'review') return kept
  const body = encounterOfToday(kept, characters)
  const found = body.tables.map(({ id, name, entries, selected }) => {
    const { loot } = entries[selected ?? -1] ?? refuse(`Choose or roll a result for ${name} before concluding.`)
    return { ...loot, id, sourceTableId: id, notes: `${loot.notes}\n${lootTableNote({ name })}`.trim() }
  })
  return {
    body: parseOrRefuse(encounterSchema, { ...body, endedAt, loot: [...body.loot, ...found] }),
    status: 'review',
  }
}

interface EncounterRollInput {
  revision: number
  requestKey: string
  tableId?: string | undefined
  manual?: boolean | undefined
  total?: number | null | undefined
  formula?: string | undefined
  label?: string | undefined
}

/** Rolls what was asked for. Whoever keeps the rolls looks first whether the key got one already. */
export function rollForEncounter(
  kept: Kept,
  { revision, requestKey, tableId, manual = false, total, formula = '1d20', label }: EncounterRollInput,
  random: Random32,
): NewEncounterRoll {
  assertChangeable(kept, revision)
  must(kept.status !== 'review', 'The encounter is concluded.')
  must(/^[A-Za-z0-9-]{16,80}$/.test(requestKey), 'Invalid roll key.')
  if (tableId) {
    const table = findById(kept.body.tables, tableId) ?? refuse('Loot table not found.')
    return rollLootTable(table, { manual, total: total ?? null, random })
  }
  parseDiceFormula(formula)
  const named = { label: label || 'Encounter roll', formula }
  if (!manual) {
    const { dice, mode, modifier, total: rolled } = rollFormula(formula, random)
    return { ...named, source: 'app', dice, mode, modifier, total: rolled }
  }
  must(Number.isInteger(total) && Math.abs(total ?? 0) <= largestManualTotal, 'Enter a whole-number manual total.')
  return { ...named, source: 'manual', total: total ?? 0 }
}
