/*
 * Runs the backup functions against a device emptied before each test and filled with the same
 * table, so a test can tell a restored campaign from a changed one by comparing it with that
 * table. Copies go in through saveDeviceBackup, saveBackup or an import, and come back through
 * reviewBackup and its commit, or through restoreFile. The tests then look at what the device
 * holds: the campaign, the list of copies, the registry of names, and values kept under keys.
 */
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { canonicalJson } from '#model/base/canonical-json.ts'
import { campaign, purse } from '#model/testing/campaign.ts'
import { readWorld } from '#model/records/world/world-state.ts'
import { keepValue, readValue } from '#platform/device-values.ts'
import { downloadJson } from '#platform/save-file.ts'
import { MemoryStorage } from '#platform/testing/memory-storage.ts'
import { type DeviceBackup, listDeviceBackups, saveDeviceBackup } from '#storage/backup/device-backups.ts'
import { exportDeviceCampaign } from '#storage/backup/export-campaign.ts'
import { changeCampaign, readCampaign } from '#storage/db/change-table.ts'
import { getCampaignRegistry, renameCampaign } from '#storage/device/campaign-registry.ts'
import { backupCampaignKey, lastDownloadedAt } from '#storage/device/backup-keys.ts'
import { draftKey } from '#storage/device/kept-drafts.ts'
import { defaultSeat, resetSeat, setSeat } from '#storage/device/seat.ts'
import { lockSave } from '#storage/lock/locked-save.ts'
import { mapViewKey } from '#storage/device/whose.ts'
import { removeCatalogGood } from '#storage/ops/catalog.ts'
import { ensureDeviceCampaignReady } from '#storage/ops/seed-campaign.ts'
import { getActiveCampaign } from '#storage/state/active-campaign.ts'
import { campaignsKey, mainCampaign } from '#storage/state/campaign-entries.ts'
import { emptyDevice } from '#storage/testing/empty-device.ts'
import { exportBackup, needsPassword, reviewBackup, saveBackup } from './backup-actions.ts'
import { changeCampaignPassword, protectSaves, setCampaignPassword } from './campaign-password.ts'
import { downloadCampaign } from './download-campaign.ts'
import { restoreFile } from './restore-file.ts'

// Resolving to true stands for a file that was really saved. With false, saveBackup would answer
// 'not-shared' and handOut would refuse, and neither would mark the campaign as downloaded.
vi.mock(import('#platform/save-file.ts'), () => ({ downloadJson: vi.fn(() => Promise.resolve(true)) }))

/**
 * At 13 characters this passes the minimum of 8 in assertUsable.
 */
const password = 'Speak, friend'
const table = campaign()

beforeEach(emptyDevice)
beforeEach(() => changeCampaign(() => table))

test('a file takes the place of the campaign, where saves are protected with the password only', async () => {
  vi.stubGlobal('localStorage', new MemoryStorage())
  renameCampaign('main', 'Curse of the Crown')
  const text = JSON.stringify(await exportDeviceCampaign())
  renameCampaign('main', 'Frostbite')
  const played = await changeCampaign((now) => ({ ...now, purses: [purse({ copper: 1 })] }))
  // No password is set yet, so the shortened text gets past the password check and fails where it
  // is read, before replaceCampaign could keep a copy or change anything.
  await expect(restoreFile(new Blob([text.slice(0, -9)]))).rejects.toThrow('That file is damaged')
  await protectSaves(await setCampaignPassword(password, password), true)
  // A missing password and a wrong one end alike, because restoreFile checks the password before
  // it reads the file.
  for (const given of [undefined, 'friend'])
    await expect(restoreFile(new Blob([text]), given)).rejects.toThrow('restore with the campaign password')
  // Three refused restores lie behind this point, and the campaign still has its one copper purse.
  expect(await readCampaign()).toEqual(played)
  await restoreFile(new Blob([text]), password)
  expect(canonicalJson(await readCampaign())).toBe(canonicalJson(table))
  expect(getCampaignRegistry().campaigns).toMatchObject([{ name: 'Frostbite' }])
  // An empty name counts as none given, so takeOverName now lets the file's name in, where
  // 'Frostbite' kept it out before.
  renameCampaign('main', '')
  await restoreFile(new Blob([text]), password)
  expect(getCampaignRegistry().campaigns).toMatchObject([{ name: 'Curse of the Crown' }])
})

