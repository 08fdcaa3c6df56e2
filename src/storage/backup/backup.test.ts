/*
 * Takes a played campaign through export, JSON and restore, and compares what the device holds
 * afterwards with what it held before. Around that round trip the tests damage files, feed in
 * older forms of them and check the summary, the named copies and the file names. The device is
 * emptied and filled with the same campaign before each test. Where a restored value could be a
 * leftover, a test empties or changes the device again before it restores.
 */
import { beforeEach, describe, expect, test, vi } from 'vitest'
import { createMapAssetBundle, mapAssetBlob, mapMediaRef } from '#contract/maps/map-asset.ts'
import { canonicalJson } from '#model/base/canonical-json.ts'
import { campaign, holding, purse, shop, stockLine } from '#model/testing/campaign.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { MapMediaRef } from '#model/records/world/map-media.ts'
import { tabletopSettingsSchema } from '#model/records/world/tabletop-settings.ts'
import { emptyWorld } from '#model/records/world/world-state.ts'
import { reportShortener, wholeReports } from '#model/rules/journal/shortened-reports.ts'
import { playedCampaign } from '#model/testing/random/played-campaign.ts'
import { MemoryStorage } from '#platform/testing/memory-storage.ts'
import { changeCampaign, readCampaign } from '../db/change-table.ts'
import { withTexts } from '../db/report-snapshots.ts'
import { writeTransaction } from '../db/write-transaction.ts'
import { lockSave, unlockSave } from '../lock/locked-save.ts'
import { createSeatLock, readSeatLock, writeSeatLock } from '../lock/seat-lock.ts'
import { ensureDeviceCampaignReady } from '../ops/seed-campaign.ts'
import { cacheMapAsset, readCachedMapAsset } from '../map-assets/kept-map-assets.ts'
import { emptyDevice } from '../testing/empty-device.ts'
import { deviceBackupFileName, deviceBackupNameFromFile } from './backup-names.ts'
import { backupRestoreReview, backupSummary } from './backup-summary.ts'
import { listDeviceBackups, removeDeviceBackup, saveDeviceBackup } from './device-backups.ts'
import { exportDeviceCampaign } from './export-campaign.ts'
import { restoreCampaignBackup } from './restore-backup.ts'

beforeEach(emptyDevice)
// Has to follow the emptying above, which would otherwise wipe the campaign again. The constant
// played is declared further down, which works because the hook reads it when it runs, not when it
// is registered.
beforeEach(() => changeCampaign(() => played))

const played = playedCampaign()

/** What a file holds, read back as another device would. */
const exported = async () => JSON.parse(JSON.stringify(await exportDeviceCampaign()))

test('a campaign comes back byte for byte, with what the device keeps for it', async () => {
  await writeSeatLock(await createSeatLock('Speak, friend', true))
  const name = { id: 'n', kind: 'person', name: 'Ada', bookId: '', notes: '' }
  await writeTransaction(['lexicon'], (transaction) => void transaction.objectStore('lexicon').put(name))
  // Table, lock and file are taken before the device is changed, so they describe the same state.
  const [table, lock, file] = [await readCampaign(), await readSeatLock(), await exported()]
  // Empties some lists and puts in a shop that the file doesn't know. A restore that merged
  // instead of replacing would leave that shop behind and fail the comparison.
  await changeCampaign((now) => ({ ...now, purses: [], holdings: [], ledger: [], shops: [shop({ id: 'later' })] }))
  await restoreCampaignBackup(file)
  expect(canonicalJson(await readCampaign())).toBe(canonicalJson(table))
  expect(await readSeatLock()).toEqual(lock)
  expect(await exported()).toMatchObject({ lexicon: [name], books: file.books, catalog: file.catalog })
  const locked = await lockSave(file, 'Speak, friend')
  expect(await unlockSave(locked, 'Speak, friend')).toEqual(file)
})

