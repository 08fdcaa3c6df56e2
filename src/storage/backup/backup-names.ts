import { cutText } from '#model/base/text.ts'

/** A backup's name as it is kept. */
export function normalizeBackupName(name: string): string {
  return cutText(name.trim().replace(/\s+/g, ' '), 80) || 'Save'
}

export function deviceBackupFileName(name: string, time: number): string {
  const slug = normalizeBackupName(name)
    .toLowerCase()
    .replace(/[^a-z0-9]+/g, '-')
    .replace(/^-|-$/g, '')
  return `coinreckon-${slug || 'save'}-${new Date(time).toISOString().slice(0, 10)}.json`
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
