import { z } from '../../base/schema.ts'
import { id } from '../fields.ts'

/** The kinds of records that can be pinned to a map. */
const pinRecordKinds = [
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

/** Names one record of the campaign. */
export const recordReferenceSchema = z.strictObject({ kind: z.enum(pinRecordKinds), id })

export type RecordReference = z.infer<typeof recordReferenceSchema>

/** The reference as one text, as links and drags carry it. */
export function recordReferenceKey({ kind, id: recordId }: RecordReference): string {
  return `${kind}:${recordId}`
}

export function sameRecordReference(a: RecordReference | undefined, b: RecordReference | undefined): boolean {
  return a !== undefined && a.kind === b?.kind && a.id === b.id
}

/** The reference that a text from outside names, if it is one. */
export function parseRecordReference(text: string): RecordReference | undefined {
  const colon = text.indexOf(':')
  const reference = recordReferenceSchema.safeParse({ kind: text.slice(0, colon), id: text.slice(colon + 1) })
  return colon > 0 && reference.success && !hasControlCharacter(reference.data.id) ? reference.data : undefined
}

function hasControlCharacter(text: string): boolean {
  return Array.from(text).some((character) => character < ' ' || character === '\u007F')
}
