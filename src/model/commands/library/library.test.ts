/*
 * Runs the library's commands through `applyCommand` on a small campaign and looks at the table
 * that comes back or at the refusal. Tables are passed on from step to step, so a later command
 * meets what an earlier one stored. The cases cover repeated commands, a stale `before`, players
 * who try what is the DM's, and packs with faults.
 */
import { expect, test } from 'vitest'
import type { ReferencePolicy } from '../../records/library/reference-policy.ts'
import { applyCommand } from '../../engine/apply-command.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import { resourceLibraryFingerprint } from '../../records/library/resource-library.ts'
import { campaign, dm, player } from '../../testing/campaign.ts'
import { resourcePack } from '../../testing/random/place-commands.ts'
import { unchecked } from '../../testing/unchecked.ts'

/**
 * Takes the fingerprint from the very table it imports into, so `before` is up to date and a
 * refusal has to come from the pack itself.
 */
const bring = (table: CampaignTable, pack: object, id = 'c') => {
  const before = resourceLibraryFingerprint(table.journal.resourceLibrary)
  return applyCommand(table, dm, unchecked({ id, kind: 'resource-pack-import', before, pack }))
}

/**
 * The faulty packs below are built by spreading this entry, which keeps the rest of each one
 * valid.
 */
const [orc] = resourcePack().entries

test('a pack is imported once, and never replaced', () => {
  const once = bring(campaign(), resourcePack())
  expect(once.journal.events).toMatchObject([{ summary: 'Resource pack imported: Bestiary', dmOnly: true }])
  expect(bring(once, resourcePack(), 'd')).toEqual(once)
  // The same book and revision under another title is a clash, whereas a second revision, as in
  // the next line, stands beside the first.
  expect(() => bring(once, resourcePack({ title: 'Orcs' }))).toThrow('already have different contents.')
  expect(bring(once, resourcePack({ revision: '2' }), 'd').journal.resourceLibrary?.packs).toHaveLength(2)
})

test('an earlier revision goes, and only that', () => {
  const both = bring(bring(campaign(), resourcePack()), resourcePack({ revision: '2' }), 'd')
  const remove = { id: 'r', kind: 'resource-pack-remove' as const, packId: 'book', revision: '1' }
  const after = applyCommand(both, dm, remove)
  expect(after.journal.resourceLibrary?.packs).toMatchObject([{ revision: '2' }])
  // `toBe` asks for the same object: removing what is already gone hands back the table itself,
  // not an equal copy.
  expect(applyCommand(after, dm, { ...remove, id: 's' })).toBe(after)
  expect(() => applyCommand(both, player('ana'), remove)).toThrow('Only the DM')
})

// The last case has 110 × 9000 = 990,000 dashes of text. Each takes three bytes in UTF-8, which
// makes 2,970,000 bytes, so it is refused for its size in bytes although its count of characters
// is below 1.5 million.
test.each([
  [[orc, orc], 'Entry IDs must be unique within the pack.'],
  [[{ ...orc, relatedIds: ['orc'] }], 'Orc: related references must name other entries in this pack.'],
  [[orc, { ...orc, id: 'inn', name: 'Inn', kind: 'shop', parentId: 'orc' }], 'Inn: parent must name a location'],
  [
    [{ ...orc, kind: 'location', locationKind: 'town', parentId: null }],
    'Orc: invalid region/city/town/area hierarchy.',
  ],
  [
    Array.from({ length: 110 }, (_, index) => ({ ...orc, id: `e${index}`, text: '—'.repeat(9000) })),
    'Import a resource pack up to 1.5 MB.',
  ],
])('a pack with faults is refused (%#)', (entries, sentence) => {
  expect(() => bring(campaign(), resourcePack({ entries }))).toThrow(sentence)
})

test('the DM decides what players look up, on what the DM saw', () => {
  const before: ReferencePolicy = {
    enabled: true,
    sections: ['items', 'spells', 'creatures'],
    allowDuringEncounters: false,
  }
  const policy: ReferencePolicy = { ...before, sections: ['spells'] }
  const command = { id: 'c', kind: 'reference-policy' as const, before, policy }
  const after = applyCommand(campaign(), dm, command)
  expect(after.journal.referenceAccess).toEqual(policy)
  // Sent again, the command's `before` is out of date, but the policy it asks for is already
  // stored, so it passes. A different policy with that same `before` is refused.
  expect(applyCommand(after, dm, command)).toEqual(after)
  const others = { ...command, policy: { ...before, sections: ['items' as const] } }
  expect(() => applyCommand(after, dm, others)).toThrow('Reference access changed.')
  expect(() => applyCommand(campaign(), player('ana'), command)).toThrow('Only the DM')
  const twice = { ...command, policy: { ...before, sections: ['items', 'items'] } }
  expect(() => applyCommand(campaign(), dm, unchecked(twice))).toThrow('Choose each reference section once.')
})
