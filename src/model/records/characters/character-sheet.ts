import { z } from '../../base/schema.ts'

export const characterSheetSchema = z.looseObject({ version: z.literal(1), name: z.string() })

export type CharacterSheet = z.infer<typeof characterSheetSchema>
