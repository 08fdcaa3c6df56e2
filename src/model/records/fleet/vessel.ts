import { z } from '../../base/schema.ts'
import { dmOnly } from '../who-reads.ts'
import { copper, id } from '../fields.ts'
import { shipConfigSchema } from './ship-config.ts'

/** A part of a copper carried on, in 1,440ths: costs run by the minute. */
export const copperRemainder = z.int().min(0).max(1439)

/** A ship of the campaign, named by the property that it is. */
export const vesselSchema = shipConfigSchema.extend({
  propertyId: id,
  mode: z.enum(['docked', 'dry-storage', 'shipyard', 'sailing']),
  /** Where it is berthed. */
  facilityId: id.nullable(),
  /** The keys of its upgrades. */
  installed: z.array(id).max(100),
  arrearsCopper: copper,
  expenseRemainder: copperRemainder,
  dmNotes: dmOnly(z.string().max(4000).default('')),
})

export type Vessel = z.infer<typeof vesselSchema>
