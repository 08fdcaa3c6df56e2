/*
 * Tests how sections of Open5e are read, kept and searched, and how single records become entries
 * and plain text. The tests of lists run against a local service whose replies can be changed
 * midway through the object "told", which also holds the clock, so days pass without waiting. The
 * tests of entries and of text need no service: they hand records straight to readEntry and
 * Markdown to plainText.
 */
import { expect, onTestFinished, test } from 'vitest'
import type { Open5eKind } from '#contract/open-rules/open5e-search.ts'
import { createOpen5eReader, openRulesSettings } from '#contract/open-rules/open5e.ts'
import { attunementFromNotes } from '#model/rules/items/attunement.ts'
import { type Reply, rulesPage, startRulesService } from '../testing/rules-service.ts'
import { createOpen5eLists } from './open5e-lists.ts'
import { plainText } from './plain-text.ts'
import { readEntry } from './read-entry.ts'
import { findEntries } from './rules-operations.ts'

const day = 86_400_000

/** A server's lists beside a service that answers as it is told, and a clock that only the test moves on. */
async function openLists(replyTo: (asked: URL) => Reply = rulesPage) {
  // Only a service that never answers is waited for in haste: a busy machine is slow, too.
  const told = { replyTo, clock: 1_700_000_000_000, attemptMs: 60_000 }
  // The reply is looked up anew at each request, so a test can swap told.replyTo after the service
  // has started.
  const service = await startRulesService((asked) => told.replyTo(asked))
  onTestFinished(() => service.close())
  const { origin, asked } = service
  const now = () => told.clock
  // Sleep resolves at once, so a pause that the reader takes through it costs the test no time.
  const read = createOpen5eReader(origin, { now, sleep: async () => {}, fetch })
  const readInHaste: typeof read = (address, options) => read(address, { ...options, attemptMs: told.attemptMs })
  const lists = createOpen5eLists({ ...openRulesSettings({}), origin }, readInHaste, now)
  return { told, asked, lists }
}

/**
 * 760 swords at 100 a page fill eight pages, the last with 60. Their names run from "Sword 1" to
 * "Sword 760".
 */
const swords = Array.from({ length: 760 }, (_, index) => ({ name: `Sword ${index + 1}`, cost: `${index}.29` }))
const manySwords = (asked: URL) => rulesPage(asked, { items: swords })

test('a thousand searches ask the service for each page once', async () => {
  const { lists, asked } = await openLists(manySwords)
  const search = async (query: string) => findEntries(await lists('srd-2014', 'items'), { query, page: 1 }).count
  const counts = await Promise.all(Array.from({ length: 1000 }, (_, index) => search(`sword ${index}`)))
  // A number is found inside longer ones as well: "7" also finds 17 and 70. No name contains 761,
  // so that search counts 0.
  const named = (part: string) => swords.filter(({ name }) => name.includes(part)).length
  expect([counts[7], counts[76], counts[761]]).toEqual([named('7'), named('76'), 0])
  // Sorted, because pages two to eight are asked for together and may arrive in any order.
  expect(asked.map(({ searchParams }) => searchParams.get('page')).toSorted()).toEqual([
    '1',
    '2',
    '3',
    '4',
    '5',
    '6',
    '7',
    '8',
  ])
  expect(asked.every((address) => !address.search.includes('sword'))).toBe(true)
})

// Neither of the last two bodies holds an entry with a name. The last one also promises a next
// page on every page, and the lists give up at twenty.
test.each<[string, Reply, string]>([
  ['slow', { does: 'hang' }, 'Open5e is taking too long to respond. Please try again in a moment.'],
  ['busy', { status: 429 }, 'Open5e is busy. Please try again shortly.'],
  ['cut off', { does: 'break' }, 'Could not reach Open5e. Check your connection and try again.'],
  ['gone', { status: 404 }, 'Open5e is unavailable. Try again later.'],
  ['not speaking JSON', { text: '<html>' }, 'Open5e returned an unexpected response. Try again later.'],
  ['telling of nothing', { body: { results: [7, {}] } }, 'Open5e returned an unexpected response. Try again later.'],
  ['telling without an end', { body: { results: [{}], next: 'x' } }, 'Open5e returned an unexpected response.'],
])('a service that is %s gives its sentence, and peace is given to it', async (_, reply, sentence) => {
  const { lists, asked, told } = await openLists(() => reply)
  // The reader gets 300 ms for an attempt, so that the hanging service fails soon. The limit goes
  // back up before the reading that has to succeed.
  told.attemptMs = 300
  await expect(lists('srd-2014', 'spells')).rejects.toThrow(sentence)
  const requests = asked.length
  // The clock has not moved, so the failed reading still stands: the same rejection comes back
  // without a new request.
  await expect(lists('srd-2014', 'spells')).rejects.toThrow(sentence)
  expect(asked).toHaveLength(requests)
  // The rest after a failure is 5000 ms and ends exactly there, since a reading stands only while
  // the time is below its limit.
  told.clock += 5000
  told.attemptMs = 60_000
  told.replyTo = rulesPage
  expect(await lists('srd-2014', 'spells')).toHaveLength(131)
})

