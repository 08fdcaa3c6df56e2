/*
 * Tests the goods kept on this device through the store itself: seeding, refilling an older
 * catalog, adding by name and inventing. Each test begins with what `emptyDevice` leaves, and
 * prices are read back by id, so that an expectation shows at once which goods are there and at
 * what price.
 */
import { beforeEach, expect, test } from 'vitest'
import { readRecords } from '../db/device-records.ts'
import { writeTransaction } from '../db/write-transaction.ts'
import { starterCatalogItems } from '../rules/starter-catalog.ts'
import { emptyDevice } from '../testing/empty-device.ts'
import { addCatalogGoods, inventCatalogGoods, removeCatalogGood, restoreStarterCatalog } from './catalog.ts'
import { seedStarterCatalog } from './seed-campaign.ts'

beforeEach(emptyDevice)

/**
 * Answers in the order of the ids asked for; a good that isn't stored gives `undefined` in its
 * place.
 */
const storedPrices = async (...ids: string[]) => {
  const prices = new Map((await readRecords('catalog')).map((item) => [item.id, item.baseCopper]))
  return ids.map((id) => prices.get(id))
}

test('a catalog starts with 97 different goods; deleted ones come back when they are wanted', async () => {
  await seedStarterCatalog()
  expect(await readRecords('catalog')).toHaveLength(97)
  await removeCatalogGood('cat:spyglass')
  // Seeding again must not bring the deleted spyglass back; only `restoreStarterCatalog` does, and
  // counts it as 1.
  await seedStarterCatalog()
  expect(await storedPrices('cat:spyglass', 'cat:hempen-rope-50-ft')).toEqual([undefined, 20])
  expect(await restoreStarterCatalog()).toBe(1)
})

test('an older catalog gets what it lacks, and new prices where nobody set one', async () => {
  const [pot, rope, tent] = ['cat:iron-pot', 'cat:hempen-rope-50-ft', 'cat:canvas-tent']
  // The pot's 80 has to give way to 40. The rope's 60 stays although its row sets no origin here,
  // and the tent's 200 stays with its origin `hand`.
  const older = [
    { id: pot, baseCopper: 80, notes: 'Dented' },
    { id: rope, baseCopper: 60 },
    { id: tent, baseCopper: 200, origin: 'hand' as const },
  ]
  await writeTransaction(['catalog', 'meta'], (transaction) => {
    for (const fields of older) {
      const item = starterCatalogItems().find(({ id }) => id === fields.id)
      transaction.objectStore('catalog').put({ ...item, ...fields })
    }
    // This marker holds nothing but its id, and with it the missing spyglass is still added.
    transaction.objectStore('meta').put({ id: 'catalogSeeded' })
  })
  await seedStarterCatalog()
  expect(await storedPrices(...older.map(({ id }) => id), 'cat:spyglass')).toEqual([40, 60, 200, 10_000])
  expect((await readRecords('catalog')).find(({ id }) => id === pot)?.notes).toBe('Dented')
})

test('goods join by names of their own', async () => {
  const [rope] = starterCatalogItems()
  if (!rope) throw new Error('The starter catalog is empty.')
  // The index keeps the ids of one batch apart, as a second `put` with the same id would overwrite
  // the first.
  const named = (...names: string[]) => names.map((name, index) => ({ ...rope, id: `${name}${index}`, name }))
  expect(await addCatalogGoods(named('rope'))).toBe(1)
  // 'Rope' and ' rope ' both become the stored 'rope' once trimmed and in lower case, and ' '
  // becomes empty, which leaves the lantern.
  expect(await addCatalogGoods(named('Rope', ' rope ', ' ', 'Lantern'))).toBe(1)
  const common = { category: 'smith', flags: { common: true } } as const
  expect(await inventCatalogGoods({ ...common, count: 40 })).toBe(24)
  expect(await inventCatalogGoods({ ...common, flags: {}, count: 1 })).toBe(0)
})
