import { findById } from '../base/index-of-id.ts'
import { must, refuse } from '../base/refusal.ts'
import type { Holding } from '../records/items/holding.ts'
import { mostMounts } from '../records/party/journey.ts'
import { readServices } from '../records/places/services-state.ts'
import { deedForNewOwner } from '../rules/estates/deed-for-new-owner.ts'
import { repointProperty } from '../rules/estates/property-transfer.ts'
import { usesForNewLot } from '../rules/items/lot-uses.ts'
import { partyFundIds } from '../rules/party/party-funds.ts'
import { journeysOf } from '../rules/travel/journeys.ts'
import type { CommandContext } from './command-context.ts'

export const notEnough = 'Not enough items to transfer.'

interface LotOnItsWay {
  holdingId: string
  quantity: number
  recipient: { id: string; name: string }
  /** What the lot is called in its new hands. */
  lotId: string
  /** What changed hands with it: its deed is named after that. */
  transferId: string
}

/**
 * Some of a lot, or all of it, becomes a new lot of its new owner, who doesn't wear it yet; a property's maps, site and
 * ship follow it there.
 */
export function moveLot(context: CommandContext, lot: LotOnItsWay): void {
  const { holdingId, quantity, recipient, lotId, transferId } = lot
  const holding = context.find('holdings', holdingId) ?? refuse(notEnough)
  const original = findById(context.before.holdings, holdingId) ?? refuse(notEnough)
  const left = holding.quantity - quantity
  must(left >= 0, notEnough)
  const uses = usesForNewLot(original, left)
  const { equipped: _, ...item } = original
  context.draft.holdings.push({
    ...item,
    id: lotId,
    purseId: recipient.id,
    quantity,
    ...(uses && { uses }),
    ...(original.deed && {
      deed: deedForNewOwner(context.before, original.deed, recipient, transferId, context.now),
    }),
  })
  holding.quantity = left
  followLot(context, holdingId, { id: lotId, purseId: recipient.id }, left)
  if (left > 0) return
  context.remove('holdings', holdingId)
  if (original.kind === 'property') repointProperty(context.draft, holdingId, { id: lotId, purseId: recipient.id })
}

/** Whatever goes on with a lot goes on with the new one that it is in its new hands, once nothing is `left` of it. */
export function followLot(
  context: CommandContext,
  holdingId: string,
  lot: Pick<Holding, 'id' | 'purseId'>,
  left: number,
): void {
  leadAlong(context, holdingId, lot, left)
  if (left === 0) keepRequested(context, holdingId, lot)
}

/**
 * The DM may answer much later: whoever lent what a service was asked for, and has it back, is still served. Where it went
 * in between, their request doesn't tell.
 */
function keepRequested(
  { before, draft }: CommandContext,
  holdingId: string,
  lot: Pick<Holding, 'id' | 'purseId'>,
): void {
  const owners = [findById(before.holdings, holdingId)?.purseId, lot.purseId]
  for (const [place, { status, purseId, request }] of readServices(before.journal.services).orders.entries()) {
    const asked = [request.itemHoldingId, ...request.contributions.map((each) => each.holdingId)]
    if (status !== 'requested' || !owners.includes(purseId) || !asked.includes(holdingId)) continue
    const order = draft.journal.services?.orders[place]
    if (!order) continue
    if (request.itemHoldingId === holdingId) order.request.itemHoldingId = lot.id
    for (const named of [order.terms.item, ...order.terms.components, ...order.request.contributions])
      if (named?.holdingId === holdingId) named.holdingId = lot.id
  }
}

/** An animal that a journey feeds still eats when it walks with another of the travellers, or as the party's. */
function leadAlong(
  { before, draft }: CommandContext,
  holdingId: string,
  led: Pick<Holding, 'id' | 'purseId'>,
  left: number,
): void {
  const isPartys = partyFundIds(before).has(led.purseId)
  for (const [index, { status, frozen, costs }] of journeysOf(before).entries()) {
    const place = costs.mountHoldingIds.indexOf(holdingId)
    if (place < 0 || !costs.mounts || !(isPartys || frozen?.travellerIds.includes(led.purseId))) continue
    const mounts = draft.journal.world?.journeys?.[index]?.costs.mountHoldingIds
    if (!mounts || (status !== 'planned' && status !== 'active')) continue
    if (left === 0) mounts[place] = led.id
    else if (mounts.length < mostMounts) mounts.push(led.id)
  }
}
