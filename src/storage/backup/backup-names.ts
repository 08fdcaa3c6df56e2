import { cutText } from '#model/base/text.ts'
import { fileNameText, isoDay } from '#platform/file-names.ts'

/** A backup's name as it is kept. */
export function normalizeBackupName(name: string): string {
  return cutText(name.trim().replace(/\s+/g, ' '), 80) || 'Save'
}

export function deviceBackupFileName(name: string, time: number): string {
  const slug = fileNameText(normalizeBackupName(name).toLowerCase(), '-').replace(/^-|-$/g, '')
  return `coinreckon-${slug || 'save'}-${isoDay(time)}.json`
}

/** What an imported file is listed under. */
export function deviceBackupNameFromFile(fileName: string): string {
  return normalizeBackupName(
    fileName
      .replace(/\.json$/i, '')
      .replace(/^coinreckon-/i, '')
      .replaceAll('-', ' '),
  )
}
