/*
 * Takes each stored campaign that lies beside it as JSON through a whole life on a device: kept,
 * opened, checked, played on, backed up and restored. The steps share one device database, so
 * their order matters: `keepAsStored` empties it and writes the old data, and `openCampaign` reads
 * it back after each replacement. What was read earlier serves as the expected value for what
 * comes back later.
 */
import { readdirSync, readFileSync } from 'node:fs'
import { expect, test } from 'vitest'
import { randomId } from '#contract/cryptography.ts'
import { parseArchivedSnapshot } from '../../checks/archive/parse-archived-snapshot.ts'
import { assertCampaign } from '../../checks/assert-campaign.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import { playerView } from '../../view/player-view.ts'
import type { CampaignBackup } from '#storage/backup/campaign-backup.ts'
import { exportDeviceCampaign } from '#storage/backup/export-campaign.ts'
import { restoreCampaignBackup } from '#storage/backup/restore-backup.ts'
import { readCampaign } from '#storage/db/change-table.ts'
import { withTexts } from '#storage/db/report-snapshots.ts'
import { writeDifference } from '#storage/db/write-table.ts'
import { writeTransaction } from '#storage/db/write-transaction.ts'
import { editCampaign } from '#storage/ops/edit-campaign.ts'
import { newPurseTemplate, storeNewPurse } from '#storage/ops/purse-edits.ts'
import { runDeviceCommand } from '#storage/ops/run-command.ts'
import { ensureDeviceCampaignReady } from '#storage/ops/seed-campaign.ts'
import { newShopTemplate, openShopWithStock } from '#storage/ops/shop-edits.ts'
import { recordStores } from '../../records/record-stores.ts'
import { validateTable } from '../../checks/validate-table.ts'
import { emptyDevice } from '#storage/testing/empty-device.ts'
import { money, player } from '../campaign.ts'

/**
 * Another JSON file in this directory becomes another case by itself.
 */
const names = readdirSync(import.meta.dirname).filter((name) => name.endsWith('.json'))
/**
 * Goes through JSON, so the copy shares no object with the original, and keys that hold undefined
 * disappear.
 */
const copyOf = <T>(value: T): T => JSON.parse(JSON.stringify(value))

test.each(names)('%s still opens, is played on and comes back from its backup', async (name) => {
  const stored = JSON.parse(readFileSync(`${import.meta.dirname}/${name}`, 'utf8')) as CampaignBackup
  await keepAsStored(stored)
  const table = await openCampaign()
  assertCampaign(table)
  // The opened table must pass through the archive's parser and the validator without any change,
  // not merely without an error.
  expect(parseArchivedSnapshot(JSON.stringify(table))).toEqual(table)
  expect(validateTable(copyOf(table))).toEqual(table)
  for (const { id } of table.purses) {
    // Each purse's player has a view of their own, with parts of the table possibly held back, so
    // it is validated separately. The message names the purse whose view fails.
    const view = playerView(table, player(id), { directory: true })
    expect(validateTable(copyOf(view)), `what ${id} is shown`).toEqual(copyOf(view))
  }

  await buyAndGive()
  // Both are taken before the next line replaces the campaign; afterwards the played state would
  // be gone from the device.
  const [played, backup] = [await wholeCampaign(), copyOf(await exportDeviceCampaign())]
  await restoreCampaignBackup(stored)
  // Equal to the table from before the purchase: a restore has to replace what is there, so the
  // new characters, shop and ropes must not remain.
  expect(await openCampaign()).toEqual(table)
  await restoreCampaignBackup(backup)
  expect(await openCampaign()).toEqual(played)
})

/** A device that has kept the campaign since then: nothing has read it, or mended anything in it. */
async function keepAsStored({ settings: realm, ...stored }: CampaignBackup): Promise<void> {
  await emptyDevice()
  // The records and the two marks in `meta` go into one transaction, so they are committed
  // together or not at all.
  await writeTransaction([...recordStores, 'meta'], async (transaction) => {
    // Compared with an empty table everything is new, so all the stored records are written. The
    // backup calls `settings` what the table calls `realm`, hence the renaming.
    await writeDifference(transaction, {}, { ...stored, realm } as CampaignTable)
    const meta = transaction.objectStore('meta')
    meta.put({ id: 'seeded' })
    // Without a stamp of its own, it would pass for the campaign before it.
    meta.put({ id: 'revision', stamp: randomId() })
  })
}

/** Also with what stands in the database until somebody asks for it. */
const wholeCampaign = async () => withTexts(await readCampaign())

async function openCampaign(): Promise<CampaignTable> {
  // Has to finish before the read, so that the comparison sees the campaign as it is once made
  // ready.
  await ensureDeviceCampaignReady()
  return wholeCampaign()
}

/** The DM brings two characters and a shop; one buys two ropes and gives the other one of them. */
async function buyAndGive(): Promise<void> {
  const [buyer, friend] = [newPurseTemplate('character'), newPurseTemplate('character')]
  await editCampaign(storeNewPurse({ ...buyer, coins: { ...buyer.coins, gp: 9 } }))
  await editCampaign(storeNewPurse(friend))
  const rope = { name: 'Rope', copper: 100, baseCopper: 100, quantity: 3, notes: '', rarity: 'common' } as const
  const { table, result: shopId } = await editCampaign(openShopWithStock({ ...newShopTemplate(), lines: [rope] }, []))
  // Only one line was put on sale, so the first one with the new shop's id is the rope.
  const stockId = table.stock.find((line) => line.shopId === shopId)?.id ?? ''
  await runDeviceCommand({ kind: 'buy', id: 'shelf-test', stockId, purseId: buyer.id, quantity: 2 })
  // `shelf-test-item` is the bought holding, named after the purchase command `shelf-test`; change
  // both together.
  const gift = { fromId: buyer.id, toId: friend.id, copper: 50, holdingId: 'shelf-test-item', quantity: 1 }
  const after = await runDeviceCommand({ kind: 'give', ...gift })
  // 9 gp are 900 cp. Two ropes at 100 leave 700, and the gift of 50 leaves 650 for the buyer and
  // 50 for the friend.
  expect([money(after, buyer.id), money(after, friend.id)]).toEqual([650, 50])
}
