/*
 * Runs the transfers between a device and an account end to end, against a real server app inside
 * the test process. Each test starts on an emptied device, signs up where it needs an account,
 * saves a campaign, and then restores, downloads or damages the copy. Requests go through a
 * stubbed `fetch`, which also logs them in `calls`, so that tests can check which ones were made
 * and in what order. Only saving files, reloading the page and the worker are replaced; the
 * storage and copy code is the real one.
 */
import { afterAll, beforeEach, describe, expect, onTestFinished, test, vi } from 'vitest'
import type { LibraryBackup } from '#contract/accounts/account-operations.ts'
import { createMapAssetBundle, mapMediaRef } from '#contract/maps/map-asset.ts'
import { canonicalJson } from '#model/base/canonical-json.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { tabletopSettingsSchema } from '#model/records/world/tabletop-settings.ts'
import { emptyWorld } from '#model/records/world/world-state.ts'
import { campaign, purse } from '#model/testing/campaign.ts'
import { anybodysKey, keepValue, readValue } from '#platform/device-values.ts'
import { MemoryStorage } from '#platform/testing/memory-storage.ts'
import { accountTokenKey } from '#rooms/account-service/account-markers.ts'
import { accountRequest } from '#rooms/account-service/account-request.ts'
import type { CampaignBackup } from '#storage/backup/campaign-backup.ts'
import { exportDeviceCampaign } from '#storage/backup/export-campaign.ts'
import { restoreCampaignBackup } from '#storage/backup/restore-backup.ts'
import { changeCampaign, readCampaign } from '#storage/db/change-table.ts'
import { withTexts } from '#storage/db/report-snapshots.ts'
import { writeTransaction } from '#storage/db/write-transaction.ts'
import { publishNoRoom, publishRoomState } from '#rooms/room-state-store.ts'
import { createCampaign, getCampaignRegistry } from '#storage/device/campaign-registry.ts'
import { defaultSeat, setSeat } from '#storage/device/seat.ts'
import { createSeatLock, writeSeatLock } from '#storage/lock/seat-lock.ts'
import { cacheMapAsset } from '#storage/map-assets/kept-map-assets.ts'
import { getActiveCampaignId } from '#storage/state/active-campaign.ts'
import { keepVerifiedAccount, ownerKey } from '#storage/device/whose.ts'
import { emptyDevice } from '#storage/testing/empty-device.ts'
import { signUp } from '../../../server/testing/play.ts'
import { runTestServer } from '../../../server/testing/run-test-server.ts'
import { missingMedia } from './missing-media.ts'
import {
  addAccountCharacter,
  clearRestoreRequestKey,
  downloadCloudBackup,
  restoreBackupAsNew,
  restoreRequestKey,
  restoreSharedRecords,
  saveCloudBackup,
} from './transfers.ts'

/**
 * Hoisted because the mock factories below run before ordinary constants are set. It resolves to
 * true, as downloadCloudBackup takes false for a dismissed share and refuses.
 */
const saved = vi.hoisted(() => vi.fn(async (_name: string, _file: Blob) => true))
vi.mock('#platform/save-file.ts', () => ({ saveTextFile: saved, downloadJson: saved }))
// restoreBackupAsNew ends with a reload; here it does nothing, so a test can go on to look at the
// restored campaign.
vi.mock('#platform/navigation-resume.ts', () => ({ reloadHomeWithResume: () => undefined }))
// There are no workers here: the page does the same.
vi.mock('./ask-copy.ts', async () => {
  const { copyTasks } = await import('./copy-tasks.ts')
  return { askCopy: async (name: keyof typeof copyTasks, given: never) => copyTasks[name](given) }
})

const running = runTestServer()
const calls: string[] = []
/**
 * Held in a constant so that a test can make `setItem` of the very object behind the global
 * `localStorage` fail.
 */
const keptValues = { localStorage: new MemoryStorage(), sessionStorage: new MemoryStorage() }

