import { must } from '#model/base/refusal.ts'
import { type DeviceBackup, listDeviceBackups, putDeviceBackups } from '#storage/backup/device-backups.ts'
import { unpackedFile } from '#storage/backup/packed-file.ts'
import { isLockedSave, lockSave, unlockSave } from '#storage/lock/locked-save.ts'
import {
  checkSeatPassword,
  clearSeatLock,
  createSeatLock,
  type SeatLock,
  writeSeatLock,
} from '#storage/lock/seat-lock.ts'
import { getActiveCampaignId } from '#storage/state/active-campaign.ts'

/** The password of the open campaign: whoever acts as its DM on another device needs it, and its saves may. */

function assertUsable(password: string, confirmation: string): void {
  must(password.trim().length >= 8, 'Use at least 8 characters.')
  must(password === confirmation, 'Those passwords do not match.')
}

async function assertKnown(password: string, lock: SeatLock): Promise<void> {
  must(await checkSeatPassword(password, lock), 'That password does not match this save.')
}

export async function setCampaignPassword(password: string, confirmation: string): Promise<SeatLock> {
  assertUsable(password, confirmation)
  const lock = await createSeatLock(password)
  await writeSeatLock(lock)
  return lock
}

/** For a DM who forgot it. What the old password locked stays locked with that. */
export async function renewCampaignPassword(
  { protectSaves: isOn }: SeatLock,
  password: string,
  confirmation: string,
): Promise<SeatLock> {
  assertUsable(password, confirmation)
  const lock = await createSeatLock(password, isOn)
  await writeSeatLock(lock)
  return lock
}

/** The copies that the old password locked are locked with the new one, or nothing changes. */
export async function changeCampaignPassword(
  old: SeatLock,
  current: string,
  password: string,
  confirmation: string,
): Promise<SeatLock> {
  assertUsable(password, confirmation)
  await assertKnown(current, old)
  const lock = await createSeatLock(password, old.protectSaves)
  const locked: DeviceBackup[] = []
  const relocked: DeviceBackup[] = []
  for (const backup of await listDeviceBackups(getActiveCampaignId())) {
    const save = await unpackedFile(backup.file)
    // A copy from the time of an earlier password keeps that one.
    const file = isLockedSave(save) && (await unlockSave(save, current).catch(() => undefined))
    if (!file) continue
    locked.push(backup)
    relocked.push({ ...backup, file: await lockSave({ ...file, seatLock: lock }, password) })
  }
  await putDeviceBackups(relocked)
  try {
    await writeSeatLock(lock)
  } catch (error) {
    await putDeviceBackups(locked)
    throw error
  }
  return lock
}

export async function removeCampaignPassword(lock: SeatLock, current: string): Promise<void> {
  await assertKnown(current, lock)
  await clearSeatLock()
}

export async function protectSaves(lock: SeatLock, isOn: boolean): Promise<SeatLock> {
  const next = { ...lock, protectSaves: isOn }
  await writeSeatLock(next)
  return next
}
