/*
 * Tests that replacing, resetting and previewing a whole campaign leaves the right data on the
 * device. Each test stores a table with `changeCampaign`, acts on it and reads the result back.
 * `emptyDevice` runs before each test and `stopPlayerPreview` after it, so that a preview begun in
 * one doesn't carry over into the next.
 */
import { afterEach, beforeEach, expect, test } from 'vitest'
import { emptyCoins } from '#model/base/money/coins.ts'
import { campaign, purse, shop } from '#model/testing/campaign.ts'
import { changeCampaign, readCampaign } from '../db/change-table.ts'
import { startPlayerPreview } from '../device/seat.ts'
import { stopPlayerPreview } from '../state/preview.ts'
import { emptyDevice } from '../testing/empty-device.ts'
import { readDeviceGoods } from './read-device-goods.ts'
import { runDeviceCommand } from './run-command.ts'
import { tableForSeat } from './table-for-seat.ts'
import { resetDeviceCampaign, writeDeviceTable } from './whole-campaign.ts'

beforeEach(emptyDevice)
afterEach(stopPlayerPreview)

/**
 * The id is fixed, because the first test needs the very same command to arrive twice.
 */
const post = { id: 'once', kind: 'post', purseId: 'ana', copper: 5, summary: 'Found' } as const

test('a received campaign replaces this one, and a command that was applied before stays applied', async () => {
  await changeCampaign(() => campaign())
  await runDeviceCommand(post)
  const received = campaign({ shops: [shop({ id: 'other' })], stock: [] })
  // The round trip through JSON makes new plain objects, as a campaign from elsewhere would be.
  await writeDeviceTable(JSON.parse(JSON.stringify(received)))
  // Were the receipts replaced along with the campaign, this would post the 5 copper again and the
  // table would differ from `received`.
  await runDeviceCommand(post)
  expect(await readCampaign()).toEqual(received)
})

test.each([
  ['a list that is none', { purses: {} }],
  ['a record that is none', { shops: [null] }],
  ['coins that are none', { purses: [purse({ coins: { ...emptyCoins(), gp: -1 } })] }],
  ['a journal that is none', { journal: 'lost' }],
])('%s is refused and changes nothing', async (_, fault) => {
  const before = await changeCampaign(() => campaign())
  await expect(writeDeviceTable({ ...campaign(), ...fault })).rejects.toThrow('That table could not be read.')
  // `toBe` asks for the same object, so an equal table written again would fail too.
  expect(await readCampaign()).toBe(before)
})

test('after a reset everything is as on the first day', async () => {
  await changeCampaign(() => campaign())
  await runDeviceCommand(post)
  await resetDeviceCampaign()
  const [table, { catalog }] = [await readCampaign(), await readDeviceGoods()]
  // The posted line is gone from the ledger, while the sample shop and the starter catalog are
  // there again.
  expect([table.shops[0]?.name, table.ledger, catalog.length]).toEqual(['Hearth & Nail', [], 97])
})

test('a preview shows nothing that its player would not know', async () => {
  await changeCampaign(() => campaign({ purses: [purse(), purse({ id: 'ben', name: 'Ben', nonParty: true })] }))
  startPlayerPreview({ name: 'Ana', purseIds: ['ana'] })
  const table = tableForSeat(await readCampaign())
  // Ana sees her own 100 gold. Ben is still listed, but his gold reads 0.
  expect(table.purses.map(({ id, coins }) => [id, coins.gp])).toEqual([
    ['ana', 100],
    ['ben', 0],
  ])
})
