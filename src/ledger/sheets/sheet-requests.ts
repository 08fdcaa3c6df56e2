import type { AnswerAt, AnswerTo, SentPath, SentTo } from '#contract/accounts/account-operations.ts'
import type { SavedSheet } from '#contract/accounts/sheets.ts'
import type { CommandOutcome } from '#rooms/command-outcome.ts'
import type { CharacterRoll, RollLogPage, RollRequest } from '#model/records/characters/character-roll.ts'
import type { CharacterSheet } from '#model/records/characters/character-sheet.ts'
import type { Purse } from '#model/records/characters/purse.ts'
import type { Holding } from '#model/records/items/holding.ts'
import type { LastRests } from '#model/rules/characters/rest.ts'

/** A character of the open campaign has the id `party:` and its purse's. */
export function partySheetId(purseId: string): string {
  return `party:${purseId}`
}

export function isPartySheet(id: string): boolean {
  return id.startsWith('party:')
}

/**
 * What is asked of a sheet, wherever its character is kept, and what is answered. The rest of what the account service
 * answers about sheets is asked in the same way; it has the same names there.
 */
export interface SheetRequests extends Pick<AccountSheetRequests, AccountOnly> {
  /** The characters of the account, and the campaigns in which they can play. */
  sheets: { request: Record<string, never>; answer: AnswerAt<'sheets'> }
  'sheets/save': {
    /**
     * `before` is the sheet that the user's changes began from; the rest of it may have moved on since. Without an id, a
     * new character of the account is made. The account service does what has the same key only once.
     */
    request: {
      id?: string
      sheet: CharacterSheet
      before?: CharacterSheet
      revision?: number
      requestKey?: string
      /** How the character had rested when it was changed. */
      rests?: LastRests | undefined
    }
    answer: SavedSheet & Partial<CommandOutcome>
  }
  'sheets/roll': { request: RollRequest & { id: string }; answer: CharacterRoll }
  /** A character's rolls, or with a code alone those of a whole shared campaign. */
  'sheets/log': { request: { id?: string; code?: string; before?: number }; answer: RollLogPage }
}

type AccountOnly = Exclude<keyof AccountSheetRequests, 'sheets/save' | 'sheets/roll' | 'sheets/log'>
type AccountSheetRequests = {
  [Path in Extract<SentPath, `sheets/${string}`>]: { request: SentTo<Path>; answer: AnswerTo<Path> }
}

/**
 * What the screens of one sheet are given: the sheet as it is in the campaign now, with the changes that the user hasn't
 * saved on top of it.
 */
export interface OpenSheet {
  id: string
  /** The campaign's character; none for one that its player keeps outside of campaigns. */
  purse?: Purse | undefined
  /** What the character holds, where that isn't the open campaign's to say. */
  holdings?: readonly Holding[] | undefined
  /** What the fields show. */
  sheet: CharacterSheet
  /** The sheet's revision, which rolls name. */
  revision: number
  /** The DM has taken the character away while something in its sheet wasn't saved: only that is why it still shows. */
  isLost?: boolean | undefined
  /** What the user wrote and hasn't saved, as a text to keep. */
  written: string
  /** The same of what the DM has locked meanwhile: it waits apart, and comes back into its fields when they are open. */
  lockedOut: string
  /** False for sheets that this seat may only read. */
  isEditable: boolean
  /** Editable, but no field that the DM can lock is open. */
  isLocked: boolean
  /** Whether this seat may change a field; what happens in play always may while the sheet is editable. */
  mayChange: (field: keyof CharacterSheet) => boolean
  /** Whether totals of dice on the table may be typed in; nobody knows before the room has answered. */
  manualAllowed: boolean | undefined
  isDirty: boolean
  /** More than hits waits to be saved, and would be missing in a roll. Hits may have to wait for a turn, and dice can't. */
  isWritten: boolean
  /** An earlier page ended before some of it was saved, and nothing was done since. */
  isBroughtBack: boolean
  isUntouched: boolean
  isSaving: boolean
  /** The last refusal, and the last success. */
  error: string
  notice: string
  /** It was refused for what somebody else changed, too. The user may `decide` whose counts, and save again. */
  isClashing: boolean
  change: (changes: Partial<CharacterSheet>) => void
  /** Takes up what was used in play or came back with a rest, and saves it at once when nothing else waits. */
  spend: (changes: Partial<CharacterSheet>) => void
  /** Counts a hit or healing, and saves it at once when nothing else waits. */
  changeHitPoints: (by: number) => void
  save: () => Promise<void>
  decide: (prefer: 'mine' | 'theirs') => void
  /** Drops what isn't saved. */
  discard: () => void
  /** Keeps on the device what is written, beginning with what an earlier page left there; gives the way to stop. */
  openDraft: () => () => void
  /** The user agreed to lose what isn't saved with the screen. */
  giveUp: () => void
  /** Lets it wait until the same person is back instead; false where it can't. */
  wait: () => boolean
}
