import { must } from '../../base/refusal.ts'
import type { EncounterLootTable } from '../../records/encounters/encounter-loot.ts'
import type { EncounterRoll } from '../../records/encounters/kept-encounter.ts'
import { type Random32, rollDie } from '../dice/roll-die.ts'

export type NewEncounterRoll = Omit<EncounterRoll, 'seq' | 'at' | 'requestKey'>

/** The number of sides of the die that a loot table is rolled with. */
export function lootTableWeight({ entries }: EncounterLootTable): number {
  return entries.reduce((sum, { weight }) => sum + weight, 0)
}

/** Picks a result of a loot table, by its own die or by a total from one on the table. */
export function rollLootTable(
  table: EncounterLootTable,
  { manual, total, random }: { manual: boolean; total: number | null; random: Random32 },
): NewEncounterRoll {
  const weight = lootTableWeight(table)
  must(Number.isInteger(weight) && weight >= 1 && weight <= 2 ** 32, 'The loot table needs valid weighted entries.')
  const roll = manual ? (total ?? Number.NaN) : rollDie(weight, random)
  must(
    Number.isInteger(roll) && roll >= 1 && roll <= weight,
    `Enter a whole-number physical table total from 1 to ${weight}.`,
  )
  let left = roll
  const selected = table.entries.findIndex((entry) => (left -= entry.weight) <= 0)
  return {
    label: table.name,
    formula: `1d${weight}`,
    source: manual ? 'manual' : 'app',
    dice: manual ? [] : [roll],
    total: roll,
    modifier: 0,
    selected,
    tableId: table.id,
    resultName: table.entries[selected]?.loot.name,
  }
}
