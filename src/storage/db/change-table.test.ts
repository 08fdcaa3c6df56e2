/*
 * Tests how a campaign's table is read and changed in IndexedDB, often from two windows. The
 * second window is the same modules loaded afresh over the same database, so what it reads must
 * really have been stored. What the first one keeps in memory shows in object identity and in the
 * reads it saves. Where it matters how something is stored, the tests look at the raw `meta`
 * records or spy on `put` and `get`. Later parts begin from older layouts, from changes that fail
 * and from a full disk.
 */
import { forceCloseDatabase } from 'fake-indexeddb'
import { beforeEach, describe, expect, test, vi } from 'vitest'
import { forgetModules } from '#platform/testing/forget-modules.ts'
import { deepFreeze } from '#model/base/frozen.ts'
import { inIdOrder } from '#model/checks/in-id-order.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { CampaignReport } from '#model/records/journal/campaign-report.ts'
import { emptyTradeEconomy, type TradeEconomy } from '#model/records/trade/trade-economy.ts'
import type { TradeExchange } from '#model/records/trade/trade-exchange.ts'
import type { TradeReceipt } from '#model/records/trade/trade-receipt.ts'
import type { MapRecord } from '#model/records/world/map-record.ts'
import { emptyWorld } from '#model/records/world/world-state.ts'
import type { Shop } from '#model/records/shops/shop.ts'
import { recordStores } from '#model/records/record-stores.ts'
import { campaign, quest, shop, stockLine } from '#model/testing/campaign.ts'
import { millOperations, workingMill } from '#model/testing/mill.ts'
import { openCampaignDb } from './campaign-db.ts'
import { changeCampaign, readCampaign } from './change-table.ts'
import { idbRequest } from './idb.ts'
import { withTexts } from './report-snapshots.ts'
import { readRevision } from './revision.ts'
import { writeDifference } from './write-table.ts'
import { writeTransaction } from './write-transaction.ts'
import { findQuestReceipts } from '#model/rules/quests/quest-receipt.ts'
import { emptyDevice } from '../testing/empty-device.ts'

beforeEach(emptyDevice)

/** Another window of this device: the same database, and no memory of what this one knows. */
async function otherWindow() {
  // This has to come before the imports, or they would give back the modules that this window
  // already uses, with their connection and their remembered table.
  forgetModules()
  // The connection belongs to the new modules, so the `closeCampaignDb` of this window could not
  // close it.
  const { closeCampaignDb: close } = await import('./campaign-db.ts')
  const table = await import('./change-table.ts')
  return { ...table, close }
}

/**
 * Reads past the code that puts a table together, so that a test can see which records exist and
 * what each one holds.
 */
async function metaRecords(): Promise<Record<string, unknown>[]> {
  const db = await openCampaignDb()
  return idbRequest(db.transaction('meta').objectStore('meta').getAll())
}

/**
 * The id is part of the snapshot, so each report's text can be told from the others.
 */
const report = (id: string, fields: Partial<CampaignReport> = {}): CampaignReport => ({
  id,
  name: `Session ${id}`,
  at: 1,
  snapshot: `{"session":"${id}"}`,
  ...fields,
})

/**
 * Replaces the whole list: a report that the caller leaves out is removed by the change.
 */
const withReports = (table: CampaignTable, reports: CampaignReport[]): CampaignTable =>
  deepFreeze({ ...table, journal: { ...table.journal, reports } })

test('a campaign that the browser removed under an open window is written back whole with the next change', async () => {
  const start = await changeCampaign(() => campaign())
  const db = await openCampaignDb()
  // Ends the connection from outside, unlike `close()`, so `onclose` runs: the name goes into
  // `takenAway` and the connection is forgotten.
  forceCloseDatabase(db as never)
  await idbRequest(indexedDB.deleteDatabase(db.name))
  // The database is deleted by now, so these purses come from what this window remembers.
  expect((await readCampaign()).purses).toEqual(start.purses)
  await changeCampaign((table) => deepFreeze({ ...table, stock: [stockLine({ id: 'rope' })] }))

  // The change touched nothing but stock. Purses that a fresh window finds prove that the rest was
  // written along with it.
  const other = await otherWindow()
  const { purses, stock } = await other.readCampaign()
  await other.close()
  expect({ purses, stock: stock.map(({ id }) => id) }).toEqual({ purses: start.purses, stock: ['rope'] })
})

