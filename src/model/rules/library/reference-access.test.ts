/*
 * Checks who may look things up in the open rules, and with which reason others are refused. The
 * rows go through role, policy, fight and section; a second test sorts kinds of entries into
 * sections.
 */
import { expect, test } from 'vitest'
import type { ReferencePolicy } from '../../records/library/reference-policy.ts'
import { checkReferenceAccess, referenceSectionFor } from './reference-access.ts'

/**
 * Starts from a policy that opens spells alone, even in a fight, so that each row shows just what
 * it changes.
 */
const policy = (changes: Partial<ReferencePolicy>): ReferencePolicy => ({
  enabled: true,
  sections: ['spells'],
  allowDuringEncounters: true,
  ...changes,
})

// An empty reason in the last column means that access is allowed. Rows with an undefined policy
// test the defaults: creatures are open, but a fight pauses everything.
test.each([
  ['dm', policy({ enabled: false }), true, undefined, ''],
  ['player', undefined, false, 'creatures', ''],
  ['player', undefined, true, undefined, 'paused while an encounter is active'],
  ['player', policy({ enabled: false }), false, 'spells', 'lookup is disabled'],
  ['player', policy({}), true, 'spells', ''],
  ['player', policy({}), true, 'items', 'index is disabled'],
  ['player', policy({ sections: [] }), false, undefined, 'index is disabled'],
] as const)('a %s with %o in a fight (%s) looks up %s: “%s”', (role, rules, isFighting, section, reason) => {
  const access = checkReferenceAccess(role, rules, isFighting, section)
  // Only a part of the reason is compared, so the rest of the wording may change freely.
  expect(access).toEqual({ allowed: !reason, reason: expect.stringContaining(reason) })
})

test('whatever is neither spell nor creature stands with the items', () => {
  expect(['spells', 'creatures', 'armor'].map(referenceSectionFor)).toEqual(['spells', 'creatures', 'items'])
})
