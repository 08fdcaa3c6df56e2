import { z } from '../base/schema.ts'

/** How many times fields joined that are a `laterField`. Each page tells its room how many it knows of. */
export const fieldsKnown = 1

export const laterFields = z.registry<{ isLater: true }>()

/**
 * A field that joined a record before 2027. Pages that were opened then refuse a whole campaign for one field that they
 * don't know, so until they are loaded anew they get the record without. Later ones leave it out by themselves
 * (`view/room-table.ts`): no other field has to be one.
 */
export function laterField<S extends z.ZodOptional>(field: S): S {
  const own = field.clone() as S
  laterFields.add(own, { isLater: true })
  return own
}
