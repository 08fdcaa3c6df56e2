import { type ImportedSheet, normalizeImportedSheet } from '../characters/imported-sheet.ts'
import { firstOfEach, listIn } from './stored-list.ts'

export function readImportedSheets(stored: unknown): ImportedSheet[] {
  return firstOfEach(
    listIn(stored, 'sheets').flatMap((entry) => normalizeImportedSheet(entry) ?? []),
    'purseId',
  )
}

/** The sheets of two devices together: the incoming one wins where both have a character's. */
export function mergeImportedSheets(
  held: readonly ImportedSheet[],
  incoming: readonly ImportedSheet[],
): ImportedSheet[] {
  const merged = new Map([...held, ...incoming].map((sheet) => [sheet.purseId, sheet]))
  return [...merged.values()]
}