test('after another window wrote, everything that it left alone is the very same object', async () => {
  const start = campaign({ stock: ['a', 'b', 'c'].map((id) => stockLine({ id })) })
  const before = await changeCampaign(() => start)
  const other = await otherWindow()
  await other.changeCampaign((table) => deepFreeze({ ...table, stock: table.stock.slice(1) }))
  await other.close()

  const after = await readCampaign()
  expect(after.stock.map(({ id }) => id)).toEqual(['b', 'c'])
  // The list went from a, b, c to b, c, so its first line is the second one of before. `toBe` asks
  // for the same object, where an equal copy would not do.
  expect(after.stock[0]).toBe(before.stock[1])
  expect(after.shops).toBe(before.shops)
  expect(after.journal).toBe(before.journal)
})

test('a window from before an update says so once another one has written what it can’t read', async () => {
  await changeCampaign(() => campaign())
  const updated = await otherWindow()
  // `weather` is a field that the reading side doesn't know. The other window's change still goes
  // through, and the refusal comes when this window reads the result.
  const world = { ...emptyWorld(), weather: 'rain' }
  await updated.changeCampaign((table) => deepFreeze({ ...table, journal: { ...table.journal, world } }))
  await updated.close()
  await expect(readCampaign()).rejects.toThrow('Coinreckoner was updated. Reload the page')
})

test('what was mended is stored with the next change, and stays as it is whatever comes later', async () => {
  const propertyOperations = { ...millOperations, sites: [], jobs: [], staff: [], rentals: [], withdrawals: [] }
  // The shop lacks its `wealth`, one stock line belongs to a shop that doesn't exist, and the
  // operations have lost their sites, jobs, staff, rentals and withdrawals.
  const { wealth: _, ...oldShop } = shop()
  const stock = [stockLine(), stockLine({ id: 'left-behind', shopId: 'gone' })]
  const table = campaign({ ...workingMill, shops: [oldShop as Shop], stock, journal: { propertyOperations } })
  // Written past `changeCampaign`, so that the faults reach the database unmended. With `{}` as
  // the earlier table, all of it counts as new.
  await writeTransaction([...recordStores, 'meta'], async (transaction) => {
    await writeDifference(transaction, {}, table)
  })
  expect((await readCampaign()).holdings.filter(({ custody }) => custody)).toEqual([])
  // The sites come back with this change. Had custody been dropped in memory alone, the stored
  // holdings would still carry it, and a new window could find it valid again and read a table
  // that differs from `after`.
  const running = { ...propertyOperations, sites: millOperations.sites }
  const after = await changeCampaign(({ journal, ...stores }) =>
    deepFreeze({ ...stores, journal: { ...journal, propertyOperations: running } }),
  )
  const db = await openCampaignDb()
  const held = (store: 'shops' | 'stock') => idbRequest(db.transaction(store).objectStore(store).getAll())
  // The change itself touched neither store, yet the shop has its `wealth` and the line left
  // behind is gone: the mending was written with it.
  expect([await held('shops'), await held('stock')]).toEqual([[shop()], [stockLine()]])
  const other = await otherWindow()
  expect(await other.readCampaign()).toEqual(after)
  await other.close()
})

test('a window writes what it changes, and not once more what another one did', async () => {
  const event = { id: 'e', at: 1, summary: 'It rained.', kind: 'management' } as const
  // Builds a change that lays the given fields over the current table and sorts the records by id,
  // so lines may be passed in any order.
  const change = (fields: Partial<CampaignTable>) => (table: CampaignTable) =>
    inIdOrder(deepFreeze({ ...table, ...fields }))
  const stock = [stockLine({ id: 'a' }), stockLine({ id: 'c' })]
  const { journal } = await changeCampaign(change(campaign({ shops: [shop()], stock })))
  const other = await otherWindow()
  // Gives the other window a table of its own, which the next change here makes out of date.
  await other.readCampaign()
  await changeCampaign(change({ stock: [...stock, stockLine({ id: 'b' })], journal: { ...journal, events: [event] } }))
  // This window has to take in the new stock line and the event before it writes. They come from
  // elsewhere and must not be listed as its own.
  await other.changeCampaign((table) => change({ realm: { ...table.realm, season: 3 } })(table))
  await other.close()
  const revision = readRevision((await metaRecords()).find(({ id }) => id === 'revision'))
  expect(revision.changes.at(-1)?.written).toEqual({ records: {}, sections: ['realm'], journal: [] })
})

