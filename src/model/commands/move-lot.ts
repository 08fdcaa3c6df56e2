import { findById } from '../base/index-of-id.ts'
import { refuse } from '../base/refusal.ts'
import type { Holding } from '../records/items/holding.ts'
import { deedForNewOwner } from '../rules/estates/deed-for-new-owner.ts'
import { repointProperty } from '../rules/estates/property-transfer.ts'
import { usesForNewLot } from '../rules/items/lot-uses.ts'
import type { CommandContext } from './command-context.ts'

interface LotOnItsWay {
  holdingId: string
  quantity: number
  recipient: { id: string; name: string }
  /** What the lot is called in its new hands. */
  lotId: string
  /** What changed hands with it: its deed is named after that. */
  transferId: string
  changes?: Partial<Holding>
}

/** Some of a lot, or all of it, becomes a new lot of its new owner; a property's maps, site and ship follow it there. */
export function moveLot(context: CommandContext, lot: LotOnItsWay, tooFew: string): void {
  const { holdingId, quantity, recipient, lotId, transferId, changes } = lot
  const holding = context.find('holdings', holdingId) ?? refuse(tooFew)
  const original = findById(context.before.holdings, holdingId) ?? refuse(tooFew)
  const left = holding.quantity - quantity
  const uses = usesForNewLot(original, left)
  context.draft.holdings.push({
    ...original,
    id: lotId,
    purseId: recipient.id,
    quantity,
    ...(uses && { uses }),
    ...(original.deed && {
      deed: deedForNewOwner(context.before, original.deed, recipient, transferId, context.now),
    }),
    ...changes,
  })
  holding.quantity = left
  if (left > 0) return
  context.remove('holdings', holdingId)
  if (original.kind === 'property') repointProperty(context.draft, holdingId, { id: lotId, purseId: recipient.id })
}
