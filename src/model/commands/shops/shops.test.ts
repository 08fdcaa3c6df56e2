/*
 * Runs shop commands through applyCommand on small campaign tables and checks the resulting table
 * or the refusal. It covers a shop's place and picture, its opening days, and the black market
 * with its vendors, display setting and events. Base commands are declared once and each test
 * spreads its own changes over them.
 */
import { describe, expect, test } from 'vitest'
import { applyCommand } from '../../engine/apply-command.ts'
import { emptyFinance } from '../../records/finance/finance-state.ts'
import { campaign, dm, player, shop } from '../../testing/campaign.ts'
import type { CommandInput } from '../../engine/vocabulary.ts'
import { unchecked } from '../../testing/unchecked.ts'

const coast = { id: 'coast', kind: 'region', parentId: null, name: 'Coast', description: '' } as const
const market = { locations: [coast], currentLocationId: null }
const nowhere = { locationId: null, image: null }
/**
 * As it stands this command changes nothing: it expects no place and no picture and sets neither.
 * Tests override the fields they need.
 */
const place = { id: 'c', kind: 'shop-location', shopId: 'shop', before: nowhere, ...nowhere } satisfies CommandInput

test('a shop stands somewhere with a picture, until it doesn’t', () => {
  const there = { locationId: 'coast', image: '/art/inn.webp' }
  const moved = applyCommand(campaign({ journal: { market } }), dm, { ...place, ...there })
  expect(moved.shops[0]).toMatchObject(there)
  // Sending the nulls of the base command takes place and picture away again, which leaves a shop
  // equal to a fresh one.
  expect(applyCommand(moved, dm, { ...place, id: 'd', before: there }).shops).toEqual([shop()])
})

// In the second row both the expected place and the new place are wrong, and the outdated
// expectation is what gets reported. The command itself doesn't look up the new place, so the
// third row shows that applyCommand as a whole still refuses an unknown one.
test.each([
  ['a player asks', player('ana'), {}, 'Only the DM'],
  [
    'it moved meanwhile',
    dm,
    { before: { ...nowhere, locationId: 'coast' }, locationId: 'moon' },
    "This shop's location or image changed",
  ],
  ['the place is gone', dm, { locationId: 'moon' }, 'A shop refers to a missing location.'],
])('a shop stays when %s', (_, actor, fields, sentence) => {
  expect(() => applyCommand(campaign(), actor, { ...place, ...fields })).toThrow(sentence)
})

const week = { cycleDays: 7, restockEveryDays: 0, restockQuantity: 1, lastRestockDay: 0 }
/**
 * Passing null makes the whole schedule null, which ends it. An empty list would still be a
 * schedule, with no open days.
 */
const schedule = (openDays: number[] | null) =>
  ({
    id: 'c',
    kind: 'shop-schedule',
    shopId: 'shop',
    schedule: openDays && { ...week, openDays },
  }) satisfies CommandInput

test('a schedule holds from today on, and leaves the door as it is when it ends', () => {
  // Day 13 of a 7-day cycle is day 6 of that cycle, so Monday-to-Friday-like lists such as 1 to 5
  // shut the shop and [6] opens it.
  const table = campaign({ journal: { finance: { ...emptyFinance(), day: 13 } } })
  const shut = applyCommand(table, dm, schedule([1, 2, 3, 4, 5]))
  expect(shut.shops[0]).toMatchObject({ closed: true, schedule: { lastRestockDay: 13 } })
  expect(applyCommand(table, dm, schedule([6])).shops[0]?.closed).toBe(false)
  expect(applyCommand(shut, dm, { ...schedule(null), id: 'd' }).shops).toEqual([shop({ closed: true })])
})

describe('the black market', () => {
  const hide = { id: 'v', kind: 'shop-black-market' as const, shopId: 'shop', before: { hidden: false, premium: 1.5 } }
  // Later tests all start from this table, where the vendor is hidden with a premium of 2.
  // Applying a command gives a new table, so sharing it is harmless.
  const vendor = applyCommand(campaign(), dm, { ...hide, hidden: true, premium: 2 })
  const show = { id: 's', kind: 'black-market', before: false, active: true } satisfies CommandInput
  const buy = { id: 'b', kind: 'buy', stockId: 'lantern', purseId: 'ana', quantity: 1 } satisfies CommandInput

  test('trades at its own prices, and only while the DM shows it', () => {
    expect(() => applyCommand(vendor, dm, buy)).toThrow('This black-market vendor is hidden.')
    const shown = applyCommand(vendor, dm, show)
    expect(applyCommand(shown, player('ana'), buy).ledger[0]?.copper).toBe(-1000)
    // The second attempt still expects the market to be off, which is no longer so.
    expect(() => applyCommand(shown, dm, show)).toThrow('Black-market availability changed.')
    // The refused purchase left no event, and the successful one belongs to another table than
    // this one.
    expect(shown.journal.events.map(({ id, summary }) => [id, summary])).toEqual([
      ['v-event', 'Vendor availability rules updated.'],
      ['s-event', 'Black market available'],
    ])
  })

  test('tells players its markup as the DM likes', () => {
    const display = (before: string, after: string) => ({
      id: 'd',
      kind: 'black-market-markup' as const,
      before,
      display: after,
    })
    const percentages = applyCommand(vendor, dm, unchecked(display('descriptions', 'percentages')))
    expect(percentages.journal.blackMarketMarkup).toBe('percentages')
    const words = applyCommand(percentages, dm, unchecked({ ...display('percentages', 'descriptions'), id: 'e' }))
    // Descriptions are the default, so going back to them drops the field from the journal.
    expect('blackMarketMarkup' in words.journal).toBe(false)
  })

  // The second row expects hidden false and premium 1.5, but this vendor already has true and 2.
  // The third row is just as outdated, yet the lower bound on the premium is reported first.
  test.each([
    ['a player asks', player('ana'), show, 'Only the DM can perform this action.'],
    ['the vendor changed meanwhile', dm, { ...hide, hidden: true, premium: 3 }, 'Vendor configuration changed.'],
    ['it would be no dearer', dm, { ...hide, hidden: true, premium: 1 }, '"premium" must be at least 1.01.'],
  ])('stays as it is when %s', (_, actor, command, sentence) => {
    expect(() => applyCommand(vendor, actor, command)).toThrow(sentence)
  })
})
