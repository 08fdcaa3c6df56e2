/*
 * Runs commands and batches against the campaign in this device's IndexedDB and checks that an id
 * counts once, that a refused command leaves no receipt and that what another window wrote
 * survives. The device is emptied before the sample campaign is prepared, so that each test starts
 * from the same stock, six ropes among it, and can use the id press-1 again. Tests act through
 * runDeviceCommand, runDeviceBatch or changeCampaign, then compare what readCampaign gives or what
 * the object stores hold.
 */
import { beforeEach, describe, expect, test } from 'vitest'
import { canonicalJson } from '#model/base/canonical-json.ts'
import { campaign, money, purse, quest } from '#model/testing/campaign.ts'
import { forgetModules } from '#platform/testing/forget-modules.ts'
import { openCampaignDb } from '../db/campaign-db.ts'
import { changeCampaign, readCampaign } from '../db/change-table.ts'
import { idbRequest } from '../db/idb.ts'
import { beginPreview, stopPlayerPreview } from '../state/preview.ts'
import { emptyDevice } from '../testing/empty-device.ts'
import { runDeviceBatch, runDeviceCommand } from './run-command.ts'
import { prepareTable } from './prepare-table.ts'

beforeEach(emptyDevice)
beforeEach(async () => {
  await prepareTable()
})

/** The Party fund buys a rope. */
async function ropePurchase(quantity = 1) {
  const { purses, stock } = await readCampaign()
  const rope = stock.find((line) => line.name.startsWith('Hempen rope'))
  const fund = purses.find((purse) => purse.kind === 'party')
  // The id is fixed, so a second call with the same quantity repeats the purchase, while another
  // quantity under that id is a clash. A test that needs a separate purchase puts its own id over
  // this one.
  return { id: 'press-1', kind: 'buy', stockId: rope?.id ?? '', purseId: fund?.id ?? '', quantity } as const
}

const ropesLeft = async () => (await readCampaign()).stock.find((line) => line.name.startsWith('Hempen rope'))?.quantity

/** What a window sees that has just been opened. */
async function readAfresh() {
  const db = await openCampaignDb()
  const ledger = await idbRequest<{ id: string }[]>(db.transaction('ledger').objectStore('ledger').getAll())
  const receipts = await idbRequest<{ receipts: unknown[] } | undefined>(
    db.transaction('meta').objectStore('meta').get('commandReceipts'),
  )
  return { ledger: ledger.map((line) => line.id), receipts: receipts?.receipts.length ?? 0 }
}

describe('a command on the device', () => {
  test('counts once for its id, however often it is sent', async () => {
    const purchase = await ropePurchase()
    // The three are sent without waiting for one another. Six ropes less one makes 5; counted
    // three times, it would be 3.
    await Promise.all([runDeviceCommand(purchase), runDeviceCommand(purchase), runDeviceCommand(purchase)])
    expect(await ropesLeft()).toBe(5)
    expect(await readAfresh()).toEqual({ ledger: ['press-1'], receipts: 1 })
  })

  test('is refused when its id already stands for something else', async () => {
    await runDeviceCommand(await ropePurchase())
    // The id goes together with the text of what was asked, and quantity 2 gives another text than
    // quantity 1.
    await expect(runDeviceCommand(await ropePurchase(2))).rejects.toThrow('already used for a different action')
    expect(await ropesLeft()).toBe(5)
  })

  test('leaves no receipt when it is refused, so that it can be sent again', async () => {
    const purchase = await ropePurchase(6)
    // Takes one of the six ropes, so that the purchase of six finds 5 and is refused. The one
    // receipt counted below belongs to this command.
    await runDeviceCommand({ ...purchase, id: 'other', quantity: 1 })
    await expect(runDeviceCommand(purchase)).rejects.toThrow('Not enough stock.')
    expect((await readAfresh()).receipts).toBe(1)
    await changeCampaign((table) => ({
      ...table,
      stock: table.stock.map((line) => (line.id === purchase.stockId ? { ...line, quantity: 6 } : line)),
    }))
    await runDeviceCommand(purchase)
    expect(await ropesLeft()).toBe(0)
  })

  test('finds in an ended session what stands only there, though opening the campaign left its text unread', async () => {
    const line = { id: 'paid', purseId: 'ana', shopId: null, summary: 'Innkeeper', copper: -500, at: 1 }
    const evening = campaign({ purses: [purse()], ledger: [line] })
    const reports = [{ id: 's', name: 'Evening', at: 2, snapshot: JSON.stringify(evening) }]
    const quests = { quests: [quest({ id: 'q' })] }
    await changeCampaign(() => campaign({ purses: [purse()], journal: { reports, quests } }))
    // What the modules learned while the session was written must be gone, as after a reload. That
    // is why run-command and campaign-db are imported again below, after this call.
    forgetModules()
    const [{ runDeviceCommand: run }, { closeCampaignDb }] = await Promise.all([
      import('./run-command.ts'),
      import('../db/campaign-db.ts'),
    ])

    const link = { kind: 'ledger' as const, id: 'paid' }
    const linked = await run({ kind: 'quest-link-reward', questId: 'q', revision: 0, link })
    expect(linked.journal.quests?.quests[0]?.rewardLinks).toMatchObject([{ ...link, label: expect.any(String) }])
    // The void carries the line's canonical text, as the line stands in the session's snapshot.
    // The payment was -500, so taking it back leaves the purse 500 higher.
    const voiding = { kind: 'ledger-void', target: link, before: canonicalJson(line), reason: 'Paid twice' } as const
    expect(money(await run(voiding), 'ana') - money(linked, 'ana')).toBe(500)
    await closeCampaignDb()
  })
})

