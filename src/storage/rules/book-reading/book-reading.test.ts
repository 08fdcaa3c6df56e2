/*
 * Runs short made-up pages through the readers for names and prices and mostly compares the finds
 * as one joined string, which also fixes their order. The category lookup is called directly.
 * After the wordings come the rules for a whole reading: duplicates, sources, the cap of 200 items
 * and the time huge texts take.
 */
import { expect, test } from 'vitest'
import { extractBookItems } from './extract-book-items.ts'
import { extractBookNames } from './extract-book-names.ts'
import { itemCategory } from './item-category.ts'

const page = (text: string, title = '') => ({ title, text })

// Finds come in the order of the patterns, not of the text. "Port of the" gives nothing since a
// capital has to follow "of", "Al" is under three letters, and "Contents" is a stop word.
test.each([
  ['the Kingdom of Eastmarch', 'country Eastmarch'],
  ['They drink at The Gilded Goose Inn.', 'shop The Gilded Goose Inn'],
  ['Port of the\nSilver Coast', ''],
  ['the forest of Old\nWillows, known as Mirk', 'place Old Willows, person Mirk'],
  ['a man named Al', ''],
  ['the Town of Contents', ''],
])('names in %j', (text, names) =>
  expect(
    extractBookNames([page(text)])
      .map(({ kind, name }) => `${kind} ${name}`)
      .join(', '),
  ).toBe(names),
)

test('headings name what they are about, and a name counts once for each kind', () => {
  // "Mira" is one word where a person's heading needs two or three, and "Equipment Notes" holds
  // section words. The thief in the text has the same key as the first heading, whose note stays.
  const titles = ['Mira Vance', 'Mira', 'Equipment Notes', 'The Gilded Tankard Inn', 'Castle of the Moon']
  const names = extractBookNames([
    ...titles.map((title) => page('', title)),
    page('a thief named Mira Vance', 'Thieves'),
  ])
  expect(names).toEqual([
    { kind: 'person', name: 'Mira Vance', notes: 'Heading' },
    { kind: 'shop', name: 'The Gilded Tankard Inn', notes: 'Heading' },
    { kind: 'place', name: 'Castle of the Moon', notes: 'Heading' },
  ])
})

// Prices are in copper: "1 gp, 5 sp" adds up to 100 + 50 = 150, and "1.200,50 gp" loses its
// thousands point and gives 120050. An empty result means that no price was read, as in the range
// 5–10 gp, or that the name or its passage was turned down, as with a mercenary's daily wage.
test.each([
  ['Lantern\n5 sp each\nOil, flask 1 sp', 'Lantern 50, Oil, flask 10'],
  ['• Lantern: 5 sp\n• Grey cloak\n• 2 gp', 'Lantern 50, Grey cloak 200'],
  ['Buy a lantern.\n5 sp', ''],
  ['THE IRON POT costs 1,200 gp', 'Iron pot 120000'],
  ['Healing potion . . . . . 50 gp 1/2 lb. Dagger 2 gp 1 lb.', 'Healing potion 5000, Dagger 200'],
  ['Rope 5 kg 1 gp\nDagger 0,5 kg 2 gp', 'Rope 100, Dagger 200'],
  ['Ale 4 cp, a loaf of bread for 2 copper pieces', 'Ale 4, Loaf of bread 2'],
  ['Fine saddle (1 gp, 5 sp) or plain saddle: 2.3 gp', 'Fine saddle 150, Plain saddle 230'],
  [
    'Roggenbrot 0,02 gp\nWinter coat 1.200,50 gp\nCart 1.200 gp\nSled; 2,5 gp; 3',
    'Roggenbrot 2, Winter coat 120050, Cart 120000, Sled 250',
  ],
  ['Aceite 1 pp\nSaco 1 pc\nPalanca 2 po', 'Aceite 10, Saco 1, Palanca 200'],
  ['Carved idol 5–10 gp', ''],
  ['Asking prices. 10 cp = 1 sp, 10 sp = 1 gp, and 10 gp=1 pp.', ''],
  [
    'Moth Cloak\nWondrous item, 1,200 gp\nYou fall slowly.\nBell Blade\nWeapon (any sword), rare (requires attunement), 900 gp',
    'Moth Cloak 120000, Bell Blade 90000',
  ],
  ['Sundries\nScroll, blank 1 gp\nPotion of dusk 2 gp', 'Scroll, blank 100, Potion of dusk 200'],
  ['Ale, mug. . . . . .4 cp\nStabling........5sp', 'Ale, mug 4, Stabling 50'],
  ['Very rare — 900 gp\nworth 25 gp\nCosts 5 sp to refill.', ''],
  ['The chest holds a ring, 200 gp', ''],
  ['You pay 5 gp', ''],
  ['Mercenary 2 gp per day', ''],
  ['Shared room 5 sp per day', 'Shared room 50'],
])('prices in %j', (text, items) =>
  expect(
    extractBookItems([page(text)])
      .map(({ name, copper }) => `${name} ${copper}`)
      .join(', '),
  ).toBe(items),
)

