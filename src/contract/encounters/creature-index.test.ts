/*
 * Checks the creature index and the Open5e reader beneath it against a scripted local service and
 * a clock that moves only by hand. Most tests queue replies, call `open` for a fresh index, and
 * look at the rows or refusal that come back and at which requests arrived. The clock, the
 * recorded waits and the request log are shared, so they are reset before each test, while each
 * test that uses the service sets its own replies. The search, error and size tests at the end
 * call their functions directly on plain values.
 */
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest'
import { type Reply, type RulesService, startRulesService } from '../../../server/testing/rules-service.ts'
import { createOpen5eReader, open5eErrorMessage, openRulesSettings } from '../open-rules/open5e.ts'
import { createCreatureIndex, creaturePage, creatureSizeOf, findCreatures } from './creature-index.ts'

/** What the service does with the next requests, one after another; the last one goes on. */
let replies: Reply[] = []
let service: RulesService
let clock = 0
let slept: number[] = []

beforeAll(async () => {
  service = await startRulesService(() => (replies.length > 1 ? replies.shift() : replies[0]) ?? {})
})
afterAll(() => service.close())
beforeEach(() => {
  // The log is emptied in place because it belongs to the service, which stays up for the whole
  // run.
  service.asked.length = 0
  ;[clock, slept] = [1_700_000_000_000, []]
})

const settings = openRulesSettings({ VITE_OPEN_RULES_ORIGIN: 'https://rules.example' })
const now = () => clock

/**
 * The service's own origin comes after the spread, so it replaces the example origin. Waiting
 * takes no real time: `sleep` notes the wait and moves the clock on by it.
 */
function open(attemptMs = 5000) {
  const { origin } = service
  const sleep = async (time: number) => void (slept.push(time), (clock += time))
  const read = createOpen5eReader(origin, { now, sleep, fetch })
  // `attemptMs` comes last, so it wins over whatever the index passes. A hanging reply then ends
  // after 300 ms where a test asks for that.
  const readInHaste: typeof read = (address, options) => read(address, { ...options, attemptMs })
  return createCreatureIndex({ ...settings, origin }, readInHaste, now)
}

/**
 * The rating is text, as the index must turn it into a number, and there is no `initiative_bonus`,
 * so the bonus of 2 has to come from dexterity.
 */
const wolf = {
  key: 'srd_wolf',
  name: 'Wolf',
  document: { key: 'srd-2014' },
  type: { name: 'Beast' },
  size: { key: 'medium' },
  armor_class: 13,
  hit_points: 11,
  challenge_rating: '0.25',
  experience_points: 50,
  modifiers: { dexterity: 2 },
  traits: [{ name: 'Keen', desc: 'It smells.' }],
  actions: [{ name: 'Bite', desc: 'It bites.' }],
  environments: [{ name: 'Forest' }, { name: 'Hills' }],
}
const page = (...results: unknown[]): Reply => ({ body: { results, next: null } })

test('creatures are read page by page, ready to fight and credited; what can’t fight is left out', async () => {
  const other = { ...wolf, document: { key: 'homebrew' } }
  // Of six results two remain: one is from another document, one has no hit points, and `null` and
  // 7 aren't records at all.
  replies = [
    { body: { results: [wolf, other], next: 'more' } },
    page({ ...wolf, hit_points: 0 }, null, 7, { ...wolf, name: 'Dire wolf' }),
  ]
  const rows = await open()()
  expect(rows.map(({ name }) => name)).toEqual(['Wolf', 'Dire wolf'])
  expect(rows[0]).toMatchObject({
    id: 'srd_wolf',
    hp: 11,
    maxHp: 11,
    ac: 13,
    cr: 0.25,
    xp: 50,
    initiativeBonus: 2,
    size: 'medium',
    notes: 'Keen: It smells.\n\nBite: It bites.',
    type: 'Beast',
    environments: 'Forest, Hills',
    source: expect.stringMatching(/^SRD 5.1 by Wizards of the Coast LLC · CC BY 4.0 · via Open5e · https:.* · https:/),
  })
  expect(service.asked.map(({ searchParams }) => searchParams.get('page'))).toEqual(['1', '2'])
})

const stillHere = ' Saved encounters and custom enemies remain available.'

// Each row holds a name, the replies, the sentence and how many requests are expected. A 404, or a
// 429 with a wait of 5, is not tried again.
test.each<[string, Reply[], string, number]>([
  ['slow', [{ does: 'hang' }], 'Open5e is taking too long to respond. Please try again in a moment.', 2],
  ['busy', [{ status: 429 }], 'Open5e is busy. Please try again shortly.', 2],
  ['busy for long', [{ status: 429, wait: '5' }], 'Open5e is busy. Please try again shortly.', 1],
  ['cut off', [{ does: 'break' }], 'Could not reach Open5e. Check your connection and try again.', 2],
  ['out of order', [{ status: 503 }], 'Open5e is unavailable. Try again later.', 2],
  ['gone', [{ status: 404 }], 'Open5e is unavailable. Try again later.', 1],
  ['not speaking JSON', [{ text: '<html>' }], 'Open5e returned an unexpected response. Try again later.', 2],
  [
    'answering without a list',
    [{ body: { results: {} } }],
    'Open5e returned an unexpected response. Try again later.',
    2,
  ],
])('a service that is %s gives its sentence', async (_, given, sentence, requests) => {
  replies = given
  await expect(open(300)()).rejects.toThrow(sentence + stillHere)
  expect(service.asked).toHaveLength(requests)
  expect(slept).toEqual(requests === 2 ? [750] : [])
})