test('a night at the sample shop leaves nothing to carry', async () => {
  const { holdings, stock } = await readCampaign()
  const night = stock.find((line) => line.name.startsWith('Night'))
  const after = await runDeviceCommand({ ...(await ropePurchase()), stockId: night?.id ?? '' })
  expect([after.holdings, after.ledger.length]).toEqual([holdings, 1])
})

test('a batch counts once for its id, though its commands bring none', async () => {
  const start = [{ kind: 'session', name: 'The crypt', end: false }] as const
  // The command gets an id derived from press-1 and its place in the batch, so the second call
  // makes the same text. With a random id it would look like a different batch.
  await runDeviceBatch('press-1', start)
  await runDeviceBatch('press-1', start)
  expect((await readCampaign()).journal.sessions).toMatchObject([{ name: 'The crypt' }])
  await expect(runDeviceBatch('press-1', [{ ...start[0], name: 'The lair' }])).rejects.toThrow('already used')
})

test.each([
  ['nothing', []],
  ['a purchase', [{ kind: 'buy', stockId: 'rope', purseId: 'ana', quantity: 1 }]],
] as const)('a batch of %s is none', async (_, commands) => {
  // The refusal comes before ids are made or the campaign is read, so rope and ana need not exist.
  await expect(runDeviceBatch('press-1', commands)).rejects.toThrow('Not a finance command batch.')
})

test('what another window wrote is read, never overwritten', async () => {
  const purchase = await ropePurchase()
  const db = await openCampaignDb()
  const transaction = db.transaction(['stock', 'meta'], 'readwrite')
  const line = await idbRequest<object>(transaction.objectStore('stock').get(purchase.stockId))
  // This device has already read six ropes. Working from those it would end with 5 and lose the
  // note; from the stored 3 it ends with 2.
  transaction.objectStore('stock').put({ ...line, quantity: 3, notes: 'written elsewhere' })
  // Nothing waits for these puts: IndexedDB holds back a later writing transaction on the same
  // stores until this one is done.
  transaction.objectStore('meta').put({ id: 'revision', stamp: 'elsewhere' })
  const after = await runDeviceCommand(purchase)
  expect(after.stock.find(({ id }) => id === purchase.stockId)).toMatchObject({
    quantity: 2,
    notes: 'written elsewhere',
  })
})

test('while the DM looks on as a player, nothing is written, whoever tries', async () => {
  const purchase = await ropePurchase()
  const db = await openCampaignDb()
  beginPreview({ name: 'Ana', purseIds: ['ana'] })
  try {
    await expect(runDeviceCommand(purchase)).rejects.toThrow('Previewing as Ana')
    // The connection was opened before the preview began, and still it must not give out a writing
    // transaction.
    expect(() => db.transaction('stock', 'readwrite')).toThrow('Previewing as Ana')
  } finally {
    stopPlayerPreview()
  }
  expect(await ropesLeft()).toBe(6)
})

test('a removed record is removed from the database, and nothing else is touched', async () => {
  const [first, ...others] = (await readCampaign()).stock
  await changeCampaign((table) => ({ ...table, stock: table.stock.slice(1) }))
  const db = await openCampaignDb()
  const stored = await idbRequest<{ id: string }[]>(db.transaction('stock').objectStore('stock').getAll())
  expect(stored.map(({ id }) => id)).toEqual(others.map(({ id }) => id))
  expect(stored.some(({ id }) => id === first?.id)).toBe(false)
})
