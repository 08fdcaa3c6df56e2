import type { AccountCharacter, LibraryBackup } from '#contract/accounts/account-operations.ts'
import { randomId } from '#contract/cryptography.ts'
import { must, refuse } from '#model/base/refusal.ts'
import { copyOpenCampaign } from '#ledger/backups/download-campaign.ts'
import { runEdit } from '#ledger/run.ts'
import { countOf } from '#model/base/text.ts'
import { askConfirm } from '#platform/dialogs.ts'
import { keepValue, ownersKey, readValue } from '#platform/device-values.ts'
import { jsonBlob } from '#platform/json-blob.ts'
import { reloadHomeWithResume } from '#platform/navigation-resume.ts'
import { saveTextFile } from '#platform/save-file.ts'
import { accountFileRequest, accountRequest, packedAccountRequest } from '#rooms/account-service/account-request.ts'
import { campaignTitle } from '#rooms/campaign-names.ts'
import { loadRoomTools } from '#rooms/resume-room.ts'
import { getRoomState, hasPendingCommands } from '#rooms/room-state-store.ts'
import { backupRestoreReview } from '#storage/backup/backup-summary.ts'
import { withCampaignDb } from '#storage/db/campaign-db.ts'
import { backupCampaignKey } from '#storage/device/backup-keys.ts'
import { createFilledCampaign, givenCampaignName } from '#storage/device/campaign-registry.ts'
import { assertSeatContext, captureSeatContext } from '#storage/device/room/seat-context.ts'
import { getSeat } from '#storage/device/seat.ts'
import { readSeatLock } from '#storage/lock/seat-lock.ts'
import { missingOriginal, readCachedMapAsset } from '#storage/map-assets/kept-map-assets.ts'
import { campaignDatabaseName, getActiveCampaign } from '#storage/state/active-campaign.ts'
import { assertNotPreviewing } from '#storage/state/preview.ts'
import { roomLink } from '#storage/state/room-link.ts'
import { untilVerified, verifiedAccountId } from '#storage/device/whose.ts'
import { downloadArchivedMapAsset, LostOriginal, uploadBackupMapAsset } from './archived-media.ts'
import { askCopy } from './ask-copy.ts'
import type { FetchedCopy } from './copy-tasks.ts'

/*
 * Campaigns on their way between this device and the account that is signed in.
 */

/** Saves the open campaign to the account. `replace` is the copy that goes for it. */
export async function saveCloudBackup(replace?: string): Promise<void> {
  must(
    getSeat().role === 'dm',
    'Only the DM can save a complete campaign backup. Players can keep the campaign in their account.',
  )
  must(
    !(await readSeatLock())?.protectSaves,
    'This campaign requires encrypted backups. Use its existing password-protected device backup tools.',
  )
  const begun = captureSeatContext()
  const campaignKey =
    backupCampaignKey() ?? refuse('This browser has no space left. Free some storage, then try again.')
  const copy = { campaignKey, ...(replace !== undefined && { replace }) }
  const database = campaignDatabaseName()
  const { body, assets } = await copyOpenCampaign(() => {
    assertNotPreviewing()
    return askCopy('pack', { ...copy, name: openCampaignTitle(), database, campaignName: givenCampaignName() })
  })
  assertSeatContext(begun)
  for (const id of assets) {
    const bundle = await withCampaignDb(database, (db) => readCachedMapAsset(id, db))
    await uploadBackupMapAsset(bundle ?? refuse(missingOriginal))
  }
  await packedAccountRequest('backup', body)
}

/** A device that took up a room may have no name of its own for the campaign, and all such copies would be called alike. */
function openCampaignTitle(): string {
  const { name: deviceName } = getActiveCampaign()
  const { joined, role, code, campaignName: roomName } = getRoomState()
  return campaignTitle({ deviceName, joined, role, code, roomName })
}

const fetchCopy = (id: string) => accountFileRequest('read-backup', { id })

/** What a copy holds. */
export const summarizeCloudBackup = async (id: string) => askCopy('summarize', await fetchCopy(id))

/** Looks a copy through and asks whether it shall be restored: on this device, or as a room. */
export async function confirmRestore(id: string, isShared: boolean): Promise<boolean> {
  const summary = await summarizeCloudBackup(id)
  return askConfirm({
    title: isShared ? 'Restore shared records?' : 'Restore as a new device campaign?',
    body: backupRestoreReview(summary, isShared),
    confirmLabel: isShared ? 'Restore shared records' : 'Restore as new',
  })
}

