import { z } from '../base/schema.ts'

/** How many times fields joined that are a `laterField`. Each page tells its room how many it knows of. */
export const fieldsKnown = 1

export const laterFields = z.registry<{ isLater: true }>()

/**
 * A field that joined a record after people had played with it. A page that was open while its server was updated refuses
 * a whole campaign for one field that it doesn't know, so until it is loaded anew it gets the record without.
 */
export function laterField<S extends z.ZodOptional>(field: S): S {
  const own = field.clone() as S
  laterFields.add(own, { isLater: true })
  return own
}