test('two windows that write in turn know at any time what the database holds', async () => {
  await changeCampaign(() => campaign())
  const second = await otherWindow()
  const windows = [{ readCampaign, changeCampaign }, second]
  const lines = (count: number, round: number) =>
    Array.from({ length: count }, (_, index) => stockLine({ id: `${(round * 7) % 10}-${index}`, notes: `${round}` }))
  // Each change touches another part: a few lines, 400 lines at once, purses, the realm, optional
  // journal sections that come and go, and reports.
  const changes: ((table: CampaignTable, round: number) => Partial<CampaignTable>)[] = [
    ({ stock }, round) => ({ stock: [...stock.slice(1), ...lines(2, round)] }),
    (_, round) => ({ stock: lines(400, round) }),
    ({ purses }, round) => ({ purses: purses.map((purse) => ({ ...purse, name: `Ana ${round}` })) }),
    ({ realm }, round) => ({ realm: { ...realm, season: round % 5 } }),
    ({ journal }, round) => ({ journal: { ...journal, downtimePrompt: { enabled: true, days: round } } }),
    ({ journal: { downtimePrompt: _, ...journal } }, round) => ({
      journal: { ...journal, shopLists: { lists: [], active: { a: `${round}` } } },
    }),
    ({ journal }, round) => ({ journal: { ...journal, reports: [report(`${round}`), ...(journal.reports ?? [])] } }),
  ]
  for (let round = 0; round < 80; round += 1) {
    // Steps of 5 through 7 changes reach every one of them. The extra step after each nine rounds
    // shifts the sequence: round 9 gives 46 % 7 = 4, where 45 % 7 would be 3.
    const change = changes[(round * 5 + Math.floor(round / 9)) % changes.length]
    // The windows take turns of three rounds: 0 to 2 are written here, 3 to 5 by the second one.
    // Each has several changes to catch up on when its turn comes.
    await windows[Math.floor(round / 3) % 2]?.changeCampaign((table) => {
      const next = { ...table, ...change?.(table, round) }
      // New lines may bear an id that is still in stock. The map keeps the last line for each id,
      // so no id is stored twice.
      const stock = [...new Map(next.stock.map((line) => [line.id, line])).values()]
      return inIdOrder(deepFreeze({ ...next, stock }))
    })
    // Compares in every fourth round. Reading brings a window up to date, so doing it each time
    // would hide faults that show when one lags behind.
    if (round % 4 > 0) continue
    const fresh = await otherWindow()
    const held = await fresh.readCampaign()
    await fresh.close()
    // A window that has just opened leaves snapshots unread, so both sides are filled in before
    // they are compared.
    for (const window of windows) expect(await withTexts(await window.readCampaign())).toEqual(await withTexts(held))
  }
  await second.close()
})

describe("the journal's sections", () => {
  const event = { id: 'e', at: 1, summary: 'It rained.', kind: 'management' } as const
  const addEvent = (table: CampaignTable): CampaignTable =>
    deepFreeze({ ...table, journal: { ...table.journal, events: [...table.journal.events, event] } })

  test('are written one by one, and moved out of a journal that holds them all', async () => {
    const db = await openCampaignDb()
    const meta = db.transaction('meta', 'readwrite').objectStore('meta')
    const { journal } = campaign({ journal: { downtimePrompt: { enabled: true, days: 7 }, shopLists: { lists: [] } } })
    // The older layout: a single record whose `value` holds the whole journal.
    await idbRequest(meta.put({ id: 'journal', value: journal }))
    await changeCampaign(addEvent)

    // The spy comes after the first change, which also moves the sections out of the old record.
    // Only the second is counted, and it may write just its own section.
    const puts = vi.spyOn(IDBObjectStore.prototype, 'put')
    await changeCampaign(addEvent)
    const written = puts.mock.calls.map(([record]) => (record as { id: string }).id)
    puts.mockRestore()
    expect(written).toEqual(['journal:events', 'revision'])

    await changeCampaign((table) => {
      const { downtimePrompt: _, ...rest } = table.journal
      return deepFreeze({ ...table, journal: rest })
    })
    const other = await otherWindow()
    const { downtimePrompt: _, ...left } = journal
    // The event is there twice because `addEvent` ran twice. `downtimePrompt` has to be missing: a
    // removed section must not live on in its own record.
    expect((await other.readCampaign()).journal).toEqual({ ...left, events: [event, event] })
    await other.close()
  })
})

