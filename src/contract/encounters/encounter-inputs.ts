import { z } from '#model/base/schema.ts'
import { encounterXpRequestSchema } from '#model/records/encounters/encounter-xp-request.ts'
import type { Encounter } from '#model/records/encounters/encounter.ts'
import { counter, timestamp } from '#model/records/fields.ts'

/** What a page may send of encounters to the account service. */

const id = z.string().min(1).max(120)
const seen = z.object({ id, revision: counter })
/** Left to the rules, which read it and name what is wrong by its place in the encounter. */
const encounter = z.custom<Encounter>()

export const encounterInputs = {
  create: z.object({ code: z.string().max(12), id: id.optional(), encounter: encounter.optional() }),
  named: z.object({ id }),
  seen,
  conclude: seen.extend({ endedAt: timestamp.optional() }),
  save: seen.extend({ encounter, before: encounter.optional(), requestKey: z.string().max(80).optional() }),
  roll: seen.extend({
    requestKey: z.string().max(80),
    tableId: id.optional(),
    manual: z.boolean().optional(),
    total: z.number().nullable().optional(),
    formula: z.string().max(200).optional(),
    label: z.string().max(500).optional(),
  }),
  log: z.object({ id, before: counter.optional() }),
  award: seen.extend({ xp: encounterXpRequestSchema.optional() }),
  awardXp: z.object({ id, xp: encounterXpRequestSchema }),
}

/** What such a request brings, once it is read. */
export type EncounterInput<Name extends keyof typeof encounterInputs> = z.output<(typeof encounterInputs)[Name]>
