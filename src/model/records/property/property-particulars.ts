import { z } from '../../base/schema.ts'

/** What is known of a property. */
export const propertyParticularsSchema = z.looseObject({ type: z.string() })

export type PropertyParticulars = z.infer<typeof propertyParticularsSchema>
