import { expect, test } from 'vitest'
import { applyCommand } from '../../engine/apply-command.ts'
import { campaign, holding, player, purse, shop } from '../../testing/campaign.ts'
import { unchecked } from '../../testing/unchecked.ts'
import { joinLikeLots } from './like-lots.ts'
import { toldHoldingJson } from './told-holding.ts'

const loaf = (id: string, fields = {}) => holding({ id, name: 'Loaf', unitCopper: 2, ...fields })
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
  expect(chosenFrom('c')).toEqual(['4 c', ...others])
  expect(chosenFrom('a', 'c')).toEqual(['3 a', '1 c', ...others])
})

test.each<[string, object, string[]]>([
  ['given', { kind: 'give', fromId: 'ana', toId: 'ben', copper: 0, holdingId: 'b', quantity: 3 }, ['ana 1', 'ben 3']],
  ['sold', { kind: 'sell', holdingId: 'b', shopId: 'shop', quantity: 4 }, []],
  ['offered', offer(3, 'b'), ['ana 1', 'ben 3']],
  ['offered one by one', offer(1, 'b', 'd'), ['ana 1', 'ana 1', 'ben 1', 'ben 1']],
])('what was bought one by one is %s together', (_, command, left) => {
  const done = applyCommand(table, ana, unchecked({ id: 'first', ...command }))
  const accept = { kind: 'trade-decision', tradeId: 'trade', revision: 0, actorId: 'ben', decision: 'accepted' }
  const after = done.journal.world?.trades.length
    ? applyCommand(done, player('ben'), unchecked({ id: 'second', ...accept }))
    : done
  const others = ['bitten', 'charmed', 'e', 'f']
  const loaves = after.holdings.filter(({ id }) => !others.includes(id))
  expect(loaves.map(({ purseId, quantity }) => `${purseId} ${quantity}`).toSorted()).toEqual(left)
  expect(after.holdings).toHaveLength(loaves.length + others.length)
})

test('nobody gives more than they have, or what only looks alike', () => {
  const give = { id: 'g', kind: 'give', fromId: 'ana', toId: 'ben', copper: 0, holdingId: 'a', quantity: 5 } as const
  expect(() => applyCommand(table, ana, give)).toThrow('Not enough items to transfer.')
  expect(() => applyCommand(table, ana, { ...give, holdingId: 'charmed', quantity: 2 })).toThrow('Not enough items')
})
