/*
 * Replaces the campaign's reference policy as a whole and tells the party. `before` carries the
 * policy that the sender saw, and a save based on an outdated one is refused.
 */
import { z } from '../../base/schema.ts'
import { referencePolicyOrDefault, referencePolicySchema } from '../../records/library/reference-policy.ts'
import { defineCommand } from '../define-command.ts'

/** The DM decides what players may look up. */
export const referencePolicy = defineCommand({
  kind: 'reference-policy',
  schema: z.strictObject({ before: referencePolicySchema, policy: referencePolicySchema }),
  describe: () => 'Change what players may look up',
  terms: 'Reference access changed. Review the current controls before saving.',
  saves: 'policy',
  // Returns the policy that held until now, to be held against `before`. A campaign without one
  // counts as having the default.
  run(context, { policy }) {
    context.draft.journal.referenceAccess = policy
    context.writeEvent({ forParty: true, summary: 'Player reference access updated' })
    return referencePolicyOrDefault(context.before.journal.referenceAccess)
  },
})
