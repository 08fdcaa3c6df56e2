import { z } from '../../base/schema.ts'
import { dmOnly, told } from '../who-reads.ts'
import { id, key, quantity } from '../fields.ts'
import { storageWeight } from './estate-fields.ts'

/** How one property is run, and who may use its storage. */
export const propertySiteSchema = z.strictObject({
  propertyId: id,
  templateKey: key,
  enabled: z.boolean(),
  access: z.enum(['party-members', 'owner', 'selected']),
  /** Who has access when it is for selected purses. */
  accessPurseIds: z.array(id).max(100),
  /** The DM approves what players take out. */
  withdrawalApproval: z.boolean().optional(),
  capacityWeight: storageWeight,
  /** Templates that finished projects added; what they can do counts too. */
  completedTemplates: z.array(key).max(100),
  notes: dmOnly(z.string().max(4000).default('')),
})

export type PropertySite = z.infer<typeof propertySiteSchema>

/** A player's wish to take goods out of a storage. */
export const storageWithdrawalSchema = z.strictObject({
  id,
  propertyId: id,
  holdingId: id,
  purseId: id,
  /** The character who asked for a fund, whatever seat their player has by now. */
  askedBy: told(id.optional()),
  requestedBy: id,
  quantity,
  /** The goods as the player saw them: once they changed, the request is void. */
  itemBefore: z.string().max(50_000),
  status: z.enum(['pending', 'approved', 'fulfilled', 'denied', 'cancelled']),
  reason: z.string().max(1000),
})

export type StorageWithdrawal = z.infer<typeof storageWithdrawalSchema>
