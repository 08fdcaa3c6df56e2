import { z } from '../base/schema.ts'
import { withoutFields } from './without-fields.ts'

export const dmFields = z.registry<{ isDms: true }>()

/**
 * A field for the DM alone: whatever players see of its record, they get it as if it had never been filled in. A secret that
 * is no whole field joins `model/testing/secrets/`, or nothing would tell when it gets out.
 */
export function dmOnly<S extends z.ZodOptional | z.ZodDefault>(field: S): S {
  // The same schema may serve other fields, too.
  return field.clone().register(dmFields, { isDms: true }) as S
}

export const toldFields = z.registry<{ isTold: true }>()

/** A field that players may read wherever they see its record. Each one that joins says so, or is `dmOnly`. */
export function told<S extends z.ZodType>(field: S): S {
  const own = field.clone() as S
  toldFields.add(own, { isTold: true })
  return own
}

/** Gives records of a kind as players have them: by that, a command tells whether one still is as its user saw it. */
export function asPlayersHave<Schema extends z.ZodType>(schema: Schema) {
  const read = withoutFields(dmFields, schema)
  return <T extends z.output<Schema>>(record: T): T => (read ? (read(record) as T) : record)
}
