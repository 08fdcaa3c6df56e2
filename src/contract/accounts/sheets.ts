import type { Coins } from '#model/base/money/coins.ts'
import { z } from '#model/base/schema.ts'
import { rollRequestSchema } from '#model/records/characters/character-roll.ts'
import { type CharacterSheet, characterSheetSchema } from '#model/records/characters/character-sheet.ts'
import type { SheetPermissions } from '#model/records/characters/sheet-permissions.ts'
import { counter, id } from '#model/records/fields.ts'
import type { Holding } from '#model/records/items/holding.ts'
import { type LastRests, lastRestsSchema } from '#model/rules/characters/rest.ts'

/*
 * Characters that belong to their players. Their ids are the account's own; `campaign:<code>:<purse id>` means a
 * character of a shared campaign in which the account has a seat.
 */

const requestKey = rollRequestSchema.shape.requestKey
const code = z.string().max(12)
const sheetId = z.string().min(1).max(256)

export const sheetInputs = {
  detail: z.object({ id: sheetId }),
  /**
   * Without an id it makes a new character. What is the same in `before` and `sheet` stays as it is. The same key means
   * the same change, whose answer may have been lost.
   */
  save: z.object({
    id: sheetId.optional(),
    sheet: characterSheetSchema,
    before: characterSheetSchema.optional(),
    revision: counter.optional(),
    requestKey: requestKey.optional(),
    rests: lastRestsSchema.optional(),
  }),
  /** An empty code frees the character. */
  assign: z.object({ requestKey, id: sheetId, code, purseId: z.string().max(150), revision: counter }),
  roll: rollRequestSchema.extend({ id: sheetId }),
  /** A character's log, or without an id the whole campaign's. */
  log: z.object({ id: sheetId.optional(), code: code.optional(), before: counter.optional() }),
  campaign: z.object({ code }),
  policy: z.object({ code, allowed: z.boolean() }),
  review: z.object({ id, decision: z.enum(['approved', 'denied']) }),
}

/** What such a request brings, once it is read. */
export type SheetInput<Name extends keyof typeof sheetInputs> = z.output<(typeof sheetInputs)[Name]>

export interface NamedCharacter {
  id: string
  name: string
}

/** A campaign in which the account has a seat, with the characters that it controls there. */
export interface SheetCampaign {
  code: string
  name: string
  role: 'dm' | 'player'
  purses: NamedCharacter[]
}

/** A character in a list, which needs no more of it than its name. */
interface ListedCharacter {
  id: string
  body: Pick<CharacterSheet, 'name'>
  revision: number
  /** The shared campaign that it plays in, and as whom; both empty while it plays in none. */
  campaign_code: string
  purse_id: string
}

export interface SheetList {
  userId: string
  campaigns: SheetCampaign[]
  characters: ListedCharacter[]
}

interface SheetCampaignContext {
  code: string
  role: 'dm' | 'player'
  editingAllowed: boolean
  permissions: SheetPermissions
  /** Whether totals of dice on the table may be typed in. */
  manualAllowed: boolean
  coins: Coins
  holdings: readonly Holding[]
  attunementLimit?: number
  rests: LastRests
}

export interface SheetDetail extends Omit<ListedCharacter, 'body'> {
  body: CharacterSheet
  editable: boolean
  /** Why the character's campaign no longer has it; else empty. */
  assignmentError: string
  /** The account character's own revision, where `revision` is that of the campaign's sheet. */
  assignmentRevision?: number
  campaign?: SheetCampaignContext
}

export interface SavedSheet {
  id: string
  /** `pending`: it waits for the end of the seat's turn. */
  status?: 'committed' | 'pending'
  revision?: number
}

export type ImportStatus = 'pending' | 'approved' | 'denied' | 'withdrawn'

/** A request to bring a character of an account into a campaign. What is decided needs only a name. */
export type CharacterImport = { id: string; purse_id: string; target_revision?: number } & (
  | { status: 'pending'; body: CharacterSheet }
  | { status: Exclude<ImportStatus, 'pending'>; body: Pick<CharacterSheet, 'name'> }
)

export interface CampaignRollPolicy {
  manualAllowed: boolean
  characters: NamedCharacter[]
}
