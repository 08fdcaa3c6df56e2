import { isRecord } from './is-record.ts'

/** Goes on after the refusal of a file: what the application wrote there, if so, and where it is taken in. */
export function whereFileBelongs(file: unknown): string {
  if (!isRecord(file)) return ''
  if (file['kind'] === 'velto' || file['kind'] === 'coinreckon-locked')
    return ' It is a backup of a campaign: import it under “Device backups” in the settings.'
  if (file['version'] === 1 && isRecord(file['scores']))
    return ' It is a character: import it under “Character sheets”.'
  if (file['format'] === 'coinreckon.resource-pack')
    return ' It is a resource pack: import it under “DM resource packs” in the library.'
  const { combatants } = isRecord(file['body']) ? file['body'] : file
  return combatants ? ' It is an encounter: import it under “Encounters”.' : ''
}