describe('the pictures of maps', () => {
  const picture = (letter: string) => `data:image/png;base64,${letter.repeat(4000)}`
  const withMaps = (table: CampaignTable, maps: Partial<MapRecord>[]): CampaignTable => {
    const whole = maps.map((map) => ({
      name: 'Map',
      locationId: null,
      visible: true,
      anchors: [],
      markers: [],
      ...map,
    }))
    return deepFreeze({
      ...table,
      journal: { ...table.journal, world: { ...emptyWorld(), maps: whole as MapRecord[] } },
    })
  }
  // Two maps carry their picture as data and one names a path. Each picture repeats its own
  // letter, so it can be counted in the stored text.
  const maps: Partial<MapRecord>[] = [
    { id: 'coast', image: picture('A') },
    { id: 'docks', image: picture('B') },
    { id: 'sky', image: '/art/sky.webp' },
  ]
  const stored = async () => JSON.stringify(await metaRecords())
  // Splitting at a picture gives one part more than it occurs, so a picture that is gone counts 0.
  const count = async (letter: string) => (await stored()).split(picture(letter)).length - 1

  test('are kept beside them, and written once', async () => {
    await changeCampaign((table) => withMaps(table, maps))
    const other = await otherWindow()
    // The spy sits on the prototype, which both windows share, so it sees the other window's
    // writes too.
    const puts = vi.spyOn(IDBObjectStore.prototype, 'put')
    const moved = await other.changeCampaign((table) => withMaps(table, maps.with(0, { ...maps[0], name: 'Shore' })))
    const written = puts.mock.calls.map(([record]) => record as { id: string })
    puts.mockRestore()
    // Renaming a map rewrites the world without its pictures, as those are stored already.
    expect(written.map(({ id }) => id)).toEqual(['journal:world', 'revision'])
    expect(JSON.stringify(written)).not.toContain('data:')

    const gets = vi.spyOn(IDBObjectStore.prototype, 'get')
    expect(await readCampaign()).toEqual(moved)
    // The world did change for this window, but it knows both pictures and must not fetch them
    // again.
    expect(gets.mock.calls.flat().filter((id) => typeof id === 'string' && id.startsWith('picture:'))).toEqual([])
    gets.mockRestore()

    // `coast` gets another picture and `docks` is dropped, so A and B are no longer shown by any
    // map and must be removed: the counts are 0, 0 and 1.
    await changeCampaign((table) => withMaps(table, [{ id: 'coast', image: picture('C') }, maps[2] ?? {}]))
    expect(await Promise.all(['A', 'B', 'C'].map(count))).toEqual([0, 0, 1])
    await changeCampaign(() => campaign())
    expect(await stored()).not.toContain('data:')
    await other.close()
  })

  test('survive a change that fails', async () => {
    // IndexedDB can't clone a function, so storing this section throws and the change fails.
    const unstorable = { blacksmith: () => 'a function' }
    const fail = (table: CampaignTable) => {
      const next = withMaps(table, maps)
      return deepFreeze({ ...next, journal: { ...next.journal, ...unstorable } })
    }
    // Leaves out `coast`, so its picture is new to the change that fails.
    await changeCampaign((table) => withMaps(table, maps.slice(1)))
    await expect(changeCampaign(fail as never)).rejects.toThrow()
    // The same maps again. If the failed change had left picture A marked as stored, it would be
    // skipped here, and the other window would miss it.
    const table = await changeCampaign((before) => withMaps(before, maps))
    const other = await otherWindow()
    expect(await other.readCampaign()).toEqual(table)
    await other.close()
  })
})

