import { coinsSchema } from '../../base/money/coins.ts'
import { z } from '../../base/schema.ts'
import { dmOnly, told } from '../who-reads.ts'
import { checkedLater, image, storedId } from '../fields.ts'
import { characterSheetSchema } from './character-sheet.ts'
import { sheetPermissionsSchema } from './sheet-permissions.ts'

/** What stands for its name once it is gone from the campaign, whether it was a character’s or a fund. */
export const removedPurse = 'Removed purse'

/** A purse: the party fund, or the money and goods of one character. */
export const purseSchema = z.object({
  id: storedId,
  name: z.string(),
  kind: z.enum(['party', 'character']),
  coins: coinsSchema,
  portrait: image.optional(),
  /** `npc`: the DM runs this character. */
  control: z.enum(['player', 'npc']).optional(),
  nonParty: z.boolean().optional(),
  sheet: characterSheetSchema.optional(),
  /** Players who can't read the sheet know that there is one: whoever has none may only be part of the sample. */
  hasSheet: told(z.literal(true).optional()),
  /** Raised at every change of the sheet, so that a roll made from an older one is noticed. */
  sheetRevision: z.int().min(0).optional(),
  /** What a fight last wrote on the sheet, and when: a player without a line may have counted the same hits. */
  fought: told(z.object({ hp: told(z.number()), at: told(z.number()) }).optional()),
  editingAllowed: z.boolean().optional(),
  /** The sheet as it stood when the DM opened editing: the edit report starts from it. */
  editBaseline: dmOnly(characterSheetSchema.optional()),
  permissions: sheetPermissionsSchema.optional(),
  profileId: z.string().max(150).optional(),
  sheetReadOnlyForDm: z.boolean().optional(),
  attunementLimit: checkedLater<number>(),
  /** What was rolled from the sheet since the play session began. */
  rolls: checkedLater<unknown[]>(),
})

export type Purse = z.infer<typeof purseSchema>
