/*
 * Runs `mendedGoods` on small campaigns and checks what it repairs as well as what it leaves
 * alone. Two of the tests mend the result again and expect the very same object back, so one pass
 * has to be enough and unchanged lists must not be copied.
 */
import { expect, test } from 'vitest'
import { campaign, holding, player, purse } from '../testing/campaign.ts'
import { playerView } from '../view/player-view.ts'
import { mendedGoods } from './mended-goods.ts'

test('what was used up is gone, what a fund wears is taken off, and all else stays as it is', () => {
  const [worn, rope] = [holding({ id: 'worn', equipped: true }), holding()]
  const purses = [purse(), purse({ id: 'fund', kind: 'party' })]
  const stuck = [holding({ id: 'shield', purseId: 'fund', equipped: true }), holding({ id: 'potion', quantity: 0 })]
  const mended = mendedGoods(campaign({ purses, holdings: [rope, worn, ...stuck] }))
  expect(mended.holdings).toEqual([rope, worn, holding({ id: 'shield', purseId: 'fund' })])
  expect(mendedGoods(mended).holdings).toBe(mended.holdings)
})

test('an item that players know is no longer covered by a piece that was split off it', () => {
  const piece = (ids?: string[]) => holding({ id: 'piece', unidentified: { name: 'String', ...(ids && { ids }) } })
  const mended = (ids: string[]) => mendedGoods(campaign({ purses: [purse()], holdings: [holding(), piece(ids)] }))
  expect(mended(['rope']).holdings).toEqual([holding(), piece()])
  // `rope` is a holding that is still there, so its id goes; `gone` matches no holding and stays.
  expect(mended(['gone', 'rope']).holdings).toEqual([holding(), piece(['gone'])])
})

test('an item that players know is no longer covered by what noted that a piece of it left', () => {
  const identityEnded = { holdingIds: ['piece', 'rope', 'gone'], unitCopper: holding().unitCopper, value: 7 }
  const event = { id: 'e', at: 1, kind: 'management', dmOnly: true, summary: 'String left', identityEnded } as const
  const mended = mendedGoods(campaign({ purses: [purse()], holdings: [holding()], journal: { events: [event] } }))
  expect(playerView(mended, player('ana')).holdings).toEqual([holding()])
  // The first id is kept in any case, as the piece that left. Of the others, `rope` is dropped
  // because it is present, and `gone` stays.
  expect(mended.journal.events[0]?.identityEnded?.holdingIds).toEqual(['piece', 'gone'])
  expect(mendedGoods(mended).journal).toBe(mended.journal)
})
