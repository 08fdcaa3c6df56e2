/*
 * Checks that lots which nothing tells apart act as one when they are chosen, given, sold, offered
 * or taken back, and that a real difference keeps them separate. Some tests call `joinLikeLots`
 * and `lotNames` directly; the others send commands through `applyCommand` and look at the
 * holdings that come out. The table of loaves is shared, so the tests count on a command leaving
 * the campaign it was given as it was.
 */
import { expect, test } from 'vitest'
import { canonicalJson } from '../../base/canonical-json.ts'
import { applyCommand } from '../../engine/apply-command.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import { campaign, dm, holding, player, purse, shop, stockLine } from '../../testing/campaign.ts'
import { unchecked } from '../../testing/unchecked.ts'
import { joinLikeLots } from './like-lots.ts'
import { lotNames } from './lot-names.ts'
import { toldHolding, toldHoldingJson } from './told-holding.ts'

const loaf = (id: string, fields = {}) => holding({ id, name: 'Loaf', unitCopper: 2, ...fields })
/**
 * The loaves `a` to `d` are alike. `bitten` differs in its notes and `charmed` lacks a charge, so
 * each stays alone. `e` and `f` are like each other, but the fund owns them, and lots of two
 * owners don't join.
 */
const table = campaign({
  purses: [purse(), purse({ id: 'ben', name: 'Ben' }), purse({ id: 'fund', name: 'Fund', kind: 'party' })],
  holdings: [
    ...['a', 'b', 'c', 'd'].map((id) => loaf(id)),
    loaf('bitten', { notes: 'Somebody bit into it.' }),
    loaf('charmed', { uses: { current: 1, max: 2, whenEmpty: 'keep' } }),
    ...['e', 'f'].map((id) => loaf(id, { purseId: 'fund' })),
  ],
  shops: [shop({ buyRate: 1 })],
})
const ana = player('ana', 'fund')
/**
 * `before` tells of the lot as it looks once joined: `offer(3, 'b')` says quantity 3, though the
 * lot `b` itself holds one loaf.
 */
const offer = (quantity: number, ...ids: string[]) => ({
  kind: 'trade-offer',
  tradeId: 'trade',
  revision: null,
  actorId: 'ana',
  left: {
    purseId: 'ana',
    copper: 0,
    items: ids.map((id) => ({ holdingId: id, quantity, before: toldHoldingJson(loaf(id, { quantity })) })),
  },
  right: { purseId: 'ben', copper: 1, items: [] },
  note: '',
})

test('goods that nothing tells apart are chosen as one lot, but for those that are chosen already', () => {
  const chosenFrom = (...chosen: string[]) =>
    joinLikeLots(table.holdings, (id) => chosen.includes(id)).map(({ id, quantity }) => `${quantity} ${id}`)
  const others = ['1 bitten', '1 charmed', '2 e']
  expect(chosenFrom()).toEqual(['4 a', ...others])
  // The chosen lot gives its id to the joined one; without a choice, the first of them does.
  expect(chosenFrom('c')).toEqual(['4 c', ...others])
  // Two chosen lots never merge with each other. `b` and `d` both go to `a`, the first that is
  // like them.
  expect(chosenFrom('a', 'c')).toEqual(['3 a', '1 c', ...others])
})

test('namesakes are told apart by what they differ in, and by nothing else', () => {
  const uses = (current: number) => ({ uses: { current, max: 7, whenEmpty: 'keep' as const } })
  const lots = [
    loaf('a'),
    loaf('other'),
    loaf('worn', { equipped: true }),
    ...[7, 2].map((left) => loaf(`wand${left}`, { name: 'Wand', ...uses(left) })),
    loaf('bens', { name: 'Wand', purseId: 'ben', ...uses(1) }),
    loaf('plain', { name: 'Arrows' }),
    loaf('silver', { name: 'Arrows', unitCopper: 50, notes: 'Silvered, for\nthe wolves of the Grey Hills' }),
  ]
  // Loaves that agree in everything get no addition, and Ben's wand needs none because the other
  // wands lie in another purse.
  expect(lots.map(lotNames(lots))).toEqual([
    'Loaf',
    'Loaf',
    'Loaf (equipped)',
    'Wand (7/7 uses)',
    'Wand (2/7 uses)',
    'Wand',
    'Arrows (2 cp each)',
    'Arrows (5 sp each, Silvered, for the wolves…)',
  ])
})

test('vials that look alike are chosen one by one, whether they are alike or not', () => {
  const vial = (id: string, name: string) => holding({ id, name, unidentified: { name: 'Red vial' } })
  const told = [vial('a', 'Poison'), vial('b', 'Potion of healing'), vial('c', 'Poison')].map(toldHolding)
  // Joining the two poisons as "2 Red vial" would show players that the third vial is something
  // else.
  expect(joinLikeLots(told).map(({ name, quantity }) => `${quantity} ${name}`)).toEqual(told.map(() => '1 Red vial'))
})

test('potions of several finds are given together, but no opened one counts as full', () => {
  const potion = (id: string, current: number) =>
    holding({ id, name: 'Potion', quantity: 2, uses: { current, max: 3, whenEmpty: 'remove' } })
  const found = { ...table, holdings: [potion('a', 3), potion('b', 3), potion('opened', 1)] }
  const gift = { id: 'gift', kind: 'give', fromId: 'ana', toId: 'ben', copper: 0, holdingId: 'a' }
  // The gift names `a`, which holds 2. Both potions of `b` are gathered into it, which makes 4: 3
  // go to Ben and 1 stays. The opened lot keeps its 2.
  const given = applyCommand(found, ana, unchecked({ ...gift, quantity: 3 }))
  const left = given.holdings.map(({ purseId, quantity, uses }) => `${purseId} ${quantity} ${uses?.current}`)
  expect(left.toSorted()).toEqual(['ana 1 3', 'ana 2 1', 'ben 3 3'])
  // There are 6 potions in all, but only 4 are full.
  expect(() => applyCommand(found, ana, unchecked({ ...gift, quantity: 5 }))).toThrow('Not enough items to transfer.')
})

