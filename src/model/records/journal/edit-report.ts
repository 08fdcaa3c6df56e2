import { z } from '../../base/schema.ts'
import { characterSheetSchema } from '../characters/character-sheet.ts'
import { id, time } from '../fields.ts'

/** A character's sheet before and after its player was allowed to edit it. */
export const editReportSchema = z.object({
  id,
  purseId: id,
  name: z.string(),
  at: time,
  before: characterSheetSchema,
  after: characterSheetSchema,
})

export type EditReport = z.infer<typeof editReportSchema>