test('a list without an end is given up', async () => {
  // The only reply stays in place, so every page names a next one until the limit of ten is
  // reached.
  replies = [{ body: { results: [wolf], next: 'more' } }]
  await expect(open()()).rejects.toThrow('Open5e index exceeds the supported size. Please use custom enemies for now.')
  expect(service.asked).toHaveLength(10)
})

test('the index is read once an hour, and while that fails, last week’s serves', async () => {
  replies = [page(wolf)]
  const index = open()
  const rows = await index()
  // One millisecond short of an hour, the very same array comes back. Six days later the failed
  // read still gives it; another day makes it older than a week, and the failure shows.
  clock += 3_599_999
  expect(await index()).toBe(rows)
  replies = [{ status: 404 }]
  clock += 6 * 86_400_000
  expect(await index()).toBe(rows)
  clock += 86_400_000
  await expect(index()).rejects.toThrow(stillHere)
  // An empty list is a valid answer and replaces the old rows.
  replies = [page()]
  expect(await index()).toEqual([])
})

test('readers share one request, nothing else than the rules is asked, and old replies beat none', async () => {
  // Counts requests, and each good reply carries its number, so a result tells which request it
  // came from. The two parallel reads share number 1.
  let count = 0
  let isDown = false
  const send = async () => {
    count += 1
    return isDown ? new Response('', { status: 404 }) : Response.json({ results: [count] })
  }
  const read = createOpen5eReader(settings.origin, { now, sleep: async () => {}, fetch: send })
  const address = `${settings.origin}/v2/spells/`
  expect(await Promise.all([read(address), read(address)])).toEqual([{ results: [1] }, { results: [1] }])
  isDown = true
  clock += 2 * 86_400_000
  expect(await read(address)).toEqual({ results: [1] })
  isDown = false
  const later: (() => Promise<unknown>)[] = []
  // With `defer`, the old reply is given at once and the new request waits in `later`. Running it
  // fetches number 3, which the next read gets without asking again.
  expect(await read(address, { defer: (work) => void later.push(work) })).toEqual({ results: [1] })
  await later[0]?.()
  expect(await read(address)).toEqual({ results: [3] })
  isDown = true
  clock += 8 * 86_400_000
  await expect(read(address)).rejects.toThrow('Open5e is unavailable.')
  for (const wrong of ['https://elsewhere.example/v2/', address.replace('https', 'http')])
    await expect(read(wrong)).rejects.toThrow('Only Open5e reference URLs can be read.')
  // One shared read, one failure at two days, one deferred read and one failure after eight more
  // days make four. The wrong addresses were refused before anything was sent.
  expect(count).toBe(4)
})

test('a search finds names, types and homes, twenty at a time', async () => {
  replies = [page(...Array.from({ length: 85 }, (_, index) => ({ ...wolf, key: `wolf-${index}` })))]
  const rows = await open()()
  const filters = { partySize: 4, level: 1, difficulty: 'easy', mode: 'cr', cr: 0, count: 1 } as const
  const find = (enemy: string, environment: string) => findCreatures(rows, { ...filters, enemy, environment }).length
  expect([find('WOLF beast', 'hill'), find('', ''), find('dragon', ''), find('', 'sea')]).toEqual([85, 85, 0, 0])
  // Page 5 covers rows 80 to 99, of which 85 rows fill five. Page 4 ends at 80, so more follow.
  expect(creaturePage(rows, 5)).toMatchObject({ creatures: { length: 5 }, more: false })
  expect(creaturePage(rows, 4).more).toBe(true)
})

test.each([
  [new TypeError('Load failed'), 'Could not reach Open5e.'],
  [new DOMException('', 'TimeoutError'), 'Open5e is taking too long'],
  ['The request timed out', 'Open5e is taking too long'],
  [new Error('Something else'), 'Something else'],
  [undefined, 'Open5e is unavailable.'],
])('%o is told as “%s”', (error, sentence) => expect(open5eErrorMessage(error)).toContain(sentence))

test.each([
  [{ key: 'Huge' }, 'huge'],
  [' Medium ', 'medium'],
  ['swarm', undefined],
  [null, undefined],
])('%o is a size, or none', (value, size) => expect(creatureSizeOf(value)).toBe(size))