test('an item stands once for each price, with where it was read', () => {
  const article = { ...page('Silver ring 49 gp\nsilver ring 50 gp\nSilver ring 50 gp', 'Gifts'), pageStart: 12 }
  // Both articles hold the same three lines. A quote of equal length doesn't replace the one
  // before, so the first article's pages and the lowercase quote stay.
  const items = extractBookItems([{ ...article, pageEnd: 14 }, article])
  expect(items).toMatchObject([
    { copper: 4900, rarity: 'uncommon', category: 'jewels', source: 'Gifts · p. 12–14', conflict: true },
    { copper: 5000, rarity: 'rare', name: 'Silver ring', quote: 'silver ring 50 gp', conflict: true },
  ])
})

test('what a list without a heading is called after isn’t told with each of its prices', () => {
  // The title is also the first line of the text, so the source leaves it out.
  const article = { ...page('Brass lamp 12 gp\n\nGrey cloak 3 gp', 'Brass lamp 12 gp'), pageStart: 2 }
  expect(extractBookItems([article]).map(({ source }) => source)).toEqual(['p. 2', 'p. 2'])
})

// Many names contain another category's sign: "Chainmail" meets the smith's "mail" before the
// jeweller's "chain", while "Broom" and "Twine" hold room and wine only as parts of words. Cheese
// fits the inn first and is then moved to provisions.
test.each([
  ['smith', ['Chainmail', 'Battleaxe', 'Nails, 100']],
  ['cloth', ['Hooded cloak', 'Hood']],
  ['inn', ['Ale, mug', 'Rations', 'Room, common']],
  ['stable', ['Oats', 'Stabling']],
  ['scribe', ['Ink', 'Inkwell', 'Map of the coast']],
  ['jewels', ['Silver earrings', 'Gemstone', 'Ring']],
  ['provisions', ['Herring', 'Salted fish', 'Stale bread', 'Wheel of cheese', 'Lamp oil']],
  [
    'general',
    ['Hempen rope', 'Twine', 'Hooded lantern', 'Rowing boat', 'Drinking horn', 'Maple syrup', 'Broom', 'Amulet'],
  ],
])('the category %s has %j', (category, names) => {
  expect(names.map((name) => [name, itemCategory(name)])).toEqual(names.map((name) => [name, category]))
})

test('a long price list comes in one part after the other, whatever stands between names and prices', () => {
  const list = Array.from(
    { length: 300 },
    (_, place) => `Cloak of Sir ${'abcdefghij'[place % 10]}x${place} 3 lb.\n1 gp`,
  )
  const first = extractBookItems([page(list.join('\n'))])
  // With the first 200 known, the 100 new names come first and 100 known ones fill the rest, so
  // both readings together hold all 300.
  const next = extractBookItems([page(list.join('\n'))], first)
  expect(new Set([...first, ...next].map(({ name }) => name)).size).toBe(300)
  expect(first[0]?.name).toBe('Cloak of Sir ax0')
})

test('a book of lists gives no more than can be looked through, and a hostile one no endless reading', () => {
  const list = Array.from({ length: 300 }, (_, price) => `Grey cloak ${price + 1} gp`).join('\n')
  expect(extractBookItems([page(list)])).toHaveLength(200)
  const start = performance.now()
  // A pattern that ran to the end from each of 300,000 places would need some 90 billion steps.
  for (const text of ['A', ' ', '. ', '1,', 'Aa '].map((piece) => piece.repeat(300_000))) {
    extractBookNames([page(text)])
    extractBookItems([page(`${text}x 1 gp`)])
  }
  // What takes the square of a text’s length would take minutes, on any machine.
  expect(performance.now() - start).toBeLessThan(30_000)
})
