/*
 * Checks which single line propertyNews picks when several things are true of a property at once.
 * The table-driven cases build an estate whose first holding is the mill and read its text as a
 * DM; two more tests cover a player's view and a ship at sea. Some rows add a lesser fact beside
 * the expected one, so they test precedence as well as wording.
 */
import { expect, test } from 'vitest'
import { emptyFinance } from '#model/records/finance/finance-state.ts'
import { barnJob, estate } from '#model/testing/estate.ts'
import { harbour, voyage } from '#model/testing/ship.ts'
import { propertyNews } from './property-news.ts'

/**
 * The DM seat needs no purse, as its role alone lets it be told of money.
 */
const dm = { role: 'dm', purseIds: [] } as const
const lot = { ownerId: 'ana', holdingId: 'logs', sentDay: 0, dueDay: 3, message: '', propertyId: 'mill' }
const coming = { ...lot, id: 'one', status: 'in-transit' } as const
/**
 * Beside `coming` this shows that a blocked count leaves out what is still in transit.
 */
const stuck = { ...lot, id: 'two', status: 'blocked' } as const
const agreement = {
  propertyId: 'mill',
  tenant: 'Mira',
  occupied: true,
  active: true,
  incomeCopper: 900,
  upkeepCopper: 0,
}
const rental = { ...agreement, periodDays: 7, notes: '' }
const terms = { id: 'upkeep', name: 'Upkeep', purseId: 'fund', kind: 'expense', copper: 90, periodDays: 7 } as const
/**
 * The 45 copper are expected as “4 sp, 5 cp”, ahead of the blocked delivery in the same row.
 */
const owed = { ...terms, holdingId: 'mill', active: true, carryDays: 0, arrears: 45 }
const finance = { ...emptyFinance(), rules: [owed] }

test.each([
  ['no revenue and no upkeep', estate({ at: 'mill' })],
  ['party is here', estate({ at: 'port' })],
  ['let, 9 gp every 7 days', estate({ operations: { rentals: [rental] } })],
  [
    "no rent: the property's operations aren't enabled",
    estate({ site: { enabled: false }, operations: { rentals: [rental] } }),
  ],
  ['1 delivery', estate({ operations: { rentals: [rental], shipments: [coming] } })],
  [
    '1 work, 1 delivery blocked',
    estate({ operations: { jobs: [barnJob({ status: 'blocked' })], shipments: [coming, stuck] } }),
  ],
  ['owes 4 sp, 5 cp', estate({ operations: { shipments: [stuck] }, journal: { finance } })],
])('of a mill the register tells first what needs somebody: %s', (text, table) => {
  const [mill] = table.holdings
  expect(mill && propertyNews(table, mill, dm).text).toBe(text)
})

test('who may use a house of the party isn’t told that it costs nothing', () => {
  // The same table gives a DM “no revenue and no upkeep” in the first row above.
  const table = estate({ at: 'mill' })
  const [mill] = table.holdings
  expect(mill && propertyNews(table, mill, { role: 'player', purseIds: ['ana'] }).text).toBe('')
})

test('a ship at sea is on its way', () => {
  // 1500 minutes is past one day of 1440, hence day 2; 4000 minutes reaches into a third day.
  const crossing = { ...voyage, status: 'active', durationMinutes: 4000, elapsedMinutes: 1500 } as const
  const table = harbour({ vessel: { mode: 'sailing' }, fleet: { voyages: [crossing] } })
  const ship = table.holdings.find(({ id }) => id === 'gull')
  expect(ship && propertyNews(table, ship, dm)).toMatchObject({
    place: 'At sea',
    text: expect.stringMatching(/^to .+, day 2 of 3$/),
  })
})