beforeEach(async () => {
  await emptyDevice()
  calls.length = 0
  for (const [name, storage] of Object.entries(keptValues)) vi.stubGlobal(name, storage)
  vi.stubGlobal('fetch', async (address: string, init: RequestInit) => {
    // Takes what follows `account/` up to a question mark: `account/library?x` gives `library`.
    const [, operation = ''] = /account\/([^?]*)/.exec(address) ?? []
    const { request } = typeof init.body === 'string' ? (JSON.parse(init.body) as { request?: { action: string } }) : {}
    // An action in a JSON body wins over the address. A body that isn't a string, such as a Blob,
    // is logged by its address.
    calls.push(request?.action ?? operation)
    return running.server.app.request(address, init)
  })
})
afterAll(() => void vi.resetModules())

/** Whoever signs in has nothing on this device yet. */
async function signIn(name: string): Promise<void> {
  const token = await signUp(running.server, name)
  const { answer } = await running.server.ask('auth/get-session', { token })
  const id = answer.user?.id ?? ''
  keepValue(accountTokenKey, token)
  keepVerifiedAccount(id)
  keepValue(ownerKey(getActiveCampaignId()), id)
}

async function copies(): Promise<LibraryBackup[]> {
  return (await accountRequest('library')).backups
}

/** Has nine parts. */
const original = createMapAssetBundle(new Blob([new Uint8Array(1_500_000)], { type: 'image/png' }), {
  width: 40,
  height: 30,
  preview: 'data:image/webp;base64,AAAA',
})

/** A campaign with a map, which an ended session names too. */
async function withMap(): Promise<CampaignTable> {
  const bundle = await original
  const tabletop = tabletopSettingsSchema.parse({ media: mapMediaRef(bundle.manifest) })
  const place = { image: '/art/map.webp', locationId: null, visible: true, anchors: [], markers: [] }
  const world = { ...emptyWorld(), maps: [{ id: 'coast', name: 'Coast', ...place, tabletop }] }
  // The same world goes into the snapshot, so the one original is named twice: by the open map,
  // and inside the text of the ended session.
  const evening = campaign({ journal: { world } })
  const reports = [{ id: 'r', name: 'One', at: 1, snapshot: JSON.stringify(evening) }]
  const table = await changeCampaign(() => campaign({ journal: { world, reports } }))
  // saveCloudBackup reads each original from this device and refuses when there is none, so the
  // bundle has to be kept before a test saves.
  await cacheMapAsset(bundle)
  return table
}

test('a campaign comes back as a new one on another device, without its private books', async () => {
  await signIn('Ann')
  const table = await withMap()
  const item = { name: 'Rope', category: 'general', rarity: 'common', baseCopper: 1, notes: '', service: false }
  // One entry from a PDF and one made by hand, plus a lexicon entry: `pack` drops the first and
  // the whole lexicon, and keeps the second.
  await writeTransaction(['catalog', 'lexicon'], (transaction) => {
    transaction.objectStore('lexicon').put({ id: 'n', kind: 'person', name: 'Ada', bookId: '', notes: '' })
    for (const origin of ['pdf', 'hand']) transaction.objectStore('catalog').put({ ...item, id: origin, origin })
  })
  await saveCloudBackup()
  // The original goes up before the copy that names it: its nine parts take three requests, and
  // `backup` comes last.
  expect(calls).toEqual(['begin', 'parts', 'parts', 'parts', 'complete', 'backup'])
  calls.length = 0
  await saveCloudBackup()
  // The account has the original by now, so after `begin` no part is sent again. The copy itself
  // is still sent.
  expect(calls).toEqual(['begin', 'backup'])

  // Stands for the other device: what is compared below has to come out of the account.
  await emptyDevice()
  const [copy] = await copies()
  const before = getCampaignRegistry()
  // With its suffix of 11 characters this name would have 66. It is cut to 60, which leaves 55
  // times x and the five characters of ` (res`.
  await restoreBackupAsNew(copy?.id ?? '', 'x'.repeat(55))
  const { campaigns, active } = getCampaignRegistry()
  expect(campaigns.map(({ name }) => name)).toEqual([
    ...before.campaigns.map(({ name }) => name),
    `${'x'.repeat(55)} (res`,
  ])
  expect(active.id).toBe(campaigns.at(-1)?.id)
  expect(canonicalJson(await withTexts(await readCampaign()))).toBe(canonicalJson(table))
  const { catalog, lexicon, mapAssets } = await exportDeviceCampaign()
  expect(catalog).toEqual([{ ...item, id: 'hand', origin: 'hand' }])
  expect(lexicon).toEqual([])
  // One bundle, although the map and the session both name it: missingMedia gathers by id, so it
  // is fetched once.
  expect(mapAssets).toEqual([await original])
  // Whoever restores several, to see which one is right, has to tell them apart.
  for (const name of ['Coast (restored)', 'Coast (restored) 2']) {
    await restoreBackupAsNew(copy?.id ?? '', 'Coast')
    expect(getCampaignRegistry().active.name).toBe(name)
  }
})

