import { expect, test } from 'vitest'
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
  expect(names(' ').some((name) => name.includes('·'))).toBe(false)
  expect(names('Brine').some((name) => name.endsWith(' · Brine'))).toBe(true)
})

test('made-up items never take a name that is there', () => {
  const taken = new Set<string>()
  const random = seededRandom(3)
  for (let round = 0; round < 40; round += 1) {
    const name = uniqueItemName('inn', 'common', taken, random).toLowerCase()
    expect(taken).not.toContain(name)
    taken.add(name)
  }
})

test('the DM’s own names come first, but not always', () => {
  const own = [{ kind: 'town', name: 'Ostlen' }]
  const drawn = Array.from({ length: 30 }, (_, seed) => pickNameOfKind('town', own, () => 'Brine', seededRandom(seed)))
  expect(new Set(drawn)).toEqual(new Set(['Ostlen', 'Brine']))
  expect(pickNameOfKind('shop', own, () => 'Brine', seededRandom(1))).toBe('Brine')
})
