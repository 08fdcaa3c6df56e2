import { clamp } from '../../base/clamp.ts'
import { isFoe } from '../../records/encounters/combatant.ts'
import { type Encounter, encounterDifficulties, type EncounterDifficulty } from '../../records/encounters/encounter.ts'

/** The experience that makes an encounter easy, medium, hard or deadly for one character, from level 1 on. */
const xpThresholdsByLevel = [
  [25, 50, 75, 100],
  [50, 100, 150, 200],
  [75, 150, 225, 400],
  [125, 250, 375, 500],
  [250, 500, 750, 1100],
  [300, 600, 900, 1400],
  [350, 750, 1100, 1700],
  [450, 900, 1400, 2100],
  [550, 1100, 1600, 2400],
  [600, 1200, 1900, 2800],
  [800, 1600, 2400, 3600],
  [1000, 2000, 3000, 4500],
  [1100, 2200, 3400, 5100],
  [1250, 2500, 3800, 5700],
  [1400, 2800, 4300, 6400],
  [1600, 3200, 4800, 7200],
  [2000, 3900, 5900, 8800],
  [2100, 4200, 6300, 9500],
  [2400, 4900, 7300, 10_900],
  [2800, 5700, 8500, 12_700],
] as const

const multipliers = [0.5, 1, 1.5, 2, 2.5, 3, 4, 5] as const
/** From how many enemies on each next multiplier counts. */
const groupSizes = [1, 2, 3, 7, 11, 15]

/** Many enemies are harder than their experience tells, more so for a small party. */
export function encounterMultiplier(enemies: number, partySize: number): number {
  if (enemies < 1) return 0
  const step = groupSizes.filter((size) => enemies >= size).length
  return multipliers[step + (partySize < 3 ? 1 : partySize >= 6 ? -1 : 0)] ?? 0
}

/** What a whole party can take, by difficulty. */
export function partyThresholds(level: number, partySize: number): Record<EncounterDifficulty, number> {
  const row = xpThresholdsByLevel[clamp(Math.floor(level) || 1, 1, 20) - 1] ?? xpThresholdsByLevel[0]
  const [easy, medium, hard, deadly] = row
  return {
    easy: easy * partySize,
    medium: medium * partySize,
    hard: hard * partySize,
    deadly: deadly * partySize,
  }
}

export interface DifficultyEstimate {
  /** What the enemies are worth. */
  raw: number
  /** The same, weighed by how many they are. */
  adjusted: number
  limits: Record<EncounterDifficulty, number>
  label: 'trivial' | EncounterDifficulty
}

export function estimateEncounterDifficulty({
  combatants,
  partySize,
  level,
}: Pick<Encounter, 'combatants' | 'partySize' | 'level'>): DifficultyEstimate {
  const enemies = combatants.filter(isFoe)
  const raw = enemies.reduce((sum, { xp }) => sum + xp, 0)
  const adjusted = raw * encounterMultiplier(enemies.length, partySize)
  const limits = partyThresholds(level, partySize)
  const label = encounterDifficulties.findLast((difficulty) => adjusted >= limits[difficulty]) ?? 'trivial'
  return { raw, adjusted, limits, label }
}