test('years of ended sessions come back word for word from a file that tells each by what was new', async () => {
  // About 22,000 characters, enough for a repeated picture to dominate the size of a report.
  const portrait = `data:image/png;base64,${'iVBORw0KGgo'.repeat(2000)}`
  const evenings = Array.from({ length: 12 }, (_each, index) => {
    // The list shrinks by one good an evening, from 400 down to 389, so the end of the list shifts
    // between neighbouring reports.
    const goods = Array.from({ length: 400 - index }, (_good, good) =>
      holding({ id: `g${good}`, name: `Good ${good}` }),
    )
    // The name contains the very characters that separate two records in JSON, and the notes grow
    // by a letter of two bytes in UTF-8. Cutting inside a string, or mixing up bytes and
    // characters, would therefore garble the text.
    const found = holding({ id: `found-${index}`, name: `Found },{ on evening ${index}`, notes: 'é'.repeat(index) })
    // What stands beside a picture changes each evening.
    const purses = [purse({ portrait, copper: index })]
    const snapshot = JSON.stringify(campaign({ purses, holdings: [...goods, found] }))
    return { id: `e${index}`, name: `Evening ${index}`, at: index, snapshot }
  })
  await changeCampaign((now) => ({ ...now, journal: { ...now.journal, reports: evenings } }))
  const whole = await withTexts(await readCampaign())
  const file = await exported()
  // One shortener goes through the reports in order, because a report is told by what is new since
  // those before it.
  const told = file.journal.reports.map(reportShortener(200_000))
  expect(JSON.stringify(told).length).toBeLessThan(JSON.stringify(evenings).length / 2)
  // Splitting gives one piece more than there are portraits, so fewer than 6 pieces means at most
  // 4 copies of the picture for 12 evenings.
  expect(JSON.stringify(told).split(portrait).length).toBeLessThan(6)
  // With the device empty, the texts can come from the shortened file alone.
  await emptyDevice()
  await restoreCampaignBackup({ ...file, journal: { ...file.journal, reports: told } })
  expect(canonicalJson(await withTexts(await readCampaign()))).toBe(canonicalJson(whole))
})

test('ended sessions of older files, which told a picture again with its record, are read as they were', () => {
  // The second text is a reference followed by a literal. The literal supplies "c":2}]}, so the
  // reference [0,1] has to yield everything before it, from the opening brace through the picture
  // to the brace that opens the next record.
  const texts = ['{"a":[{"b":"data:image/png,A"},{"c":1}]}', 'since the session before: [[0,1],"\\"c\\":2}]}"]']
  const told = texts.map((snapshot, at) => ({ id: `e${at}`, name: 'Evening', at, snapshot }))
  const [, second] = wholeReports(told)
  expect(second?.snapshot).toBe('{"a":[{"b":"data:image/png,A"},{"c":2}]}')
})