test('a copy made in a room has the room’s name where the device has none', async () => {
  await signIn('Vera')
  createCampaign('')
  publishRoomState({ joined: true, role: 'dm', code: 'K7MQ2P', campaignName: 'Crypt of Ash' })
  // The room state outlives a test, so the tests after this one would otherwise find themselves in
  // a room.
  onTestFinished(publishNoRoom)
  await saveCloudBackup()
  expect((await copies()).map(({ name }) => name)).toEqual(['Crypt of Ash'])
})

test('a copy whose original is lost is downloaded with all the rest, and loads', async () => {
  await signIn('Ben')
  const table = await withMap()
  await saveCloudBackup()
  const [copy = { id: '' }] = await copies()
  // An empty sentence means that nothing was lost.
  expect(await downloadCloudBackup(copy)).toBe('')
  // Reads the file that was handed out last, so the same helper gives the first download here and
  // the incomplete one further down.
  const file = async () => JSON.parse((await saved.mock.lastCall?.[1].text()) ?? '') as CampaignBackup
  expect((await file()).mapAssets).toEqual([await original])

  // Takes the originals away from the account alone; the copy still names them.
  await running.db.deleteFrom('mapAsset').execute()
  // A restore doesn't accept a lost original, while the download below leaves it out and says so.
  await expect(restoreBackupAsNew(copy.id, 'Coast')).rejects.toThrow('The original of a map in this copy is lost.')
  expect(await downloadCloudBackup(copy)).toBe(
    'The copy is downloaded. The original of one map is lost; the file has all the rest.',
  )
  await emptyDevice()
  await restoreCampaignBackup(await file())
  const { journal, purses } = await readCampaign()
  expect(purses).toEqual(table.purses)
  // Mending a copy removes only the lost media from the tabletop settings; the map keeps its name
  // and small picture.
  expect(journal.world?.maps[0]).toMatchObject({ name: 'Coast', image: '/art/map.webp' })
  expect(journal.reports).toHaveLength(1)
})

test('a restore that fails leaves the device as it was', async () => {
  await signIn('Cleo')
  await changeCampaign(() => campaign({ purses: [purse({ id: 'ana' })] }))
  await saveCloudBackup()
  const [whole = { id: '' }] = await copies()
  const { payload } = await accountRequest('read-backup', { id: whole.id })
  // The account stores this copy without complaint, so the refusal below comes from the restore on
  // the device.
  const damaged = { ...payload, purses: [{ id: 7 }] }
  await accountRequest('backup', { name: 'Torn', payload: damaged, campaignKey: 'device:torn' })
  const torn = (await copies()).find(({ name }) => name === 'Torn')
  // Databases are counted too: a half-filled one left behind would show neither in the registry
  // nor in the open campaign.
  const state = async () => [getCampaignRegistry(), (await indexedDB.databases()).length, await readCampaign()]
  const before = await state()
  await expect(restoreBackupAsNew(torn?.id ?? '', 'Torn')).rejects.toThrow(
    'The purses contain invalid or missing data.',
  )
  expect(await state()).toEqual(before)
  // The list of campaigns can't grow on a full device.
  vi.spyOn(keptValues.localStorage, 'setItem').mockImplementation(() => {
    throw new Error('full')
  })
  await expect(restoreBackupAsNew(whole.id, 'Whole')).rejects.toThrow('This browser has no space left')
  // Storage has to work again before the state is compared, and for the tests that follow.
  vi.restoreAllMocks()
  expect(await state()).toEqual(before)
})