test('a new password opens the copies that the last one locked, and leaves older ones alone', async () => {
  const lock = await setCampaignPassword(password, password)
  const file = await exportDeviceCampaign()
  await saveDeviceBackup({ name: 'Last', campaignId: 'main', file: await lockSave(file, password) })
  // Locking the file directly passes by assertUsable, so a password of 6 characters will do.
  // changeCampaignPassword can't open this copy with the current password, and therefore skips it.
  await saveDeviceBackup({ name: 'Old', campaignId: 'main', file: await lockSave(file, 'mellon') })
  await changeCampaignPassword(lock, password, 'A new friend', 'A new friend')
  for (const save of await listDeviceBackups()) {
    const own = save.name === 'Old' ? 'mellon' : 'A new friend'
    // The refusal comes from unlocking the file: 'mellon' is not the campaign's password either,
    // yet it gets through openContext below. For 'Last' this shows that the old password no longer
    // opens it, for 'Old' that it never did.
    await expect(reviewBackup({ kind: 'preview', save }, { campaign: password })).rejects.toThrow('does not match')
    expect(await reviewBackup({ kind: 'preview', save }, { campaign: own })).toMatchObject({ encrypted: true })
  }
})

test('a player at the DM’s device gets no copy of the campaign without its password', async () => {
  await setCampaignPassword(password, password)
  setSeat({ ...defaultSeat, role: 'player', purseIds: ['ana'], handedOver: true })
  // Puts the seat back even where an expectation below fails, so that later tests don't run as
  // this player.
  onTestFinished(resetSeat)
  const save = { kind: 'save', name: 'Mine', download: false } as const
  expect(await needsPassword(save)).toBe(true)
  await expect(saveBackup(save)).rejects.toThrow('That password does not match this save.')
  await expect(downloadCampaign()).rejects.toThrow('export with password protection')
  expect(await saveBackup(save, { campaign: password })).toBe('on-device')
})

test('a copy that was saved as a file counts, wherever it was asked for', async () => {
  for (const save of [downloadCampaign, () => saveBackup({ kind: 'save', name: 'Mine', download: true })]) {
    // Fresh storage for each way of saving, or the mark that the first one left would pass for the
    // second one's.
    vi.stubGlobal('localStorage', new MemoryStorage())
    await save()
    expect(lastDownloadedAt(backupCampaignKey())).not.toBeNull()
  }
})

test('an imported file keeps the day of its campaign, also once it is exported again', async () => {
  // Months count from 0 here, so 2 is March, which gives the 2026-03-05 in the file name below.
  const exportedAt = Date.UTC(2026, 2, 5)
  const value = { ...(await exportDeviceCampaign()), exportedAt }
  await (await reviewBackup({ kind: 'import', name: 'Saltmarsh', value })).commit()
  const [save] = await listDeviceBackups()
  expect(save).toMatchObject({ name: 'Saltmarsh', capturedAt: exportedAt })
  // The name is dated by capturedAt, and by savedAt only where that is missing. Without capturedAt
  // the file would carry the day of the import.
  if (save) await exportBackup({ kind: 'export', save })
  expect(downloadJson).toHaveBeenLastCalledWith('coinreckon-saltmarsh-2026-03-05.json', expect.anything())
})

