import { findById } from '../../base/index-of-id.ts'
import { must, refuse } from '../../base/refusal.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import type { Holding } from '../../records/items/holding.ts'
import { assertItemMovable } from './item-movable.ts'
import { toldHolding, toldValue } from './told-holding.ts'

interface Needed {
  materialKey?: string
  /** The least that one unit must be worth, as players see it. */
  minCopper?: number
  /** Refuses what isn't asked for. */
  mismatch: string
  /** Refuses what somebody wears or wields. */
  equipped: string
}

/** An item that a customer hands over for work, or a refusal. */
export function contributedLot(table: CampaignTable, holdingId: string, payerId: string, needed: Needed): Holding {
  const { materialKey, minCopper = 0, mismatch, equipped } = needed
  const holding = findById(table.holdings, holdingId) ?? refuse(mismatch)
  const isOwn = holding.kind === 'item' && !holding.service && holding.purseId === payerId
  const isOfMaterial = materialKey === undefined || toldHolding(holding).materialKey === materialKey
  must(isOwn && isOfMaterial && (toldValue(holding) ?? 0) >= minCopper, mismatch)
  assertItemMovable(holding)
  must(!holding.equipped, equipped)
  return holding
}