describe('only the DM’s own campaign is saved and restored:', () => {
  // `toThrow` looks for a part of the message, so the first sentence of a longer refusal is enough
  // here.
  test.each([
    ['saving', () => saveCloudBackup(), 'Only the DM can save a complete campaign backup.'],
    ['restoring', () => restoreBackupAsNew('x', 'X'), 'Open a local DM campaign before restoring a backup.'],
    ['a new room', () => restoreSharedRecords('x'), 'Open a local DM campaign before restoring shared records.'],
    ['a character', () => addAccountCharacter({ name: 'Lia' }), 'Open a local DM campaign to add this character.'],
  ])('%s', async (_, act, sentence) => {
    setSeat({ ...defaultSeat, role: 'player', purseIds: ['ana'] })
    onTestFinished(() => setSeat(defaultSeat))
    await expect(act()).rejects.toThrow(sentence)
    // The seat is checked before anything is asked of the account, so nobody has to sign in and
    // the ids needn't exist.
    expect(calls).toEqual([])
  })

  test('protected saves stay on the device', async () => {
    await writeSeatLock(await createSeatLock('Speak, friend', true))
    await expect(saveCloudBackup()).rejects.toThrow('This campaign requires encrypted backups.')
  })
})

test('a repeated restore is known by its key, until it has worked', () => {
  // Written out in full, so that a change to the key in transfers.ts, which would orphan the kept
  // values, fails here.
  const place = anybodysKey('coinreckon.account.restore-request.v1.ann.copy')
  expect(() => restoreRequestKey('', 'copy')).toThrow('Sign in before restoring shared records.')
  // The first is one character short of the 16 required; the second is long enough but has an
  // underscore. Either is replaced by a fresh random id.
  for (const bad of ['123456789012345', '1234567890123456_']) {
    keepValue(place, bad)
    expect(restoreRequestKey('ann', 'copy')).toMatch(/^[\da-f-]{36}$/)
  }
  const key = restoreRequestKey('ann', 'copy')
  expect(restoreRequestKey('ann', 'copy')).toBe(key)
  // Only the window whose key is still kept may clear it; a different key leaves the value alone.
  clearRestoreRequestKey('ann', 'copy', 'of another window')
  expect(readValue(place)).toBe(key)
  clearRestoreRequestKey('ann', 'copy', key)
  expect(readValue(place)).toBeNull()
})

test('a character of the account joins with its name and picture alone', async () => {
  await signIn('Dora')
  await addAccountCharacter({ name: 'Lia', portrait: 'data:image/png;base64,iVBORw0KGgo=' })
  const { purses, journal } = await readCampaign()
  expect(purses.at(-1)).toMatchObject({
    name: 'Lia',
    kind: 'character',
    portrait: 'data:image/png;base64,iVBORw0KGgo=',
  })
  // The character is stored through `runEdit`, and the campaign's journal tells of it.
  expect(journal.events?.at(-1)).toMatchObject({ summary: 'Created account: Lia' })
})

test('sessions within sessions are searched down to the tenth', async () => {
  const nested = (depth: number): object => {
    // Beside the real session stand one with cut-off JSON and one without a snapshot. The search
    // has to pass over both without failing.
    const inner = depth > 0 ? [{ snapshot: JSON.stringify(nested(depth - 1)) }, { snapshot: '{"media' }, {}] : []
    // Each depth has an id of its own, as equal ids would be counted once.
    return { journal: { world: { maps: [{ tabletop: { media: { id: `m${depth}` } } }] }, reports: inner } }
  }
  // The ids run from m10 down to m0: the campaign itself and ten levels of sessions, 11 files.
  expect(await missingMedia(nested(10))).toHaveLength(11)
  // One level more is refused as a whole, rather than answered with a list that lacks the deepest
  // file.
  await expect(missingMedia(nested(11))).rejects.toThrow('Too many nested campaign archives.')
})