test('what a copy takes the place of is among the copies from then on', async () => {
  const save = await saveDeviceBackup({ name: 'Friday', campaignId: 'main', file: await exportDeviceCampaign() })
  const load = async (copy: DeviceBackup) => (await reviewBackup({ kind: 'load', save: copy })).commit()
  const played = await changeCampaign((now) => ({ ...now, purses: [purse({ copper: 7 })] }))
  await load(save)
  expect(canonicalJson(await readCampaign())).toBe(canonicalJson(table))
  const before = (await listDeviceBackups()).find(({ name }) => name === 'Before restoring a copy')
  // Should the kept copy be missing, loading 'Friday' again brings back the table, and the
  // comparison with the played campaign fails.
  await load(before ?? save)
  expect(canonicalJson(await readCampaign())).toBe(canonicalJson(played))
  // Also where a file was opened elsewhere than among the copies.
  await restoreFile(new Blob([JSON.stringify(await exportDeviceCampaign())]))
  // 'Friday' is one, and each of the three replacements added what it replaced: 1 + 3 = 4.
  expect(await listDeviceBackups()).toHaveLength(4)
})

test('a new campaign leaves no copy, unless something was made in it', async () => {
  vi.stubGlobal('localStorage', new MemoryStorage())
  const save = await saveDeviceBackup({ name: 'Friday', campaignId: 'main', file: await exportDeviceCampaign() })
  // Each change but the first breaks another condition of isAsBegun: settings that differ from the
  // defaults, a catalog that is neither empty nor the starter one, and a journal entry that is an
  // object.
  const changes = [
    () => Promise.resolve(),
    () => changeCampaign((now) => ({ ...now, realm: { ...now.realm, war: 1 } })),
    () => removeCatalogGood('cat:bedroll'),
    () => changeCampaign((now) => ({ ...now, journal: { ...now.journal, world: readWorld(undefined) } })),
  ]
  const kept: number[] = []
  for (const change of changes) {
    // This also removes 'Friday' from the list, so the count below holds only what the load kept.
    // The copy itself is still at hand in save.
    await emptyDevice()
    keepValue(campaignsKey, JSON.stringify([{ ...mainCampaign, blank: true }]))
    await ensureDeviceCampaignReady()
    await change()
    await (await reviewBackup({ kind: 'load', save })).commit()
    kept.push((await listDeviceBackups()).length)
  }
  expect(kept).toEqual([0, 1, 1, 1])
})

test('once a copy is loaded, whoever gets the device next finds nothing that the player before wrote for themselves', async () => {
  vi.stubGlobal('localStorage', new MemoryStorage())
  const { id, db } = getActiveCampaign()
  // Gives four keys in a fixed order: the DM's draft and map view, then the same two for the
  // player with the purse 'ana'. The slice at the end relies on it.
  const keys = ['dm', 'player'].flatMap((role) => [
    draftKey(`${db}/${role === 'dm' ? role : 'ana'}`, 'journal'),
    mapViewKey(['', id, db, 'device', role, role === 'dm' ? [] : ['ana']]),
  ])
  for (const key of keys) keepValue(key, 'The ferryman did it')
  await restoreFile(new Blob([JSON.stringify(await exportDeviceCampaign())]))
  expect(keys.filter((key) => readValue(key))).toEqual(keys.slice(0, 2))
})

test('a copy of any size can be kept, and used again', async () => {
  // 19 characters, 3,000,000 times, make 57 million. The listed copy has to stay under 1000 as
  // JSON, so it can't carry this text in plain form.
  const text = 'All about dragons. '.repeat(3_000_000)
  const books = [{ id: 'b', title: 'Dragons', fileName: 'd.pdf', pageCount: 1, articleCount: 1, importedAt: 1 }]
  const articles = [{ id: 'a', bookId: 'b', title: 'All', text, pageStart: 1, pageEnd: 1, favorite: false }]
  const file = { ...(await exportDeviceCampaign()), books, articles }
  await saveDeviceBackup({ name: 'Large', campaignId: 'main', file })
  const [save] = await listDeviceBackups()
  // Browsers refuse records of this size.
  expect(JSON.stringify(save).length).toBeLessThan(1000)
  // Takes away what the table had, so that finding it again proves the load. The articles are
  // compared through an export.
  await changeCampaign((now) => ({ ...now, purses: [], holdings: [] }))
  if (save) await (await reviewBackup({ kind: 'load', save })).commit()
  expect(canonicalJson(await readCampaign())).toBe(canonicalJson(table))
  expect((await exportDeviceCampaign()).articles).toEqual(articles)
})
