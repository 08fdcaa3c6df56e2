/*
 * Checks the ids of imported NPCs and the fingerprint of an import.
 */
import { expect, test } from 'vitest'
import { campaign, purse } from '../../testing/campaign.ts'
import { importedNpcId, npcImportFingerprint } from './import-identity.ts'

test('imported people get the same ids everywhere', () => {
  // A fixed literal: comparing two calls alone wouldn't notice that a changed hash gives everybody
  // new ids.
  expect(importedNpcId('abc', 0, { npcs: [] })).toBe('npc-0e1b6d4ed4eb4ce86920a2bae04fe8b2')
  expect(importedNpcId('abc', 1, { npcs: [] })).not.toBe(importedNpcId('abc', 0, { npcs: [] }))
})

test('an import prepared before somebody was renamed is out of date', () =>
  expect(npcImportFingerprint(campaign())).not.toBe(
    npcImportFingerprint(campaign({ purses: [purse({ name: 'Anna' })] })),
  ))
