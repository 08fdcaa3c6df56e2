import type { Journal } from '#model/records/journal/journal.ts'
import { type ReferencePolicy, referencePolicyOrDefault } from '#model/records/library/reference-policy.ts'

/** The command by which the DM changes what players may look up; what isn't named stays. */
export function referencePolicyCommand(
  { referenceAccess }: Pick<Journal, 'referenceAccess'>,
  changes: Partial<ReferencePolicy>,
): { kind: 'reference-policy'; before: ReferencePolicy; policy: ReferencePolicy } {
  const before = referencePolicyOrDefault(referenceAccess)
  return { kind: 'reference-policy', before, policy: { ...before, ...changes } }
}
