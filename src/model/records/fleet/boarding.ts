import { z } from '../../base/schema.ts'
import { id } from '../fields.ts'

const boardingActions = ['board', 'disembark'] as const

export const boardingRequestSchema = z.strictObject({
  id,
  propertyId: id,
  purseId: id,
  action: z.enum(boardingActions),
  status: z.enum(['pending', 'approved', 'denied']),
  requestedBy: id,
})

export type BoardingRequest = z.infer<typeof boardingRequestSchema>

/** A character on board, and what leaving the ship brings them back to. */
export const aboardEntrySchema = z.strictObject({
  purseId: id,
  propertyId: id,
  returnInParty: z.boolean(),
  returnGroupId: id.optional(),
})

export type AboardEntry = z.infer<typeof aboardEntrySchema>