test.each<[string, object, string[]]>([
  ['given', { kind: 'give', fromId: 'ana', toId: 'ben', copper: 0, holdingId: 'b', quantity: 3 }, ['ana 1', 'ben 3']],
  ['sold', { kind: 'sell', holdingId: 'b', shopId: 'shop', quantity: 4 }, []],
  ['offered', offer(3, 'b'), ['ana 1', 'ben 3']],
  ['offered one by one', offer(1, 'b', 'd'), ['ana 1', 'ana 1', 'ben 1', 'ben 1']],
])('what was bought one by one is %s together', (_, command, left) => {
  const done = applyCommand(table, ana, unchecked({ id: 'first', ...command }))
  const accept = { kind: 'trade-decision', tradeId: 'trade', revision: 0, actorId: 'ben', decision: 'accepted' }
  // Gifts and sales are done at once, while an offer leaves a trade that Ben has to accept before
  // the goods move.
  const after = done.journal.world?.trades.length
    ? applyCommand(done, player('ben'), unchecked({ id: 'second', ...accept }))
    : done
  const others = ['bitten', 'charmed', 'e', 'f']
  const loaves = after.holdings.filter(({ id }) => !others.includes(id))
  expect(loaves.map(({ purseId, quantity }) => `${purseId} ${quantity}`).toSorted()).toEqual(left)
  // The other loaves must neither fill up the quantity nor merge with what was moved.
  expect(after.holdings).toHaveLength(loaves.length + others.length)
})

test('nobody gives more than they have, or what only looks alike', () => {
  const give = { id: 'g', kind: 'give', fromId: 'ana', toId: 'ben', copper: 0, holdingId: 'a', quantity: 5 } as const
  expect(() => applyCommand(table, ana, give)).toThrow('Not enough items to transfer.')
  // The charmed loaf is a single one, so the plain loaves can't make up the second.
  expect(() => applyCommand(table, ana, { ...give, holdingId: 'charmed', quantity: 2 })).toThrow('Not enough items')
})

const giveAway = (now: CampaignTable, id: string, holdingId: string, quantity: number) =>
  applyCommand(now, dm, { id, kind: 'give', fromId: 'ana', toId: 'fund', copper: 0, holdingId, quantity })

test('casks of several days are given together', () => {
  // The notes differ in their day alone, which `isLike` leaves out when it compares them.
  const cask = (day: number) => holding({ id: `day-${day}`, notes: `Produced by Brew ale; approved day ${day}.` })
  const given = giveAway({ ...table, holdings: [cask(6), cask(76)] }, 'g', 'day-6', 2)
  expect(given.holdings).toMatchObject([{ purseId: 'fund', quantity: 2 }])
})

test('an offer of loaves stands for as long as there are as many like them', () => {
  const offers = [1, 2].reduce(
    (now, count) =>
      applyCommand(now, ana, unchecked({ ...offer(count, 'a'), id: `of-${count}`, tradeId: `of-${count}` })),
    table,
  )
  const statuses = (now: CampaignTable) => now.journal.world?.trades.map(({ status }) => status)
  const [two, one] = [giveAway(offers, 'g', 'a', 2), giveAway(offers, 'g', 'a', 3)]
  // Each offer is measured by itself. With 2 loaves left, the offers of 2 and of 1 both stand,
  // though together they ask for 3; with 1 left, only the offer of 1 does.
  expect([statuses(two), statuses(one)]).toEqual([
    ['pending', 'pending'],
    ['pending', 'cancelled'],
  ])
  const accept = { kind: 'trade-decision', id: 'yes', tradeId: 'of-1', revision: 0, actorId: 'ben' } as const
  const accepted = applyCommand(one, player('ben'), { ...accept, decision: 'accepted' })
  expect(accepted.holdings.filter(({ purseId }) => purseId === 'ben')).toMatchObject([{ name: 'Loaf', quantity: 1 }])
})

test('any of several like purchases can be taken back, whichever of the goods is left', () => {
  const start = campaign({
    purses: [purse({ copper: 5000 }), purse({ id: 'fund', name: 'Fund', kind: 'party' })],
    stock: [stockLine({ quantity: 3 })],
  })
  const bought = ['a', 'b', 'c'].reduce<CampaignTable>(
    (now, id) => applyCommand(now, dm, { id, kind: 'buy', stockId: 'lantern', purseId: 'ana', quantity: 1 }),
    start,
  )
  // Asking `b-item` for two gathers the lanterns of the other purchases into it, so their lots are
  // gone by id although Ana still has one lantern.
  const left = giveAway(bought, 'g', 'b-item', 2)
  for (const id of ['a', 'b', 'c']) {
    const before = canonicalJson(left.ledger.find((line) => line.id === id))
    const target = { kind: 'ledger', id } as const
    // Each round starts from `left`, so the three purchases are voided independently of each
    // other.
    const undone = applyCommand(left, dm, { kind: 'ledger-void', id: 'v', target, before, reason: 'A slip' })
    // The lantern taken back is Ana's last one; the fund keeps its lot.
    expect(undone.holdings.map(({ purseId }) => purseId)).toEqual(['fund'])
  }
})
