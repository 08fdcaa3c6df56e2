import { readFileSync } from 'node:fs'
import { z } from '#model/base/schema.ts'
import { dmFields, toldFields } from '#model/records/who-reads.ts'
import { campaignSchemas } from '#model/view/for-players.ts'
import { playerSections } from '#model/view/journal-view.ts'
import { notShown } from '#model/view/not-shown.ts'

/*
 * Players get whatever is in the records that they see, so each field that joins one says whether they may read it. Those
 * that were there when this began stand in `silent-fields.txt`, which never grows.
 */

interface SilentField {
  /** Where its record stands in the campaign, such as `factions.favorMarket`. */
  place: string
  name: string
  record: z.ZodObject
}

/** The fields that don't say it. */
export function* silentFields(schema: z.ZodType, place: string): Generator<SilentField> {
  if (schema instanceof z.ZodObject) {
    for (const [name, field] of Object.entries<z.ZodType>(schema.shape)) {
      if (says(dmFields, field)) continue
      // Whoever gets a record knows it by its id.
      if (name !== 'id' && !says(toldFields, field)) yield { place, name, record: schema }
      yield* silentFields(field, `${place}.${name}`)
    }
  } else for (const part of partsOf(schema)) yield* silentFields(part as z.ZodType, place)
}

function partsOf(schema: z.ZodType): readonly unknown[] {
  if (schema instanceof z.ZodArray) return [schema.element]
  if (schema instanceof z.ZodRecord) return [schema.valueType]
  if (schema instanceof z.ZodUnion) return schema.options
  if (schema instanceof z.ZodTuple) return schema.def.items
  if (schema instanceof z.ZodPipe) return [schema.in, schema.out]
  return 'unwrap' in schema ? [(schema as z.ZodOptional).unwrap()] : []
}

/** Optional, nullable, with a default …: what is inside says it, too. */
function says(marks: z.core.$ZodRegistry, field: z.ZodType): boolean {
  return (
    marks.get(field) !== undefined || ('unwrap' in field && says(marks, (field as z.ZodOptional).unwrap() as z.ZodType))
  )
}

/** Those of them that joined: neither are they in the list, nor came they with a record that stands elsewhere, too. */
export function joinedFields(fields: readonly SilentField[], list: string): string[] {
  const known = new Set(
    list.split('\n').flatMap((line) => {
      const [place, names = ''] = line.split(': ')
      return names.split(' ').map((name) => `${place}.${name}`)
    }),
  )
  const pathOf = ({ place, name }: SilentField) => `${place}.${name}`
  const settled = fields.filter((field) => known.has(pathOf(field)))
  const isSettled = ({ name, record }: SilentField) =>
    settled.some(
      (other) =>
        other.name === name && Object.entries(other.record.shape).every(([key, field]) => record.shape[key] === field),
    )
  return fields.filter((field) => !known.has(pathOf(field)) && !isSettled(field)).map(pathOf)
}

if (import.meta.main) {
  const sections: Partial<Record<string, unknown>> = playerSections
  const shown = Object.entries(campaignSchemas).filter(([name]) => sections[name] !== notShown)
  const fields = shown.flatMap(([name, schema]) => [...silentFields(schema, name)])
  const list = readFileSync(new URL('silent-fields.txt', import.meta.url), 'utf8')
  for (const field of new Set(joinedFields(fields, list))) {
    console.log(`Players would get ${field}: put its schema into told(…), or into dmOnly(…), of records/who-reads.ts.`)
    process.exitCode = 1
  }
}
