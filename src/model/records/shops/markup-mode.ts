import { z } from '../../base/schema.ts'

/** Whether players are told a black-market markup in words or as a percentage. */
export const markupModeSchema = z.enum(['descriptions', 'percentages'])

export type MarkupMode = z.infer<typeof markupModeSchema>
