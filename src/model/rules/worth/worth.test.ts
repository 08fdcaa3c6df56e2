/*
 * Checks the price list itself, then what valueEquipment makes of single equipment lines, and last
 * the singular forms of words. One index is loaded before the tests and shared by them. The line
 * helper turns plain text into an equipment line without a value, and the tests compare the price,
 * quantity, weight, notes or unmatched names that come back.
 */
import { beforeAll, expect, test } from 'vitest'
import { readMoney } from '../../base/money/read-money.ts'
import type { SheetEquipmentLine } from '../../records/characters/character-sheet.ts'
import { pricelessEquipment, writtenEquipment } from '../../testing/written-equipment.ts'
import { singularWord } from './item-name.ts'
import { loadSrdIndex } from './load-item-valuer.ts'
import type { SrdItemIndex } from './srd-index.ts'
import { srdItems } from './srd-items.ts'
import { valueEquipment } from './value-equipment.ts'

let index: SrdItemIndex
beforeAll(async () => {
  index = await loadSrdIndex()
})

const line = (name: string, quantity = 1, more: Partial<SheetEquipmentLine> = {}): SheetEquipmentLine => ({
  name,
  quantity,
  notes: '',
  weight: 0,
  equipped: false,
  ...more,
})

// The edition is part of the compared text, so a name may stand once in 2014 and once in 2024. A
// name whose first place is not its own place is a repeat.
test('the price list says something of every item, once in each edition', () => {
  const names = srdItems.map(({ name, edition }) => `${edition} ${name}`)
  expect(names.filter((name, place) => names.indexOf(name) !== place)).toEqual([])
  // The conditions are negated as a whole so that a weight of NaN counts as odd too, because NaN
  // >= 0 is false.
  const odd = srdItems.filter(({ copper, weightLb }) => !(Number.isInteger(copper) && copper > 0 && weightLb >= 0))
  expect(odd).toEqual([])
})

test.each(['2014', '2024'] as const)(
  'of equipment as people write it, %s prices nearly all and nothing wrongly',
  (edition) => {
    const lines = writtenEquipment.trim().split('\n')
    const missed = lines.filter((text) => {
      const [name = '', price = ''] = text.split(' = ')
      // A count in the name moves into quantity, so the product below is the price of the whole
      // text: "2 Potions of Healing" gives 5000 times 2, which is 10,000 copper.
      const [{ unitCopper, quantity } = line('')] = valueEquipment(index, [line(name)], edition).equipment
      // A wrong price fails at once, whereas a line without a price is only counted as missed. The
      // name stands on both sides so that a failure shows which line it was.
      if (unitCopper !== undefined) expect([name, unitCopper * quantity]).toEqual([name, readMoney(price, 'gp').copper])
      return unitCopper === undefined
    })
    expect(missed.length / lines.length).toBeLessThan(0.05)
    const priceless = pricelessEquipment.trim().split('\n')
    // Unmatched names keep the order of the input, so equality with the full list means that not
    // one of them got a value.
    expect(
      valueEquipment(
        index,
        priceless.map((name) => line(name)),
        edition,
      ).unmatched,
    ).toEqual(priceless)
  },
)

// Only the fields named in the last column are compared. A pack of ten iron spikes costs 100
// copper: quantity 10 equals the pack and gives 10 each, while quantity 2 of a name that already
// says "(10)" means two packs at 100.
test.each<[SheetEquipmentLine, '2014' | '2024' | 'custom', Partial<SheetEquipmentLine>]>([
  [line('2 Potions of Healing'), '2014', { name: 'Potions of Healing', quantity: 2, unitCopper: 5000, weight: 0.5 }],
  [line('Arrows'), '2024', { quantity: 1, unitCopper: 5, weight: 0.05 }],
  [line('Sling Bullets'), '2024', { unitCopper: 1, weight: 0.075 }],
  [line('Arrows (20)'), '2014', { name: 'Arrows', quantity: 20, unitCopper: 5 }],
  [line('Spikes, iron (10)'), '2014', { name: 'Spikes, iron (10)', quantity: 1, unitCopper: 100 }],
  [line('Spikes, iron (10)', 2), '2014', { quantity: 2, unitCopper: 100 }],
  [line('Iron spikes', 10), '2014', { quantity: 10, unitCopper: 10, weight: 0.5 }],
  [line('Ball bearings', 1000), '2014', { notes: '' }],
  [line('10 Foot Pole'), '2014', { name: '10 Foot Pole', quantity: 1, unitCopper: 5 }],
  [line('Burglar’s Pack', 1, { weight: 30 }), '2024', { unitCopper: 1600, weight: 30 }],
  [line('Burglar’s Pack'), 'custom', { unitCopper: 1600, weight: 47.5 }],
  [line('2 Heiltränke', 1, { notes: 'Imported: 2 Heiltränke' }), '2014', { name: 'Heiltränke', quantity: 2 }],
  [line('50 Fuß Seil', 1, { notes: 'Imported: 50 Fuß Seil' }), '2014', { name: '50 Fuß Seil', quantity: 1 }],
  [line('2 Finger'), '2014', { name: '2 Finger', quantity: 1 }],
  [line('Rope', 1, { unitCopper: 3 }), '2014', { unitCopper: 3, notes: '' }],
  [line('Galley', 1, { kind: 'property' }), '2014', { notes: '' }],
])('%j by the rules of %s', (written, edition, expected) => {
  const { equipment } = valueEquipment(index, [written], edition)
  expect(equipment).toMatchObject([expected])
})

test('a value says where it came from', () => {
  const sword = line('+1 Longsword', 1, { notes: 'Found in a barrow' })
  // Rope is asked for under 2024 but gets its value from SRD 5.1, so the note has to name the
  // edition of the match and not the one asked for.
  const { equipment, valued } = valueEquipment(index, [sword, line('Rope'), line('Odd thing')], '2024')
  expect(equipment.map(({ notes }) => notes)).toEqual([
    'Found in a barrow · Value from SRD 5.2 "Longsword (+1)" (uncommon magic item value).',
    'Value from SRD 5.1 "Rope, hempen (50 feet)".',
    '',
  ])
  expect(valued[0]).toEqual({
    item: '+1 Longsword',
    srd: 'Longsword (+1)',
    edition: '2024',
    copper: 40_000,
    basis: 'rarity',
  })
})

// A result need not be an English word, as "knif" shows, and a final s may stay, as in "glass" and
// "caltrops".
test.each([
  ['knives', 'knif'],
  ['thieves', 'thief'],
  ['torches', 'torch'],
  ['axes', 'axe'],
  ['glass', 'glass'],
  ['supplies', 'supply'],
  ['caltrops', 'caltrops'],
])('%s becomes %s', (word, singular) => expect(singularWord(word)).toBe(singular))