// Page five is refused while the others arrive. The pages are awaited together, so one failure
// rejects the whole section, and nothing is stored that the next search could take for complete.
test('a section that breaks off in the middle is read again, not kept in part', async () => {
  const { lists, told } = await openLists((asked) =>
    asked.searchParams.get('page') === '5' ? { status: 404 } : manySwords(asked),
  )
  await expect(lists('srd-2024', 'items')).rejects.toThrow('Open5e is unavailable.')
  told.clock += 5000
  told.replyTo = manySwords
  expect(await lists('srd-2024', 'items')).toHaveLength(760)
})

test('a section is kept for a day, then read anew behind the old one, which serves for a week', async () => {
  const { lists, asked, told } = await openLists(manySwords)
  const count = async () => (await lists('srd-2014', 'items')).length
  await count()
  // One millisecond short of a day the list is still fresh, so the requests stay at the eight of
  // the first reading.
  told.clock += day - 1
  expect([await count(), asked.length]).toEqual([760, 8])
  told.replyTo = () => ({ status: 404 })
  // The list is now a millisecond short of two days old. It is still served, while a reading
  // behind it asks for page one and is refused, which makes the ninth request.
  told.clock += day
  expect(await count()).toBe(760)
  await expect.poll(() => asked.length).toBe(9)
  // Nearly six days old, the old list still answers first, although the service now has only five
  // swords.
  told.clock += 4 * day
  told.replyTo = (page) => rulesPage(page, { items: swords.slice(0, 5) })
  expect(await count()).toBe(760)
  // On a busy machine the refusal may arrive only now, and the service is left in peace for a while after each.
  const later = () => {
    // Each try moves the clock past the rest after a failure, so a refusal that came late cannot
    // block the new reading for good.
    told.clock += 5000
    return count()
  }
  await expect.poll(later).toBe(5)
  told.replyTo = () => ({ status: 404 })
  // Seven days after the new list was stored it no longer serves. The caller now waits for the
  // reading itself, and gets its error.
  told.clock += 7 * day
  await expect(count()).rejects.toThrow('Open5e is unavailable.')
})

test('a search finds every word of a name, and first what begins as it was typed', async () => {
  const names = ['Crossbow, light', 'Light hammer', 'Alchemist’s fire', 'Half-plate', 'Lantern of light']
  const { lists } = await openLists((asked) => rulesPage(asked, { items: names.map((name) => ({ name })) }))
  const list = await lists('srd-2014', 'items')
  const found = (query: string) => findEntries(list, { query, page: 1 }).entries.map(({ name }) => name)
  // "Light hammer" leads because it begins with the query. The other two follow in the order of
  // the list, which is sorted by plain name.
  expect(found('light')).toEqual(['Light hammer', 'Crossbow, light', 'Lantern of light'])
  // Words match in any order and case, a straight apostrophe finds a curly one, and a hyphen
  // counts as a space.
  expect(['LIGHT cross', "alchemist's", 'half plate', 'sword'].map(found)).toEqual([
    [names[0]],
    [names[2]],
    [names[3]],
    [],
  ])
})

/**
 * The record is spread last, so a test can replace the key, the name or the document as well as
 * add fields.
 */
const read = (kind: Open5eKind, record: object) =>
  readEntry(
    { key: 'srd_x', name: 'Thing', document: { key: 'srd-2014' }, ...record },
    'srd-2014',
    kind,
    openRulesSettings({}),
  )

// Null stands for no usable price: zero, a missing cost, a fraction finer than a copper, a sign,
// an exponent or words.
test.each([
  ['15.00', 1500],
  ['0.29', 29],
  [0.29, 29],
  ['0.05', 5],
  ['1500', 150_000],
  ['0.1', 10],
  ['0.00', null],
  [null, null],
  ['', null],
  ['0.005', null],
  ['-3', null],
  ['1e3', null],
  ['about 5 gp', null],
])('a cost of %j is %j copper', (cost, copper) => expect(read('items', { cost })?.copper).toBe(copper))

