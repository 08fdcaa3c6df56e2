import { expect, test } from 'vitest'
import { applyCommand } from '../../engine/apply-command.ts'
import { emptyFinance } from '../../records/finance/finance-state.ts'
import { campaign, dm, player, shop } from '../../testing/campaign.ts'

const coast = { id: 'coast', kind: 'region', parentId: null, name: 'Coast', description: '' } as const
const market = { locations: [coast], currentLocationId: null }
const nowhere = { locationId: null, image: null }
const place = { id: 'c', kind: 'shop-location', shopId: 'shop', before: nowhere, ...nowhere }

test('a shop stands somewhere with a picture, until it doesn’t', () => {
  const there = { locationId: 'coast', image: '/art/inn.webp' }
  const moved = applyCommand(campaign({ journal: { market } }), dm, { ...place, ...there })
  expect(moved.shops[0]).toMatchObject(there)
  expect(applyCommand(moved, dm, { ...place, id: 'd', before: there }).shops).toEqual([shop()])
})

test.each([
  ['a player asks', player('ana'), {}, 'Only the DM'],
  ['it moved meanwhile', dm, { before: { ...nowhere, locationId: 'coast' } }, "This shop's location or image changed"],
  ['the place is gone', dm, { locationId: 'moon' }, 'A shop refers to a missing location.'],
])('a shop stays when %s', (_, actor, fields, sentence) => {
  expect(() => applyCommand(campaign(), actor, { ...place, ...fields })).toThrow(sentence)
})

const week = { cycleDays: 7, restockEveryDays: 0, restockQuantity: 1, lastRestockDay: 0 }
const schedule = (openDays: number[] | null) => ({
  id: 'c',
  kind: 'shop-schedule',
  shopId: 'shop',
  schedule: openDays && { ...week, openDays },
})

test('a schedule holds from today on, and leaves the door as it is when it ends', () => {
  const table = campaign({ journal: { finance: { ...emptyFinance(), day: 13 } } })
  const shut = applyCommand(table, dm, schedule([1, 2, 3, 4, 5]))
  expect(shut.shops[0]).toMatchObject({ closed: true, schedule: { lastRestockDay: 13 } })
  expect(applyCommand(table, dm, schedule([6])).shops[0]?.closed).toBe(false)
  expect(applyCommand(shut, dm, { ...schedule(null), id: 'd' }).shops).toEqual([shop({ closed: true })])
})