describe('the exchanges and receipts of trade', () => {
  const receipt = (at: number): TradeReceipt => ({
    id: `r${at}`,
    at,
    epoch: 0,
    exchangeId: 'port',
    commodityId: 'salt',
    name: 'Salt',
    unit: 'sack',
    purseId: 'ana',
    direction: 'buy',
    quantity: 1,
    copper: 5,
    origin: 'shop',
  })
  const exchange = (id: string, notes = ''): TradeExchange => ({
    id,
    name: id,
    locationId: null,
    purseId: `${id}-till`,
    open: true,
    visible: true,
    notes,
    offers: [],
  })
  // Lays the given lists over the trade that is there, or over an empty one where the journal has
  // none yet.
  const withTrade = (table: CampaignTable, trade: Partial<TradeEconomy>): CampaignTable => {
    const { tradeEconomy = emptyTradeEconomy() } = table.journal
    return deepFreeze({ ...table, journal: { ...table.journal, tradeEconomy: { ...tradeEconomy, ...trade } } })
  }
  const receipts = Array.from({ length: 120 }, (_, id) => receipt(id))
  const exchanges = ['port', 'mill', 'keep'].map((id) => exchange(id))

  test('are written only where something was traded', async () => {
    await changeCampaign((table) => withTrade(table, { exchanges, receipts }))
    const puts = vi.spyOn(IDBObjectStore.prototype, 'put')
    // One exchange of three is changed, and one receipt is added to the 120.
    const traded = { exchanges: exchanges.with(1, exchange('mill', 'Busy')), receipts: [...receipts, receipt(120)] }
    const after = await changeCampaign((table) => withTrade(table, traded))
    const slices = puts.mock.calls.flatMap(([record]) => (record as { slice?: unknown[] }).slice ?? [])
    puts.mockRestore()
    // The other two exchanges aren't written. Of the 121 receipts, the last slice begins at index
    // 100 and is written anew with its 21; the hundred before it are left alone.
    expect(slices).toEqual([exchange('mill', 'Busy'), ...traded.receipts.slice(100)])

    const other = await otherWindow()
    expect(await other.readCampaign()).toEqual(after)
    const less = await other.changeCampaign((table) =>
      withTrade(table, { exchanges: exchanges.slice(2), receipts: [] }),
    )
    expect(await readCampaign()).toEqual(less)
    await other.close()
    // One exchange and no receipts remain, so a single slice may be left. Those that have become
    // empty or unneeded must be deleted, not just ignored.
    expect((await metaRecords()).filter((record) => 'slice' in record)).toHaveLength(1)
  })
})

