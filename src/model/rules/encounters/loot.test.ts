/*
 * Tests the rules that close an encounter: what blocks concluding and transferring, how the review
 * words recipients, how experience is valued and shared, what the journal tells and when a name
 * means money. Many tests are tables of cases fed to one body, with the expected result in the
 * row. Small helpers build complete records, and a case overrides only the fields it is about. The
 * tests share these constants and helpers but change none of them, so they can run in any order.
 */
import { expect, test } from 'vitest'
import { attempt } from '../../base/refusal.ts'
import { type Combatant, newCustomEnemy } from '../../records/encounters/combatant.ts'
import { type EncounterLoot, newLootRow } from '../../records/encounters/encounter-loot.ts'
import { type Encounter, newEncounter } from '../../records/encounters/encounter.ts'
import type { EncounterXpRequest } from '../../records/encounters/encounter-xp-request.ts'
import { campaign, purse } from '../../testing/campaign.ts'
import { lootAwardReadiness } from './award-readiness.ts'
import { encounterXp, planEncounterXpSplit } from './encounter-xp.ts'
import { encounterLootJournalNote } from './loot-journal-note.ts'
import { namesMoney } from '../items/names-money.ts'
import { leftOutOfSplit, lootAsCoins, previewLootRecipients, recipientSummary } from './loot-review.ts'

/**
 * The state in which nothing but the body can block a transfer. Cases spread their own state over
 * it, so a key given there replaces the one here. The default purse answers to the id ana, which
 * the cases below rely on.
 */
const review = {
  status: 'review',
  recipients: [purse(), purse({ id: 'fund', kind: 'party' })],
  dirty: false,
  busy: false,
  closed: false,
  personal: false,
} as const
/**
 * The name repeats the id, so a sentence such as "item 3: c." shows which piece it means.
 */
const piece = (id: string, fields: Partial<EncounterLoot> = {}) => ({ ...newLootRow(id), name: id, ...fields })
const split = { purseIds: ['ana', 'fund'], remainderRule: 'party-fund' } as const
/**
 * Gives an object with a coins key, meant to be spread into a body; denominations not named keep
 * the value of a new encounter.
 */
const some = (coins: Partial<Encounter['coins']>) => ({ coins: { ...newEncounter().coins, ...coins } })

test('what keeps an encounter from being concluded is told in order', () => {
  // With nothing selected, this table is what brings up the fourth sentence, the one that starts
  // with Choose.
  const table = { id: 't', name: 'Hoard', selected: null, entries: [{ weight: 1, loot: newLootRow('gem') }] }
  const state = { closed: true, busy: true, dirty: true }
  const { conclude, transfer } = lootAwardReadiness({
    ...review,
    ...state,
    body: { ...newEncounter(), tables: [table] },
  })
  expect(conclude.map((sentence) => sentence.split(' ')[0])).toEqual(['Reopen', 'Wait', 'Save', 'Choose'])
  // The undecided table holds up concluding only, so a transfer shares just the first three
  // sentences.
  expect(transfer.map(({ text }) => text)).toEqual(conclude.slice(0, 3))
})

