import { z } from '../../base/schema.ts'
import { id, name } from '../fields.ts'
import { marketLocationKinds, marketLocationSchema } from './market-location.ts'

/** One place or shop to be found or created: below a chosen parent, or below the places that `path` names. */
export const nameImportRowSchema = z.object({
  kind: z.enum([...marketLocationKinds, 'shop']),
  name,
  /** Of a new place. */
  description: marketLocationSchema.shape.description.optional(),
  parentId: id.nullable(),
  /** From the outermost place inwards. */
  path: z.array(z.object({ kind: z.enum(marketLocationKinds), name })).max(3),
})

export type NameImportRow = z.infer<typeof nameImportRowSchema>
