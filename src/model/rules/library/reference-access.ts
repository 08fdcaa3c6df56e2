import type { Actor } from '../../records/actor.ts'
import {
  type ReferencePolicy,
  referencePolicyOrDefault,
  type referenceSections,
} from '../../records/library/reference-policy.ts'

export type ReferenceSection = (typeof referenceSections)[number]

export interface ReferenceAccess {
  allowed: boolean
  /** Why not; empty when allowed. */
  reason: string
}

/** The section that a kind of entry stands in. */
export function referenceSectionFor(kind: string): ReferenceSection {
  return kind === 'spells' || kind === 'creatures' ? kind : 'items'
}

/** Whether somebody may look something up in the open rules; without a section, whether anything. */
export function checkReferenceAccess(
  role: Actor['role'],
  policy: ReferencePolicy | undefined,
  encounterActive: boolean,
  section?: ReferenceSection,
): ReferenceAccess {
  const { enabled, allowDuringEncounters, sections } = referencePolicyOrDefault(policy)
  const refused = (reason: string) => ({ allowed: false, reason })
  if (role === 'dm') return { allowed: true, reason: '' }
  if (!enabled) return refused('Reference lookup is disabled by your DM.')
  if (encounterActive && !allowDuringEncounters)
    return refused('Reference lookup is paused while an encounter is active. Your DM can allow it.')
  if (section ? !sections.includes(section) : sections.length === 0)
    return refused('This reference index is disabled by your DM.')
  return { allowed: true, reason: '' }
}
