import { z } from '../../base/schema.ts'
import { allDistinct } from '../fields.ts'

export const referenceSections = ['items', 'spells', 'creatures'] as const

/** What players may look up in the reference books, and whether they may while they fight. */
export const referencePolicySchema = z.strictObject({
  enabled: z.boolean(),
  sections: z.array(z.enum(referenceSections)).max(3).refine(allDistinct, 'Choose each reference section once.'),
  allowDuringEncounters: z.boolean(),
})

export type ReferencePolicy = z.infer<typeof referencePolicySchema>

/** A campaign whose DM never chose lets players look up everything, but not in the middle of a fight. */
export function referencePolicyOrDefault(policy: ReferencePolicy | undefined): ReferencePolicy {
  return policy ?? { enabled: true, sections: [...referenceSections], allowDuringEncounters: false }
}