describe('the snapshots of ended sessions', () => {
  const reportsOf = async (window: { readCampaign: typeof readCampaign }) =>
    (await withTexts(await window.readCampaign())).journal.reports

  /** What a window that opens now reads of them. */
  async function openAnew() {
    // Set before the window opens, so that every snapshot it fetches while reading the table is
    // counted.
    const gets = vi.spyOn(IDBObjectStore.prototype, 'get')
    const other = await otherWindow()
    const table = await other.readCampaign()
    const texts = gets.mock.calls.filter(([id]) => typeof id === 'string' && id.startsWith('report-snapshot:'))
    gets.mockRestore()
    return { other, table, texts: texts.length }
  }

  test('stay unread when the campaign opens, in the form of older versions too', async () => {
    const away = report('3', { snapshot: '', deferred: true })
    await changeCampaign(() => withReports(campaign(), [report('1'), report('2'), away]))
    const now = await openAnew()
    expect(now.texts).toBe(0)
    await now.other.close()

    // The older form: a report without its text, naming the record that holds it.
    const reports = ['1', '2', '3'].map((id) => {
      const { snapshot: _, ...rest } = id === '3' ? away : report(id)
      return { ...rest, snapshotRecord: `report-snapshot:${id}` }
    })
    const meta = (await openCampaignDb()).transaction('meta', 'readwrite').objectStore('meta')
    for (const id of ['1', '2']) meta.put({ id: `report-snapshot:${id}`, snapshot: report(id).snapshot })
    meta.put({ id: 'report-snapshot:3', snapshot: '' })
    // Requests of one transaction are carried out in the order they were made, so waiting for the
    // last covers the ones before.
    await idbRequest(meta.put({ id: 'journal:reports', value: reports }))
    const old = await openAnew()
    expect(old.texts).toBe(1)
    // The texts are complete once `withTexts` has fetched them, and the deferred report comes back
    // with its flag and its empty snapshot.
    expect(await reportsOf(old.other)).toEqual([report('1'), report('2'), away])
    await old.other.close()
  })

  test('are searched once for the rewards of quests that stand only there', async () => {
    const line = { id: 'reward', purseId: 'ana', shopId: null, summary: 'Reward', copper: 5, at: 1 }
    const evening = JSON.stringify(campaign({ ledger: [line] }))
    // `reward` stands in the ledger of the first evening's snapshot, `gone` in neither snapshot.
    const links = ['reward', 'gone'].map((id) => ({ kind: 'ledger' as const, id, label: 'Reward', at: 1 }))
    const table = withReports(campaign(), [report('1', { snapshot: evening }), report('2')])
    await changeCampaign(() => table)
    // As if the quest had come to its links in another way than by this device's commands.
    const quests = { quests: [quest({ rewardLinks: links })] }
    await changeCampaign(({ journal, ...rest }) => deepFreeze({ ...rest, journal: { ...journal, quests } }))
    const first = await openAnew()
    // Since `gone` is nowhere to be found, the search has to go through both snapshots.
    expect(first.texts).toBe(2)
    expect(findQuestReceipts(first.table, links).get('ledger:reward')).toEqual([line])
    // An unrelated change is enough to store what the search found, so that the next window needs
    // no snapshot for it.
    await first.other.changeCampaign((known) => deepFreeze({ ...known, stock: [stockLine()] }))
    await first.other.close()

    const next = await openAnew()
    expect(next.texts).toBe(0)
    expect(findQuestReceipts(next.table, links).get('ledger:reward')).toEqual([line])
    await next.other.close()
  })

  test('are kept beside the journal, written once, and there again for a new window', async () => {
    await changeCampaign(() => withReports(campaign(), [report('1'), report('2')]))
    const first = await metaRecords()
    expect(JSON.stringify(first.find(({ id }) => id === 'journal'))).not.toContain('"session"')

    // Drops report 1, renames 2 and adds 3, so two snapshots remain, one of them from before.
    await changeCampaign((table) => withReports(table, [report('2', { name: 'Renamed' }), report('3')]))
    const [before, after] = [first, await metaRecords()].map((records) =>
      records.filter(({ snapshot }) => snapshot !== undefined),
    )
    expect(after).toHaveLength(2)
    // Compares the whole record, id included: a new name must not move or rewrite the snapshot.
    expect(after).toContainEqual(before?.find(({ snapshot }) => snapshot === report('2').snapshot))

    const other = await otherWindow()
    expect(await reportsOf(other)).toEqual([report('2', { name: 'Renamed' }), report('3')])
    await other.changeCampaign((table) => withReports(table, [report('2'), report('3')]))
    await other.close()

    // Renamed elsewhere, a report is another one for this window; its snapshot still isn't kept twice.
    await readCampaign()
    await changeCampaign((table) => withReports(table, [...(table.journal.reports ?? []), report('4')]))
    // Reports 2, 3 and 4 make three. A fourth record would mean that the snapshot of 2 was stored
    // again after its renaming.
    expect((await metaRecords()).filter(({ snapshot }) => snapshot !== undefined)).toHaveLength(3)
  })

  test('keep each picture once, however many evenings show it, and none that no evening shows', async () => {
    const picture = (letter: string) => `data:image/webp;base64,${letter.repeat(3000)}==`
    // The oldest kind holds earlier evenings, as text within its text.
    const evening = (id: string, ...letters: string[]) =>
      report(id, { snapshot: JSON.stringify({ id, maps: letters.map(picture), within: JSON.stringify(picture('A')) }) })
    // The prefix `data:image/webp;base64,` is 23 characters long, so the character at index 23 is
    // the picture's letter.
    const pictures = async () =>
      (await metaRecords()).flatMap(({ text }) => (typeof text === 'string' ? text.slice(23, 24) : [])).toSorted()

    // B is shown by two evenings and twice within the second. A also hides in the inner text of
    // all three, even where no map shows it.
    const evenings = [evening('1', 'A', 'B'), evening('2', 'B', 'A', 'B'), evening('3', 'C')]
    // As older versions stored them.
    const meta = (await openCampaignDb()).transaction('meta', 'readwrite').objectStore('meta')
    for (const { id, snapshot } of evenings) meta.put({ id: `report-snapshot:${id}`, snapshot })
    const value = evenings.map(({ snapshot: _, ...rest }) => ({
      ...rest,
      snapshotRecord: `report-snapshot:${rest.id}`,
    }))
    await idbRequest(meta.put({ id: 'journal:reports', value }))
    // Says that the reports are kept in a record of their own instead of in this one.
    await idbRequest(meta.put({ id: 'journal', sections: ['reports'] }))

    const end = (...added: CampaignReport[]) =>
      changeCampaign((table) => withReports(table, [...(table.journal.reports ?? []), ...added]))
    await end(evening('4', 'A', 'D'))
    await end(evening('5', 'A', 'D'), evening('6', 'D'))
    // D is shown by three evenings and stored once. B and C occur in the older evenings alone, so
    // their pictures were taken out of the texts too.
    expect(await pictures()).toEqual(['A', 'B', 'C', 'D'])
    const other = await otherWindow()
    expect(await reportsOf(other)).toEqual([
      ...evenings,
      evening('4', 'A', 'D'),
      evening('5', 'A', 'D'),
      evening('6', 'D'),
    ])
    await other.close()

    await changeCampaign((table) => withReports(table, table.journal.reports?.filter(({ id }) => id === '6') ?? []))
    // Evening 6 shows D and holds A in its inner text, so A has to stay; B and C go with the
    // evenings that showed them.
    expect(await pictures()).toEqual(['A', 'D'])
  })

  test('survive a change that fails while it moves them out of an older journal', async () => {
    const db = await openCampaignDb()
    const old = db.transaction('meta', 'readwrite').objectStore('meta')
    await idbRequest(old.put({ id: 'journal', value: { reports: [report('1')] } }))
    // Copies the list without changing a report, so the section is a new object and gets written.
    const touch = (table: CampaignTable) => withReports(table, [...(table.journal.reports ?? [])])

    const unstorable: object = { blacksmith: () => 'a function' }
    const failing = changeCampaign((table) =>
      deepFreeze({ ...table, journal: { ...touch(table).journal, ...unstorable } }),
    )
    await expect(failing).rejects.toThrow()
    // The retry must store the text again. If the failed change had left it marked as moved, the
    // report would be stored without its snapshot.
    await changeCampaign(touch)

    const other = await otherWindow()
    expect(await reportsOf(other)).toEqual([report('1')])
    await other.close()
  })
})

