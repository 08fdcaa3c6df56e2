import { cutText } from '#model/base/text.ts'
import { fileNameText, isoDay } from '#platform/file-names.ts'

/** For a DM who may hand the campaign over, or send it to somebody. */
export const copyTellsAll =
  'Whoever gets a downloaded copy reads all of it: your secrets, and what players told you privately.'

/** A backup's name as it is kept. */
export function normalizeBackupName(name: string): string {
  return cutText(name.trim().replace(/\s+/g, ' '), 80) || 'Save'
}

export function deviceBackupFileName(name: string, time: number): string {
  const slug = fileNameText(normalizeBackupName(name).toLowerCase(), '-').replace(/^-|-$/g, '')
  return `coinreckon-${slug || 'save'}-${isoDay(time)}.json`
}

/** What an imported file is listed under: without the day, which its next export adds again. */
export function deviceBackupNameFromFile(fileName: string): string {
  return normalizeBackupName(
    fileName
      .replace(/(?:-\d{4}-\d\d-\d\d)?(?: ?\(\d+\))?\.json$/i, '')
      .replace(/^coinreckon-/i, '')
      .replaceAll('-', ' '),
  )
}
