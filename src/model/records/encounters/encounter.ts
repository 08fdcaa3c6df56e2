import { z } from '../../base/schema.ts'
import { allDistinct, between, timestamp, trimmed } from '../fields.ts'
import { combatantSchema, encounterId, encounterNotes } from './combatant.ts'
import { encounterLootSchema, encounterLootTableSchema } from './encounter-loot.ts'

export const encounterDifficulties = ['easy', 'medium', 'hard', 'deadly'] as const

export type EncounterDifficulty = (typeof encounterDifficulties)[number]

/** Who the encounter is planned for. */
const plan = {
  partySize: between(1, 20),
  level: between(1, 20),
  difficulty: z.enum(encounterDifficulties),
}

export const mostCombatants = 100

const coinCount = between(0, 1_000_000)

const coinSplitSchema = z.strictObject({
  purseIds: z
    .array(encounterId.min(1))
    .min(1, 'Tick at least one character to split the coins with.')
    .max(20)
    .refine(allDistinct, 'Tick each character once.'),
  remainderRule: z.enum(['party-fund', 'recipient', 'rotate']),
  remainderPurseId: encounterId.optional(),
})

const distinctIds = (rows: readonly { id: string }[]) => allDistinct(rows.map(({ id }) => id))
const needsOwnId = 'Each row needs a unique ID.'

/** What the DM prepares and plays; the place that keeps it adds how far it has come. */
export const encounterSchema = z
  .object({
    version: z.literal(1),
    name: trimmed(1, 120),
    notes: encounterNotes,
    ...plan,
    round: z.int().min(1),
    /** Whose turn it is; empty for nobody's. */
    activeId: encounterId,
    /** In the order of their turns. */
    combatants: z.array(combatantSchema).max(mostCombatants).refine(distinctIds, needsOwnId),
    loot: z
      .array(encounterLootSchema)
      .max(200)
      .refine(distinctIds, needsOwnId)
      .refine(
        (loot) => !loot.some(({ pool, purseId }) => pool && purseId),
        'A treasure-pool item has no other recipient.',
      ),
    tables: z.array(encounterLootTableSchema).max(20).refine(distinctIds, needsOwnId),
    coins: z.object({ cp: coinCount, sp: coinCount, ep: coinCount, gp: coinCount, pp: coinCount }),
    /** Who receives the coins, unless they are split. */
    coinPurseId: encounterId,
    coinSplit: coinSplitSchema.optional(),
    poolFundId: encounterId.optional(),
    /** When the fight was concluded: whoever has slept since has no wounds of it. */
    endedAt: timestamp.optional(),
  })
  .refine(
    ({ activeId, combatants }) => !activeId || combatants.some(({ id }) => id === activeId),
    'Select an existing active combatant.',
  )

export type Encounter = z.infer<typeof encounterSchema>

export function newEncounter(plan: Partial<Pick<Encounter, 'partySize' | 'level'>> = {}): Encounter {
  return {
    version: 1,
    name: 'New encounter',
    notes: '',
    partySize: 4,
    level: 1,
    ...plan,
    difficulty: 'medium',
    round: 1,
    activeId: '',
    combatants: [],
    loot: [],
    tables: [],
    coins: { cp: 0, sp: 0, ep: 0, gp: 0, pp: 0 },
    coinPurseId: '',
  }
}

/** What enemies are looked for or made up. */
export const encounterBuilderFiltersSchema = z.object({
  ...plan,
  mode: z.enum(['difficulty', 'cr']),
  cr: z.number().min(0).max(30),
  count: between(1, 30),
  enemy: z.string().max(100),
  environment: z.string().max(80),
})

export type EncounterBuilderFilters = z.infer<typeof encounterBuilderFiltersSchema>
