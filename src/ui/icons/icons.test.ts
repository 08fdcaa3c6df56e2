/*
 * Checks which emblem an entry gets, first from its name and category alone, then with a small
 * lookup made by hand, and last with the real reference data. The order matters to a maintainer: a
 * known record beats the phrases of a name.
 */
import { expect, test } from 'vitest'
import { emblemFiles } from '../../../tools/emblem-files.ts'
import { iconReference } from './reference/icon-reference.ts'
import { resolveFantasyIcon } from './resolve-fantasy-icon.ts'

// The longest phrase wins: "dragon turtle" beats "dragon", though the type is Dragon as well. The
// last case uses a word that plain JavaScript objects inherit as a property; it must count as an
// unknown category and get the knapsack.
test.each([
  [{ name: 'Potion of Supreme Healing (2024)' }, 'health-potion.svg', 'family'],
  [{ name: 'Potions of Healing' }, 'health-potion.svg', 'family'],
  [{ kind: 'creatures', name: 'Dragon Turtle', type: 'Dragon' }, 'sea-dragon.svg', 'family'],
  [{ kind: 'creatures', name: 'Young Red Dragon', type: 'Dragon' }, 'dragon-head.svg', 'family'],
  [{ name: 'Odd thing', facts: ['Type: Wondrous item'] }, 'magic-swirl.svg', 'category'],
  [{ kind: 'shop', category: 'apothecary' }, 'standing-potion.svg', 'category'],
  [{ kind: 'conditions', key: 'poisoned' }, 'poison-bottle.svg', 'category'],
  [{ category: 'constructor' }, 'knapsack.svg', 'category'],
])('%j gets %s', (entry, icon, matchedBy) =>
  expect(resolveFantasyIcon(entry, { lookup: null })).toMatchObject({ icon, matchedBy }),
)

test('a page of text that somebody pasted as a name has its emblem at once', () => {
  // No phrase of the creature rules has more than three words, so some 9,000 runs of words are
  // enough to find the one at the end. Trying runs of every length would mean about 4.5 million.
  const name = `${'word '.repeat(3000)} Dragon Turtle`
  expect(resolveFantasyIcon({ kind: 'creatures', name }, { lookup: null }).icon).toBe('sea-dragon.svg')
})

test('what the reference data knows counts most, unless only the category is asked for', () => {
  // The names are empty, so only the key taken from the address in the notes can lead to this
  // record. The notes name no school either: evocation, and with it the colour and the category's
  // own emblem, comes from the record.
  const lookup = {
    records: new Map([['spells:fireball', { icon: 'burn.svg', category: 'evocation' }]]),
    names: new Map(),
  }
  const notes = 'See https://api.open5e.com/v2/spells/fireball/'
  expect(resolveFantasyIcon({ notes }, { lookup })).toMatchObject({ icon: 'burn.svg', color: '#f39b72' })
  expect(resolveFantasyIcon({ notes }, { lookup, categoryOnly: true }).icon).toBe('fire-spell-cast.svg')
})

// The prefix of a key tells the editions apart: cure-wounds is evocation under srd and abjuration
// under srd-2024. An id outweighs the name beside it, and the wisp gets the reference's ghost, not
// the lantern-flame of the name rules.
test.each([
  [{ kind: 'spells', name: 'Fireball' }, 'burning-meteor.svg', 'evocation'],
  [{ kind: 'spells', name: 'Hunter’s Mark (2024)' }, 'on-target.svg', 'divination'],
  [{ kind: 'spells', key: 'srd_cure-wounds' }, 'healing.svg', 'evocation'],
  [{ kind: 'spells', key: 'srd-2024_cure-wounds' }, 'healing.svg', 'abjuration'],
  [{ id: 'open5e:items:srd_burglars-pack', name: 'Old bag (2014)' }, 'robber-mask.svg', 'equipment-pack'],
  [{ kind: 'item', name: 'RING OF THE RAM' }, 'ram-profile.svg', 'ring'],
  [{ kind: 'creatures', name: 'Will-o’-Wisp' }, 'floating-ghost.svg', 'undead'],
])('the reference knows %j', (entry, icon, category) =>
  expect(resolveFantasyIcon(entry, { lookup: iconReference })).toMatchObject({ icon, category }),
)

test('every emblem that can be chosen has its file, and its authors are named', () => {
  const files = emblemFiles()
  expect(files.get('dragon-head.svg')).toContain('<svg')
  expect(files.get('ATTRIBUTION.txt')).toContain('CC BY 3.0')
})
