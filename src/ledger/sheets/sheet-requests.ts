import type { CharacterRoll, RollLogPage, RollRequest } from '#model/records/characters/character-roll.ts'
import type { CharacterSheet } from '#model/records/characters/character-sheet.ts'
import type { Purse } from '#model/records/characters/purse.ts'

/** A character of the open campaign has the id `party:` and its purse's. */
export function partySheetId(purseId: string): string {
  return `party:${purseId}`
}

/** What is asked of a sheet, wherever its character is kept, and what is answered. */
export interface SheetRequests {
  'sheets/save': {
    /** `before` is the sheet that the user's changes began from; the rest of it may have moved on since. */
    request: { id: string; sheet: CharacterSheet; before: CharacterSheet }
    answer: { id: string; status: 'committed' | 'pending' }
  }
  'sheets/roll': { request: RollRequest & { id: string }; answer: CharacterRoll }
  'sheets/log': { request: { id: string; before?: number }; answer: RollLogPage }
}

/**
 * What the screens of one sheet are given: the sheet as it is in the campaign now, with the changes that the user hasn't
 * saved on top of it.
 */
export interface OpenSheet {
  id: string
  purse: Purse
  /** What the fields show. */
  sheet: CharacterSheet
  /** The sheet's revision, which rolls name. */
  revision: number
  /** False for sheets that this seat may only read. */
  isEditable: boolean
  /** Editable, but no field that the DM can lock is open. */
  isLocked: boolean
  /** Whether this seat may change a field; what happens in play always may while the sheet is editable. */
  mayChange: (field: keyof CharacterSheet) => boolean
  isDirty: boolean
  isSaving: boolean
  /** The last refusal, and the last success. */
  error: string
  notice: string
  change: (changes: Partial<CharacterSheet>) => void
  /** Lowers or raises hit points as the quick buttons do; saves at once when nothing else waits. */
  changeHitPoints: (by: 1 | -1) => void
  save: () => Promise<void>
  /** Drops what isn't saved. */
  discard: () => void
}
