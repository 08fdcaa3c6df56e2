import { z } from '../../base/schema.ts'
import { id, image, name } from '../fields.ts'
import { serviceProviderKinds } from '../places/service-kinds.ts'
import { npcBarterConfigSchema } from './npc-barter-config.ts'

/** A character that the DM runs. Its money and goods are those of the purse with the same id and name. */
export const npcSchema = z.strictObject({
  blacksmithServices: z.boolean().optional(),
  services: z.array(z.enum(serviceProviderKinds)).max(10).optional(),
  id,
  name,
  description: z.string().max(4000),
  locationId: id,
  /** Players can see and meet the NPC. */
  visible: z.boolean(),
  barterAllowed: z.boolean(),
  /** The player character who may speak as this NPC. */
  controllerPurseId: id.nullable(),
  portrait: image.optional(),
  barter: npcBarterConfigSchema.optional(),
})

export type Npc = z.infer<typeof npcSchema>
