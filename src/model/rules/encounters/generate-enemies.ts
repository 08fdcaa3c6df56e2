/*
 * Builds a group of enemies from a creature list in one of two ways. In cr mode it draws the
 * requested count from the creatures of that rating, one roll each, so the same creature can come
 * up repeatedly. Otherwise it scores groups of a single kind against the party's XP budget and
 * draws one of the near-best groups. Both ways end in copies with new ids, so the listed creatures
 * stay unchanged.
 */
import { must, parseOrRefuse } from '../../base/refusal.ts'
import type { Combatant } from '../../records/encounters/combatant.ts'
import { type EncounterBuilderFilters, encounterBuilderFiltersSchema } from '../../records/encounters/encounter.ts'
import { type Random32, rollDie } from '../dice/roll-die.ts'
import { encounterMultiplier, partyThresholds } from './difficulty.ts'

/** How far from the best match another group may be to come up as well. */
const tolerance = 0.12

/**
 * Makes up a group of enemies: so many of a challenge rating, or one kind of creature in the number that comes closest
 * to what the party can take.
 */
export function generateEncounterEnemies<Creature extends Combatant>(
  creatures: readonly Creature[],
  filters: EncounterBuilderFilters,
  { random, newId }: { random: Random32; newId: () => string },
): Creature[] {
  const { mode, cr, count } = parseOrRefuse(encounterBuilderFiltersSchema, filters)
  // Die results start at 1, hence the minus 1. The list must not be empty, which the must checks
  // here and in groupsNearBudget ensure.
  const pick = <T>(list: readonly T[]) => list[rollDie(list.length, random) - 1] as T
  const candidates = mode === 'cr' ? creatures.filter((creature) => creature.cr === cr) : creatures
  must(candidates.length > 0, 'No enemies match these filters. Broaden the filters or add a custom enemy.')
  const enemies =
    mode === 'cr' ? Array.from({ length: count }, () => pick(candidates)) : pick(groupsNearBudget(candidates, filters))
  return enemies.map((enemy, index) => ({
    ...enemy,
    id: newId(),
    name: enemies.length > 1 ? `${enemy.name} ${index + 1}` : enemy.name,
  }))
}

function groupsNearBudget<Creature extends Combatant>(
  creatures: readonly Creature[],
  { level, difficulty, partySize }: EncounterBuilderFilters,
): Creature[][] {
  const budget = partyThresholds(level, partySize)[difficulty]
  // A party of 4 is tried against 1 to 12 of each kind; from a party of 10 on, the cap of 30
  // holds.
  const most = Math.min(30, partySize * 3)
  const groups = creatures
    .filter(({ xp }) => xp > 0)
    .flatMap((creature) =>
      Array.from({ length: most }, (_, index) => {
        const adjusted = creature.xp * (index + 1) * encounterMultiplier(index + 1, partySize)
        // The logarithm weighs ratios alike: double the budget and half of it both miss by about
        // 0.69. If the best group hits the budget exactly, the tolerance admits others from
        // roughly 89% to 113% of it. Creatures without XP are filtered out beforehand because log
        // of 0 is infinite.
        return { creature, count: index + 1, miss: Math.abs(Math.log(adjusted / budget)) }
      }),
    )
  must(groups.length > 0, 'No creatures with XP match these filters. Use CR mode or broaden the filters.')
  const best = groups.reduce((least, { miss }) => Math.min(least, miss), Infinity)
  return groups
    .filter(({ miss }) => miss <= best + tolerance)
    .map(({ creature, count }) => Array.from({ length: count }, () => creature))
}