test('spells and creatures have no price, and entries without a name or of another book are left out', () => {
  expect(read('spells', { cost: '15.00' })).toMatchObject({ copper: null })
  expect([{ name: ' ' }, { key: 7 }, { document: { key: 'srd-2024' } }].map((part) => read('items', part))).toEqual([
    undefined,
    undefined,
    undefined,
  ])
})

test('a spell tells all that decides whether and how it is cast', () => {
  const record = {
    level: 1,
    casting_time: '1minute',
    ritual: true,
    duration: '1 hour',
    concentration: true,
    verbal: true,
    somatic: false,
    material: true,
    material_specified: 'A pearl worth at least 100gp.',
    classes: [{ name: 'Bard' }, { name: 'Wizard' }],
    desc: 'You learn its **name**.',
    higher_level: 'And its age.',
  }
  // School and range are missing from the record, so they give no line at all. "1minute" gains its
  // space, the pearl loses its full stop, and the Markdown marks are gone.
  expect(read('spells', record)).toMatchObject({
    facts: [
      'Spell level: 1',
      'Casting time: 1 minute or ritual',
      'Components: V, M (A pearl worth at least 100gp)',
      'Duration: Concentration, 1 hour',
      'Classes: Bard, Wizard',
    ],
    description: 'You learn its name.\n\nAt higher levels: And its age.',
  })
  const shield = { casting_time: 'reaction', reaction_condition: 'when you are hit' }
  expect(read('spells', shield)?.facts).toEqual(['Casting time: Reaction, when you are hit'])
})

test.each([
  [
    { requires_attunement: true, attunement_detail: 'requires attunement by a druid' },
    ['Requires attunement: by a druid'],
  ],
  [{ requires_attunement: true, attunement_detail: null }, ['Requires attunement']],
  [{ requires_attunement: false }, []],
])('a magic item with %j says who has to attune to it, as its notes do', (record, facts) => {
  expect(read('magicitems', record)?.facts).toEqual(facts)
  // The facts end up as lines in an item's notes, so attunementFromNotes has to find the same line
  // there. Without attunement, facts[0] is undefined, and so must be its result.
  expect(attunementFromNotes(['Warm.', ...facts].join('\n\n')).requiresAttunement).toBe(facts[0])
})

// The category alone does not settle the seller: four rows of "Adventuring Gear" go to four
// sellers, and the saddle finds its own without a category.
test.each([
  ['items', 'Weapon', 'Longsword', 'smith'],
  ['items', 'Armor', 'Ring mail', 'smith'],
  ['magicitems', 'Ring', 'Ring of warmth', 'jewels'],
  ['magicitems', 'Wondrous Item', 'Amulet of health', 'curios'],
  ['magicitems', 'Potion', 'Potion of healing', 'apothecary'],
  ['items', 'Adventuring Gear', 'Ink (1 ounce bottle)', 'scribe'],
  ['items', 'Adventuring Gear', 'Clothes, common', 'cloth'],
  ['items', 'Adventuring Gear', 'Rations (1 day)', 'provisions'],
  ['items', 'Adventuring Gear', 'Rope, silk (50 feet)', 'general'],
  ['items', 'Mounts and vehicles', 'Warhorse', 'stable'],
  ['items', '', 'Saddle, riding', 'stable'],
] as const)('of the %s, a %s named %s is sold by %s', (kind, category, name, seller) =>
  expect(read(kind, { name, category: { name: category } })?.category).toBe(seller),
)

// The rule under a table's head disappears, cells are joined by dots, and a star with spaces
// around it stays, as in "2 * 3".
test.each([
  ['***Keen Smell.*** It has *advantage* on __all__ _rolls_.', 'Keen Smell. It has advantage on all rolls.'],
  ['## At Higher Levels\r\n\r\n\r\n\r\nMore.', 'At Higher Levels\n\nMore.'],
  ['* one\n- two\n+ 3', '• one\n• two\n• 3'],
  ['| d6 | **Effect** |\n|:--:|---|\n| 1-2 | Fog |', 'd6 · Effect\n1-2 · Fog'],
  [
    'See [the table](https://rules.example/x) for `2 * 3`, snake_case and 5 \\* 4.',
    'See the table for 2 * 3, snake_case and 5 * 4.',
  ],
  ['**_Both_** at −1.', 'Both at −1.'],
])('%j reads as plain text', (markdown, text) => expect(plainText(markdown)).toBe(text))