test('a few words don’t stand for more than a server can read', () => {
  const evening = (snapshot: string) => ({ id: 'e', name: 'Evening', at: 1, snapshot })
  // Replaces everything from the first bracket on with two ranges that start at 0 and reach far
  // beyond any real text, so an evening repeats the one before it twice.
  const twice = reportShortener(0)(evening(JSON.stringify(campaign()))).snapshot.replace(/\[.*/s, '[[0,9e9],[0,9e9]]')
  // Ninety doublings in a row: a short file that would unfold to 2 to the power of 90 times its
  // first report.
  const bomb = [evening(JSON.stringify(campaign())), ...Array.from({ length: 90 }, () => evening(twice))]
  // Spreading asks for the reports one after another until the limit is passed, and the error has
  // to come then, not after the text has been built.
  expect(() => [...wholeReports(bomb, 10_000_000)]).toThrow('too large')
})

test('goods whose purse or shop is gone keep no backup from being restored', async () => {
  const before = await readCampaign()
  // The two strays point to a purse and a shop that don't exist. They are gone after the round
  // trip, whereas a file that itself lacks its purses is refused, as a case further down shows.
  await changeCampaign(({ holdings, stock, ...rest }) => ({
    ...rest,
    holdings: [...holdings, holding({ id: 'left', purseId: 'gone' })],
    stock: [...stock, stockLine({ id: 'left', shopId: 'gone' })],
  }))
  await restoreCampaignBackup(await exported())
  expect(await readCampaign()).toEqual(before)
})

/** The same with a map whose picture the device keeps in pieces. */
function withMap(journal: CampaignTable['journal'], media: MapMediaRef): CampaignTable['journal'] {
  const map = { id: 'map', name: 'Map', image: '/art/map.webp', locationId: null, visible: true }
  // The schema fills in the remaining tabletop settings, so the picture is enough here.
  const maps = [{ ...map, anchors: [], markers: [], tabletop: tabletopSettingsSchema.parse({ media }) }]
  // A campaign without a world gets an empty one; what its own world holds takes precedence.
  const world = { ...emptyWorld(), ...journal.world }
  return { ...journal, world: { ...world, maps: [...world.maps, ...maps] } }
}

test('a map’s picture comes along, whole or not at all', async () => {
  // Array.from hands String the missing element first, not the index, so the text is the word
  // undefined 60,000 times, joined by commas. That makes 599,999 bytes, or 800,000 characters in
  // base64.
  const picture = new Blob([Array.from({ length: 60_000 }, String).join()], { type: 'image/png' })
  const preview = 'data:image/webp;base64,AAAA'
  const bundle = await createMapAssetBundle(picture, { width: 40, height: 30, preview })
  const { manifest, parts } = bundle
  await changeCampaign((now) => ({ ...now, journal: withMap(now.journal, mapMediaRef(manifest)) }))
  // So far the map merely refers to the picture. Exporting fails rather than writing a file that
  // couldn't be restored.
  await expect(exportDeviceCampaign()).rejects.toThrow("This map's original is missing.")
  await cacheMapAsset(bundle)
  const file = await exported()
  expect(file.mapAssets).toEqual([bundle])

  await emptyDevice()
  // The first lacks a part. The second has its parts in reverse but numbered afresh, so the
  // indexes look right and just the content gives it away.
  const damaged = [parts.slice(1), parts.toReversed().map((part, index) => ({ ...part, index }))]
  for (const each of damaged) {
    const torn = { ...file, mapAssets: [{ manifest, parts: each }] }
    await expect(restoreCampaignBackup(torn)).rejects.toThrow('A map in this backup is damaged.')
  }
  await restoreCampaignBackup(file)
  expect((await exported()).mapAssets).toEqual([bundle])

  // Earlier versions cut the files otherwise, and told less about them.
  await emptyDevice()
  const text = Buffer.from(await picture.bytes()).toString('base64')
  // Two halves of 400,000 characters, cut between whole groups of four. The tail stands first with
  // index 1, so the pieces must be joined by index and not by position.
  const pieces = [text.slice(400_000), text.slice(0, 400_000)].map((base64, index) => ({ index: 1 - index, base64 }))
  const { id, sha256, bytes } = manifest
  // The manifest is cut down to three fields, yet the export below has the others again. The
  // preview alone may differ, hence any string is accepted for it.
  await restoreCampaignBackup({ ...file, mapAssets: [{ manifest: { id, sha256, bytes }, parts: pieces }] })
  const kept = (await exported()).mapAssets
  expect(kept).toEqual([{ manifest: { ...manifest, preview: expect.any(String) }, parts }])
  expect(await (await mapAssetBlob(kept[0])).text()).toBe(await picture.text())
  // The older way of keeping a picture on the device: one record in meta with everything in it.
  // Reading it must give the bundle in today's parts.
  const inOnePiece = { id: `map-asset:${id}`, bundle: { manifest, parts: pieces } }
  await writeTransaction(['meta'], (transaction) => void transaction.objectStore('meta').put(inOnePiece))
  expect(await readCachedMapAsset(id)).toEqual(bundle)
})

describe('a file that is refused changes nothing:', () => {
  // A case names the damage, applies it to a fresh export and gives a piece of the sentence that
  // the refusal must contain.
  test.each<[string, (file: Record<string, unknown>) => unknown, string]>([
    ['no backup', () => ({ kind: 'velto' }), 'That file is not a Coinreckoner copy.'],
    ['a character', () => ({ version: 1, scores: {} }), 'not a Coinreckoner copy. It is a character: import it under'],
    ['a resource pack', () => ({ format: 'coinreckon.resource-pack' }), 'copy. It is a resource pack: import it under'],
    ['a later version', (file) => ({ ...file, version: 3 }), 'made by a newer version of Coinreckoner'],
    ['a later field', (file) => ({ ...file, journal: { world: { weather: 'rain' } } }), 'made by a newer version'],
    ['half a file', (file) => ({ ...file, ledger: undefined }), 'missing part of the ledger'],
    ['wrong types', (file) => ({ ...file, purses: [{ id: 7 }] }), 'The purses contain invalid or missing data.'],
    [
      'half an ended session',
      (file) => ({ ...file, journal: { reports: [{ id: 'e', name: 'Evening', at: 1, snapshot: '{"purses":[' }] } }),
      'An archived report has an invalid campaign snapshot',
    ],
    ['a lost owner', (file) => ({ ...file, purses: [] }), 'missing holding owner reference'],
    ['a loan of nobody', (file) => ({ ...file, loans: [{ id: 'x' }] }), 'The loans contain invalid or duplicate data.'],
    [
      'a map without its picture',
      (file) => {
        // The digest has the right form, but the file brings no picture for it.
        const media = { id: 'm', sha256: 'a'.repeat(64), mime: 'image/png', width: 40, height: 30 } as const
        return { ...file, journal: withMap(file['journal'] as CampaignTable['journal'], media) }
      },
      'missing map media',
    ],
  ])('%s', async (_, damage, sentence) => {
    const before = canonicalJson(await readCampaign())
    await expect(restoreCampaignBackup(damage(await exported()))).rejects.toThrow(sentence)
    // The rejection alone wouldn't show that nothing was written before the fault was found, so
    // the campaign is compared as well.
    expect(canonicalJson(await readCampaign())).toBe(before)
  })
})

test('a file of the first version may lack the later lists, and gets the starter goods', async () => {
  // Takes the six later lists out of the export; the rest of it then serves as a file of the first
  // version.
  const { catalog: _c, lexicon: _l, listings: _li, loans: _lo, sheets: _s, gifts: _g, ...file } = await exported()
  await restoreCampaignBackup({ ...file, version: 1 })
  // Lists that were left out come back empty. The starter goods aren't part of the restore itself;
  // they arrive with ensureDeviceCampaignReady below.
  expect(await exported()).toMatchObject({ catalog: [], lexicon: [], loans: [] })
  const summary = await backupSummary({ ...file, version: 1 })
  expect(summary.counts[0]).toEqual(['Characters & purses', file.purses.length])
  // The sentence is built from the lengths in the file, so the test holds for whatever the played
  // campaign contains. It has no ended sessions, hence the fixed 0.
  const [purses, holdings, lines] = [file.purses, file.holdings, file.ledger].map(({ length }) => length)
  const contents = `${purses} purses, ${holdings} inventory entries, ${lines} ledger entries and 0 session archives.`
  expect(backupRestoreReview(summary, false)).toContain(`Contains ${contents} No supplemental`)
  await ensureDeviceCampaignReady()
  expect((await exported()).catalog).toHaveLength(97)
})

test('of what a deleted room left, its encounters become the campaign’s, and the rest is kept as it is', async () => {
  // The room keeps the result nested under roll. In the campaign's own encounter it lies beside
  // seq, as { seq: 1, total: 7 }.
  const rolls = [{ seq: 1, requestKey: 'a', roll: { total: 7 } }]
  const fight = {
    id: 'f',
    revision: 3,
    status: 'awarded',
    updatedAt: 5,
    name: 'Fight',
    award: { receiptId: 'r' },
    body: { name: 'Fight' },
    rolls,
  }
  // An entry that can't be read as an encounter must neither stop the restore nor get lost.
  const unknown = { fight: 'as nobody writes it any more' }
  await restoreCampaignBackup({ ...(await exported()), campaignRecovery: { rolls: [], encounters: [fight, unknown] } })
  const { localEncounters, campaignRecovery } = await exported()
  // The id f becomes local-f, and the encounter leaves the recovery records, where just the
  // unreadable entry stays.
  expect(localEncounters).toMatchObject([{ id: 'local-f', status: 'awarded', rolls: [{ seq: 1, total: 7 }] }])
  expect(campaignRecovery).toEqual({ rolls: [], encounters: [unknown] })
})

test('named copies stay on the device, by campaign', async () => {
  const file = await exportDeviceCampaign()
  const save = await saveDeviceBackup({ name: '  Before   the dragon ', campaignId: 'main', file })
  await saveDeviceBackup({ name: '', campaignId: 'other', file })
  expect((await listDeviceBackups('main')).map(({ name }) => name)).toEqual(['Before the dragon'])
  await removeDeviceBackup(save.id)
  // Without a campaign id the copies of both campaigns would be listed. The first has been
  // removed, so the one saved under an empty name remains, called Save.
  expect((await listDeviceBackups()).map(({ name }) => name)).toEqual(['Save'])
})

test('who shares a device sees no copies of another account’s campaigns', async () => {
  const file = await exportDeviceCampaign()
  for (const campaignId of ['main', 'theirs']) await saveDeviceBackup({ name: campaignId, campaignId, file })
  vi.stubGlobal('localStorage', new MemoryStorage())
  // Marks the campaign theirs as belonging to the account ben. The campaign main has no such entry
  // and stays visible.
  localStorage.setItem('velto.owner.theirs', 'ben')
  expect((await listDeviceBackups()).map(({ name }) => name)).toEqual(['main'])
  // Asking for the campaign by its id doesn't get round the owner either.
  expect(await listDeviceBackups('theirs')).toEqual([])
})

test('file names and backup names lead to each other', () => {
  // Half past midnight, which in London may be the day before.
  const at = new Date(2026, 2, 5, 0, 30).getTime()
  // Months count from 0 in Date, so 2 is March. The exclamation mark leaves no dash behind at the
  // end of the name.
  expect(deviceBackupFileName('My Save!', at)).toBe('coinreckon-my-save-2026-03-05.json')
  expect(deviceBackupFileName('Ürzeit 冬', at)).toBe('coinreckon-ürzeit-冬-2026-03-05.json')
  expect(deviceBackupNameFromFile('Coinreckon-winter-camp.JSON')).toBe('winter camp')
  // The way back loses capitals, since the file name is in lower case: My save returns as my save.
  expect(deviceBackupNameFromFile(deviceBackupFileName('My save', at))).toBe('my save')
  // The number that a browser adds to a second download goes together with the day.
  expect(deviceBackupNameFromFile('coinreckon-my-save-2026-03-05 (1).json')).toBe('my save')
  expect(deviceBackupNameFromFile('.json')).toBe('Save')
})
