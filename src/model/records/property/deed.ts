import { z } from '../../base/schema.ts'

/** Proof of ownership that a property carries. */
export const deedSchema = z.looseObject({ id: z.string(), ownerId: z.string() })

export type Deed = z.infer<typeof deedSchema>
