import { z } from '../../base/schema.ts'
import { id } from '../fields.ts'

export const pinRecordKinds = [
  'location',
  'shop',
  'npc',
  'character',
  'property',
  'listing',
  'exchange',
  'facility',
  'entry',
  'handout',
] as const

/** Names one record of the campaign, in links, on maps and in searches. */
export const recordReferenceSchema = z.strictObject({ kind: z.enum(pinRecordKinds), id })

export type RecordReference = z.infer<typeof recordReferenceSchema>
