import { must } from '#model/base/refusal.ts'
import { randomId } from '#contract/cryptography.ts'
import { endWhenLeft, idbRequest, idbTransaction } from '../db/idb.ts'
import type { LockedSave } from '../lock/locked-save.ts'
import { isShut } from '../device/whose.ts'
import { isGuestSession } from '../state/guest-session.ts'
import { assertNotPreviewing } from '../state/preview.ts'
import { normalizeBackupName } from './backup-names.ts'
import type { CampaignBackup } from './campaign-backup.ts'
import { type PackedFile, packedFile } from './packed-file.ts'

/** A named copy of a campaign that stays in this browser. */
export interface DeviceBackup {
  id: string
  name: string
  savedAt: number
  /** When its campaign was like this, for a file that was imported: it may be weeks old. */
  capturedAt?: number | null
  campaignId: string
  file: CampaignBackup | LockedSave | PackedFile
}

export const onlyForTheirDm = 'Device campaign backups are available only to their DM.'

/** They have a database of their own: whatever happens to a campaign's, its copies stay. */
function openSaves(): Promise<IDBDatabase> {
  must(!isGuestSession(), onlyForTheirDm)
  must(globalThis.indexedDB, 'Saves stay on this device, and this browser cannot store them.')
  const request = indexedDB.open('coinreckon-saves', 1)
  request.onupgradeneeded = () => {
    request.result.createObjectStore('saves', { keyPath: 'id' }).createIndex('campaignId', 'campaignId')
  }
  return idbRequest(request, 'Could not open saved backups.')
}

async function changeSaves(change: (saves: IDBObjectStore) => void, otherwise: string): Promise<void> {
  const db = await openSaves()
  try {
    const transaction = endWhenLeft(db.transaction('saves', 'readwrite'))
    change(transaction.objectStore('saves'))
    await idbTransaction(transaction, otherwise)
  } finally {
    db.close()
  }
}

export async function saveDeviceBackup(backup: Omit<DeviceBackup, 'id' | 'savedAt'>): Promise<DeviceBackup> {
  assertNotPreviewing()
  const save = { ...backup, id: randomId(), name: normalizeBackupName(backup.name), savedAt: Date.now() }
  await putDeviceBackups([save])
  return save
}

/** Writes several, all or none. */
export async function putDeviceBackups(backups: readonly DeviceBackup[]): Promise<void> {
  const kept: DeviceBackup[] = []
  for (const backup of backups) kept.push({ ...backup, file: await packedFile(backup.file) })
  await changeSaves((saves) => {
    for (const backup of kept) saves.put(backup)
  }, 'Could not save the backup.')
}

export function removeDeviceBackup(id: string): Promise<void> {
  return changeSaves((saves) => void saves.delete(id), 'That save could not be removed.')
}

/** The newest first: of one campaign, or of all that this user may open. */
export async function listDeviceBackups(campaignId?: string): Promise<DeviceBackup[]> {
  if (isGuestSession()) return []
  const db = await openSaves()
  try {
    const saves = endWhenLeft(db.transaction('saves')).objectStore('saves')
    const found = campaignId === undefined ? saves.getAll() : saves.index('campaignId').getAll(campaignId)
    const backups = await idbRequest<DeviceBackup[]>(found, 'Could not open saved backups.')
    const own = backups.filter((backup) => !isShut(backup.campaignId))
    return own.toSorted((a, b) => b.savedAt - a.savedAt)
  } finally {
    db.close()
  }
}