/** Refuses where no other campaign can be opened now. */
export function assertMayRestore(isShared: boolean): void {
  must(
    !roomLink().joined && !hasPendingCommands() && getSeat().role === 'dm',
    `Open a local DM campaign before restoring ${isShared ? 'shared records' : 'a backup'}. Your current campaign will be kept.`,
  )
}

/** Makes a new campaign on this device out of a copy, and opens it. */
export async function restoreBackupAsNew(id: string, name: string): Promise<void> {
  assertMayRestore(false)
  const copy = await fetchWholeCopy(id)
  await createFilledCampaign(`${name} (restored)`, (database) => askCopy('restore', { copy, database }))
  reloadHomeWithResume()
}

/** A copy with the files of its maps. Unless some may be `lost`, one that the account doesn't have is refused. */
async function fetchWholeCopy(id: string, mayLose = false): Promise<FetchedCopy> {
  const answer = await fetchCopy(id)
  const assets: Blob[] = []
  const lost: string[] = []
  for (const media of await askCopy('findMissingMedia', answer)) {
    try {
      assets.push(await jsonBlob(await downloadArchivedMapAsset(media)))
    } catch (error) {
      if (!mayLose || !(error instanceof LostOriginal)) throw error
      lost.push(media.id)
    }
  }
  return { answer, assets, lost }
}

/** A copy as a file that loads on every device, and how many originals of maps it lacks. */
export async function fetchBackupFile(id: string): Promise<{ file: Blob; lost: number }> {
  const copy = await fetchWholeCopy(id, true)
  return { file: await askCopy('writeFile', copy), lost: copy.lost.length }
}

/** Hands a copy out as a file, and tells what it lacks, if anything. */
export async function downloadCloudBackup({ id }: Pick<LibraryBackup, 'id'>): Promise<string> {
  const { file, lost: length } = await fetchBackupFile(id)
  const isSaved = await saveTextFile(`Coinreckoner-cloud-${id}.json`, file)
  must(isSaved, 'Share was dismissed. The backup file was not saved.')
  if (length === 0) return ''
  const files = length === 1 ? 'The original of one map is' : `The originals of ${countOf(length, 'map')} are`
  return `The copy is downloaded. ${files} lost; the file has all the rest.`
}

const requestKeyOf = (userId: string, backupId: string) =>
  ownersKey`coinreckon.account.restore-request.v1.${userId}.${backupId}`

/** What tells a repeated restore from a new one, until it has worked. */
export function restoreRequestKey(userId: string, backupId: string): string {
  must(userId, 'Sign in before restoring shared records.')
  const place = requestKeyOf(userId, backupId)
  const kept = readValue(place)
  if (kept !== null && /^[A-Za-z0-9-]{16,80}$/.test(kept)) return kept
  const key = randomId()
  keepValue(place, key)
  return key
}

/** Another window may have begun a restore of its own meanwhile. */
export function clearRestoreRequestKey(userId: string, backupId: string, key: string): void {
  const place = requestKeyOf(userId, backupId)
  if (readValue(place) === key) keepValue(place, null)
}

/** Has the account make a new room out of a copy, and goes there. */
export async function restoreSharedRecords(id: string): Promise<void> {
  assertMayRestore(true)
  await untilVerified()
  const userId = verifiedAccountId() ?? ''
  const requestKey = restoreRequestKey(userId, id)
  const membership = await accountRequest('restore-backup', { id, requestKey })
  const { resumeAccountCampaign } = await loadRoomTools()
  await resumeAccountCampaign(membership)
  clearRestoreRequestKey(userId, id, requestKey)
}

/** Adds a character of the account to the open campaign: who it is, without money, goods or a sheet. */
export async function addAccountCharacter({
  name,
  portrait,
}: Pick<AccountCharacter, 'name'> & Partial<AccountCharacter>): Promise<void> {
  const { joined } = roomLink()
  const isDm = getSeat().role === 'dm'
  const way = 'To play it in your room, create its full sheet, and choose the room there under “Campaign assignment”.'
  must(isDm && !joined, `Open a local DM campaign to add this character.${joined && !isDm ? ` ${way}` : ''}`)
  await runEdit(({ newPurseTemplate, storeNewPurse }) =>
    storeNewPurse({ ...newPurseTemplate('character'), name, ...(portrait && { portrait }) }),
  )
}