// The first fault can be known by its name. The second has the general name `UnknownError`, so its
// message has to tell.
test.each([
  ['Encountered full disk while committing.', 'QuotaExceededError'],
  ['Connection is closing because of: IO error: 000003.log: FILE_ERROR_NO_SPACE', 'UnknownError'],
])('a full disk is told in words: %s', async (message, name) => {
  const fail = () => Promise.reject(new DOMException(message, name))
  await expect(changeCampaign(fail)).rejects.toThrow('This device has no space left')
})

/**
 * Describes an own property that hides the built-in one: it gives a fixed value and ignores
 * whatever is assigned to it.
 */
const always = (value: unknown) => ({ get: () => value, set: () => {} })
const full = always(new DOMException('', 'QuotaExceededError'))

// Space may run out at a single request or for the transaction as a whole, and the fault is then
// found in a different place.
test.each<[string, (transaction: IDBTransaction) => unknown]>([
  [
    'a record of it',
    (transaction) => {
      // It is ended by us then, and knows of no fault itself.
      Object.defineProperty(transaction, 'error', always(null))
      // `add` refuses an id that exists, so the second call really fails. Its error is then made
      // to read as a full disk.
      const meta = transaction.objectStore('meta')
      meta.add({ id: 'large' })
      return idbRequest(Object.defineProperty(meta.add({ id: 'large' }), 'error', full))
    },
  ],
  ['all of it together', (transaction) => Object.defineProperty(transaction, 'error', full).abort()],
])('what fits is kept after a change that didn’t: %s was too large', async (_, write) => {
  // Firefox lets the next transaction only delete.
  const db = await openCampaignDb()
  const begin = db.transaction.bind(db)
  let mayOnlyDelete = false
  db.transaction = (stores, mode) => {
    const begun = begin(stores, mode)
    // Aborts the next writing transaction once, then lets later ones through.
    if (mode === 'readwrite' && mayOnlyDelete) {
      mayOnlyDelete = false
      begun.abort()
    }
    return begun
  }

  const tooLarge = writeTransaction(['meta'], (transaction) => {
    // Set when the large transaction has already begun; set earlier, it would abort that one
    // instead of the next.
    mayOnlyDelete = true
    return write(transaction)
  })
  await expect(tooLarge).rejects.toThrow('This device has no space left')
  // This change has to succeed although one transaction after the failure is lost, so that one
  // must be used up beforehand or the write tried again.
  await changeCampaign((table) => withReports(table, [report('1')]))
  expect((await readCampaign()).journal.reports).toEqual([report('1')])
})