// Each row holds parts of the expected sentences, the changed body fields and, where needed, the
// changed state. An empty list means that nothing blocks the transfer. Three rows belong together:
// 1 copper is too little for two recipients, is enough once one of the two is gone, and with only
// a missing recipient the split counts as having none.
test.each<[string[], Partial<Encounter>, object?]>([
  [[], { coinPurseId: 'ana', ...some({ cp: 1 }) }],
  [['Conclude the encounter', 'Account-only drafts'], {}, { status: 'active', personal: true }],
  [['Choose an existing coin recipient.'], { coinPurseId: 'gone', ...some({ cp: 1 }) }],
  [['Import this encounter', 'Conclude the encounter'], {}, { status: 'active', leftOnDevice: true }],
  [[], { coinSplit: { ...split, purseIds: ['ana', 'fund'] }, ...some({ sp: 1 }) }],
  [['Too little to split'], { coinSplit: { ...split, purseIds: ['ana', 'fund'] }, ...some({ cp: 1 }) }],
  [
    ['Tick at least one', 'Choose who gets the leftover'],
    { coinSplit: { purseIds: [], remainderRule: 'recipient' }, ...some({ cp: 9 }) },
  ],
  [[], { coinSplit: { ...split, purseIds: ['ana', 'gone'] }, ...some({ cp: 1 }) }],
  [['Tick at least one'], { coinSplit: { ...split, purseIds: ['gone'] }, ...some({ cp: 9 }) }],
  [['Choose an existing party fund'], { loot: [piece('a', { pool: true })], poolFundId: 'gone' }],
  [['Add a party fund'], { loot: [piece('a', { pool: true })] }, { recipients: [purse()] }],
  [
    ['item 3: c.'],
    { loot: [piece('a', { pool: true }), piece('b', { purseId: 'ana' }), piece('c', { purseId: 'x' })] },
  ],
  [['haven’t reached the room yet'], {}, { shared: { live: true, mine: true, pending: 1 } }],
  [['Submit or discard', 'Return the campaign turn'], {}, { shared: { live: false, mine: false, pending: 1 } }],
])('a transfer lacks %j', (sentences, body, state) => {
  const { transfer } = lootAwardReadiness({ ...review, ...state, body: { ...newEncounter(), ...body } })
  // The arrays must agree in length and order, so an additional sentence fails the case just as a
  // missing one does.
  expect(transfer.map(({ text }) => text)).toEqual(sentences.map((part) => expect.stringContaining(part)))
})

test('a review names at most three of those who receive something, and whatever has nobody', () => {
  const names = ['Ana', 'Ben', 'Cleo', 'Dov', 'Eli']
  const purses = names.map((name) => purse({ id: name, name }))
  const lines = names.map((name) => piece(name, { purseId: name }))
  // No split is set, so the undefined shares play no part and coins go by coinPurseId. These
  // bodies don't set it, which is why 1 copper shows up as unassigned.
  const preview = (body: Partial<Encounter>) =>
    recipientSummary(previewLootRecipients({ ...newEncounter(), ...body }, purses, undefined, null))
  expect(preview({ loot: lines })).toBe('Ana, Ben and 3 more')
  const rest = [piece('x', { purseId: 'gone' }), piece('y', { pool: true })]
  // Exactly three names still appear in full. Piece x points to a purse that isn't there, and y is
  // in the pool, so each lands in its own part of the line.
  expect(preview({ loot: [...lines.slice(0, 3), ...rest], ...some({ cp: 1 }) })).toBe(
    'Ana, Ben, Cleo · 1 to the treasure pool · 1 unassigned · coins unassigned',
  )
  expect(preview({})).toBe('Nothing to transfer')
})

test.each([
  ['', ['ana', 'ben', 'cleo']],
  ['cleo gets no coins.', ['ana', 'ben']],
  ['ben and cleo get no coins.', ['ana']],
])('a review tells whom the prepared split leaves out: %j', (told, purseIds) => {
  const party = ['ana', 'ben', 'cleo'].map((id) => purse({ id, name: id }))
  // The party fund is in the table but in none of the expected sentences: it isn't a usual
  // recipient, so leaving it out goes unmentioned.
  const table = campaign({ purses: [...party, purse({ id: 'fund', kind: 'party' })] })
  expect(leftOutOfSplit(table, { ...split, purseIds })).toBe(told)
})

test('enemies are worth their own experience, or that of their rating', () => {
  const enemy = (fields: Partial<Combatant>) => ({ ...newCustomEnemy('e'), ...fields })
  // The first foe brings its own 50 XP, the second 450 for its rating of 2, and the third nothing,
  // which makes 500. The ally gets no row and adds none of its 9.
  const foes = [enemy({ xp: 50 }), enemy({ cr: 2, xp: 0 }), enemy({ cr: 0, xp: 0 }), enemy({ side: 'ally', xp: 9 })]
  const { total, rows } = encounterXp(foes)
  expect([total, ...rows.map(({ from }) => from)]).toEqual([500, 'xp', 'cr', 'none'])
  // However many strong enemies there are, the total stops at 1,000,000.
  expect(encounterXp(Array.from({ length: 40 }, () => enemy({ cr: 30, xp: 0 }))).total).toBe(1_000_000)
})

