import { jsonBlob } from '#platform/json-blob.ts'
import { isLockedSave, type LockedSave } from '../lock/locked-save.ts'
import type { CampaignBackup } from './campaign-backup.ts'

/**
 * A file as its text, which databases keep beside their records: a large record holds up the page whenever it is written
 * or listed, and one of some hundred megabytes is refused.
 */
export interface PackedFile {
  kind: 'packed'
  isLocked: boolean
  text: Blob
}

const mostBytes = 5_000_000

const isPacked = (file: unknown): file is PackedFile => (file as PackedFile | null)?.kind === 'packed'

/** The file as a database can keep it. */
export async function packedFile<File extends CampaignBackup | LockedSave | PackedFile>(
  file: File,
): Promise<File | PackedFile> {
  if (isPacked(file)) return file
  const text = await jsonBlob(file)
  return text.size > mostBytes ? { kind: 'packed', isLocked: isLockedSave(file), text } : file
}

/** The file itself, however it was kept. */
export async function unpackedFile(file: unknown): Promise<unknown> {
  return isPacked(file) ? JSON.parse(await file.text.text()) : file
}

export function isLockedFile(file: unknown): boolean {
  return isPacked(file) ? file.isLocked : isLockedSave(file)
}
