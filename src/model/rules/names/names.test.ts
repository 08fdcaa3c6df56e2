/*
 * Checks the name makers with seeded or constant random sources, so that every run sees the same
 * draws. Some tests pin exact results, which fail when a word list, the order of draws or the
 * generator's arithmetic changes. Others run over many seeds and check only what must hold for all
 * of them, or for at least one.
 */
import { expect, test } from 'vitest'
import { composeName, generateNames } from './compose-name.ts'
import { pickNameOfKind, randomPersonName, randomShopName } from './random-names.ts'
import { seededRandom } from './seeded-random.ts'
import { uniqueItemName } from './unique-item-name.ts'

test('a seed gives the same numbers and names everywhere', () => {
  const random = seededRandom(1)
  expect([random(), random(), random()]).toEqual([0.6270739405881613, 0.002735721180215478, 0.5274470399599522])
  expect(randomPersonName(seededRandom(5))).toBe(randomPersonName(seededRandom(5)))
})

test('a shop tells no town where there is none', () => {
  const names = (town: string) =>
    Array.from({ length: 20 }, (_, seed) => randomShopName('inn', town, seededRandom(seed)))
  // A town of blanks is trimmed to nothing, so it must not leave a lone separator behind.
  expect(names(' ').some((name) => name.includes('·'))).toBe(false)
  expect(names('Brine').some((name) => name.endsWith(' · Brine'))).toBe(true)
})

test('made-up items never take a name that is there', () => {
  const taken = new Set<string>()
  const random = seededRandom(3)
  for (let round = 0; round < 40; round += 1) {
    const name = uniqueItemName('inn', 'common', taken, random).toLowerCase()
    // Compared in lower case, as `uniqueItemName` looks names up in the set that way.
    expect(taken).not.toContain(name)
    taken.add(name)
  }
})

test('the DM’s own names come first, but not always', () => {
  const own = [{ kind: 'town', name: 'Ostlen' }]
  const drawn = Array.from({ length: 30 }, (_, seed) => pickNameOfKind('town', own, () => 'Brine', seededRandom(seed)))
  expect(new Set(drawn)).toEqual(new Set(['Ostlen', 'Brine']))
  // No saved entry is a shop, so the made-up name comes without a draw.
  expect(pickNameOfKind('shop', own, () => 'Brine', seededRandom(1))).toBe('Brine')
})

// A chance of 0 takes the first word of each list and 0.999 the last. 'constructor' stands for an
// unknown style, and 'ship' for an unknown kind.
test.each([
  ['person', 'northern', 0, 'Arna Frostwake'],
  ['shop', 'frontier', 0, 'The Barley Lantern'],
  ['continent', 'sylvan', 0, 'Aeroria'],
  ['country', 'stone', 0, 'Kingdom of Granitemere'],
  ['region', 'shadow', 0, 'The Dusk Highlands'],
  ['place', 'stone', 0.999, 'Deepcrest'],
  ['person', 'stone', 0.999, 'Varrdis Emberpick'],
  ['ship', 'constructor', 0, 'Barleyford'],
])('a %s in the style %s', (kind, style, chance, name) => expect(composeName(kind, style, () => chance)).toBe(name))

test.each([
  [undefined, 6],
  [Number.NaN, 6],
  [0, 6],
  [4.9, 4],
  [-3, 1],
  [20, 12],
])('of %s names wanted, %s different ones come', (count, length) =>
  expect(new Set(generateNames('place', 'sylvan', seededRandom(2), count)).size).toBe(length),
)

// All 200 draws give the same name here, so the loop has to stop by its own limit.
test('where chance finds no other name, one is enough', () =>
  expect(generateNames('person', 'northern', () => 0)).toEqual(['Arna Frostwake']))