// An array lists the expected gains in purse order; a string is part of the expected refusal. For
// a total of 10, three purses get 3 each and 1 is left, which goes to b when named. A total of 2
// gives everyone 0, so it is refused unless somebody takes the remainder. A milestone needs no
// total and counts 1 for each purse.
test.each<[number[] | string, object]>([
  [[3, 3, 3], { total: 10 }],
  [[3, 4, 3], { total: 10, remainderTo: 'b' }],
  [[0, 2, 0], { total: 2, remainderTo: 'b' }],
  ['That total is too small', { total: 2 }],
  ['Give the remainder to one', { total: 10, remainderTo: 'z' }],
  [[5, 0, 5], { total: 10, shares: [5, 0, 5] }],
  ['Enter a share for each', { total: 10, shares: [5, 5] }],
  ['must add up', { total: 10, shares: [5, 0, 4] }],
  ['have no remainder', { total: 10, shares: [5, 0, 5], remainderTo: 'b' }],
  [[1, 1, 1], { unit: 'milestone' }],
])('experience is shared as %j', (gains, request) => {
  // The cast lets rows hold requests that are incomplete or contradictory, which the planner is
  // expected to refuse.
  const plan = attempt(() =>
    planEncounterXpSplit({ unit: 'xp', purseIds: ['a', 'b', 'c'], ...request } as EncounterXpRequest),
  )
  // A refusal comes back from attempt as a string, so the type of the result decides which
  // expectation applies.
  if (typeof plan === 'string') expect(plan).toContain(gains)
  else expect(plan.shares.map(({ gain }) => gain)).toEqual(gains)
})

test('the journal tells of an award without names or amounts', () => {
  const body = {
    ...newEncounter(),
    ...some({ gp: 3 }),
    loot: [1, 2, 5].map((quantity) => piece(`Gem ${quantity}`, { quantity })),
  }
  // Time 0 is a valid date and must not be mistaken for a missing one.
  const award = { receiptId: 'r', at: 0 }
  const note = encounterLootJournalNote({ id: 'local-a', status: 'awarded', award, body })
  expect(note?.text.split('\n')).toEqual([
    'A confirmed encounter loot award was recorded on 1970-01-01T00:00:00.000Z.',
    'Items awarded: 8 across 3 item entries.',
    'Coins were awarded; who got how many is in the ledger.',
  ])
  // One character over the limit of 120, with everything else valid, so the length alone causes
  // the null.
  const long = { ...award, receiptId: 'r'.repeat(121) }
  expect(encounterLootJournalNote({ id: 'local-a', status: 'awarded', award: long, body })).toBeNull()
})

// A metal or an amount in the name isn't enough: "Gold ring" and "Gem (50 gp)" are things, while
// "Bag of gold (50 gp)" is money. Names are collected when the answer differs from the row's, so a
// failure lists exactly the wrong ones.
test.each([
  [
    true,
    [
      'Gold',
      '500 gold pieces',
      '12,5 gp',
      '90 gp, 15 sp',
      'Dragon hoard',
      'Treasure',
      'Bag of gold',
      'Pouch with 20 gp',
      'Coins',
    ],
  ],
  [true, ['Bag of gold (50 gp)']],
  [true, ['50 GM', '120 po, 5 pa', '50 sz', '50 Goldmünzen', '50 moedas de ouro', '50 зм']],
  [false, ['Gold ring', 'Silver dagger', 'Gem (50 gp)', 'Ruby worth 500 gp', 'Horn of Valhalla (Silver)', 'Goldfish']],
])('whether a name says money is %s of these', (isMoney, names) =>
  expect(names.filter((name) => namesMoney(name) !== isMoney)).toEqual([]),
)

test('a hoard that was entered as a thing is counted among the coins, once', () => {
  const loot = [piece('hoard', { unitCopper: 61_703, quantity: 2 }), piece('gem')]
  // Twice 61,703 is 123,406 copper, which becomes 1234 gp and 6 cp. The 4 sp and 1 pp already
  // there stay as they are instead of being exchanged.
  const found = { ...newEncounter(), loot, ...some({ sp: 4, pp: 1 }) }
  const counted = lootAsCoins(found, 'hoard')
  expect(counted).toMatchObject({ loot: [{ id: 'gem' }], coins: { cp: 6, sp: 4, gp: 1234, pp: 1 } })
  // toBe asks for the same object, not an equal one, so the second call must return its input
  // untouched.
  expect(lootAsCoins(counted, 'hoard')).toBe(counted)
})
