/*
 * Runs device commands from a player's seat and checks both what the campaign holds afterwards and
 * what is noted for the DM beside it. Each test starts from Ana's seat, with Ana and Ben at 100 gp
 * each, three torches of Ana's and three tents on the market. Gifts and purchases change the
 * campaign here and leave a record under "gifts" or "sales"; on a device that was handed over, a
 * gift reaches its receiver directly and leaves no such record.
 */
import { afterEach, beforeEach, expect, test } from 'vitest'
import type { Listing } from '#model/records/trade/listing.ts'
import { campaign, holding, purse } from '#model/testing/campaign.ts'
import { changeCampaign, readCampaign } from '../db/change-table.ts'
import { loadPlayerLinkRecords } from '../db/player-link-records.ts'
import { writeTransaction } from '../db/write-transaction.ts'
import { defaultSeat, setSeat } from '../device/seat.ts'
import { emptyDevice } from '../testing/empty-device.ts'
import { runDeviceCommand } from './run-command.ts'

const tent: Listing = { id: 'tent', name: 'Tent', kind: 'item', copper: 100, quantity: 3, notes: '' }

beforeEach(emptyDevice)
beforeEach(async () => {
  setSeat({ ...defaultSeat, role: 'player', purseIds: ['ana'] })
  const torches = holding({ id: 'torch', name: 'Torch', quantity: 3 })
  await changeCampaign(() =>
    campaign({ purses: [purse(), purse({ id: 'ben', name: 'Ben' })], holdings: [torches], listings: [tent] }),
  )
  // The roster calls him "Old Ben" and the campaign "Ben"; the gift test expects the campaign's
  // name in every text.
  await writeTransaction(['meta'], (transaction) => {
    const people = [{ id: 'ben', name: 'Old Ben', kind: 'character' }]
    transaction.objectStore('meta').put({ id: 'roster', people })
  })
})

// The last test would otherwise leave the player's seat behind.
afterEach(() => setSeat(defaultSeat))

const gift = {
  id: 'g',
  kind: 'give',
  fromId: 'ana',
  toId: 'ben',
  copper: 500,
  holdingId: 'torch',
  quantity: 2,
} as const
const blade = { partKey: 'blade', optionKey: 'plain', materialKey: 'steel', holdingId: null }
const dawn = { itemKey: 'sword', name: 'Dawn', engraving: '', enchantmentKey: null, parts: [blade] }

test('a gift leaves its giver once, and waits for the DM to hand it over', async () => {
  await runDeviceCommand(gift)
  // The same id is sent a second time, and the result is that of one gift: Ana has 95 gp and one
  // torch, not 90 gp or a refusal for too few torches.
  const { purses, holdings, ledger, notes } = await runDeviceCommand(gift)
  expect(purses.map(({ coins }) => coins.gp)).toEqual([95, 100])
  expect(holdings).toMatchObject([{ purseId: 'ana', quantity: 1 }])
  expect(ledger).toMatchObject([{ id: 'g', copper: -500, summary: 'Gave Ben 5 gp and 2 Torch' }])
  expect(notes).toMatchObject([{ from: 'player', to: 'party', text: 'Ana gave Ben 5 gp and 2 Torch.' }])
  // Ben's purse still stands at 100 gp, and the two torches are in this record instead of among
  // the holdings.
  expect(await loadPlayerLinkRecords('gifts')).toMatchObject([{ id: 'g', toName: 'Ben', holding: { quantity: 2 } }])
})

test('on the DM’s device, lent to a player, a gift arrives at once', async () => {
  // Only handedOver differs from the seat of the other tests.
  setSeat({ ...defaultSeat, role: 'player', purseIds: ['ana'], handedOver: true })
  const { purses, holdings } = await runDeviceCommand(gift)
  expect(purses.map(({ coins }) => coins.gp)).toEqual([95, 105])
  // The order of the holdings doesn't matter here, only that Ana keeps one torch and Ben has two.
  expect(holdings.map(({ purseId, quantity }) => [purseId, quantity])).toEqual(
    expect.arrayContaining([
      ['ana', 1],
      ['ben', 2],
    ]),
  )
  expect(await loadPlayerLinkRecords('gifts')).toEqual([])
})

// Each row changes the valid gift just enough to break one rule: 10,001 cp is one more than Ana's
// 100 gp come to, and four torches are one more than she has.
test.each([
  ['to nobody known', { toId: 'cleo' }, 'That player is not on this link.'],
  ['of nothing', { copper: 0, holdingId: null }, 'Give coins, an item, or a holding.'],
  ['of too much', { copper: 10_001 }, 'Insufficient funds.'],
  ['of too many', { quantity: 4 }, 'You do not have that many.'],
  ["of somebody else's", { fromId: 'ben', toId: 'ana' }, 'That character is not yours at this table.'],
])('a gift %s changes nothing', async (_, fields, sentence) => {
  const before = await readCampaign()
  await expect(runDeviceCommand({ ...gift, ...fields })).rejects.toThrow(sentence)
  // A refused gift must leave neither half behind: the campaign equals what was read before, and
  // no gift waits for the DM.
  expect([await readCampaign(), await loadPlayerLinkRecords('gifts')]).toEqual([before, []])
})

test.each([
  [{ kind: 'item-use', holdingId: 'torch', expect: { current: 1, quantity: 3 } }, 'Item uses are tracked'],
  [{ kind: 'smith-order', shopId: 'forge', purseId: 'ana', design: dawn, before: '' }, 'Commissions are placed'],
] as const)(
  "what the DM's device keeps count of is refused, whatever the campaign here would allow",
  async (command, sentence) => {
    // Ana does hold the torch and its quantity is given rightly, so the refusal comes from the
    // kind of command.
    await expect(runDeviceCommand(command)).rejects.toThrow(sentence)
  },
)

test('what is bought from the market is noted for the DM', async () => {
  const purchase = { id: 'p', kind: 'listing', listingId: 'tent', purseId: 'ana', quantity: 2 } as const
  // Two of the three tents are sold, so one is left.
  expect((await runDeviceCommand(purchase)).listings).toMatchObject([{ quantity: 1 }])
  // The record's id is made from the purchase's own, "p".
  expect(await loadPlayerLinkRecords('sales')).toMatchObject([{ id: 'p-sale', listingId: 'tent', quantity: 2 }])
})
