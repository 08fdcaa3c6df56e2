import { derivedId } from '../../../base/derived-id.ts'
import { findById } from '../../../base/index-of-id.ts'
import { readFleet } from '../../../records/fleet/fleet-state.ts'
import type { EstateOutcome } from '../../../rules/estates/days/estate-outcome.ts'
import { draftGoods } from '../../../rules/estates/estate-work.ts'
import { moveShip } from '../../../rules/fleet/move-ship.ts'
import type { CommandContext } from '../../command-context.ts'
import { indexOfDraft } from '../../find-draft.ts'
import type { SettlementStep } from './settlement-step.ts'

export const settleEstates: SettlementStep = (context, { estates, receipt }) => {
  if (!estates) return
  const { before, draft, now } = context
  const { shelves, merchantPurses, goods, operations, tradeEconomy, notices } = estates
  for (const { id, quantity } of shelves) {
    const line = context.find('stock', id)
    if (line) line.quantity = quantity
  }
  for (const { id, copper } of merchantPurses) {
    const shop = context.find('shops', id)
    if (shop) shop.merchantPurse = copper
  }
  storeGoods(context, goods)
  draft.journal.propertyOperations = operations
  settleShips(context, estates)
  if (tradeEconomy) {
    const receipts = tradeEconomy.receipts.map((trade) => (trade.at === 0 ? { ...trade, at: now } : trade))
    draft.journal.tradeEconomy = { ...tradeEconomy, receipts }
  }
  for (const [place, { propertyId, summary, isProgress }] of notices.entries()) {
    const purseId = findById(before.holdings, propertyId)?.purseId
    context.writeEvent({
      id: derivedId(receipt.id, `-property-${place}`),
      propertyId,
      purseId,
      ...(isProgress && { progressOf: propertyId }),
      summary,
    })
  }
}

/**
 * Everyone aboard goes along with a ship that came to port. The rest of the world stays as it is by now: letters may have
 * reached people on the same days.
 */
function settleShips({ before, draft }: CommandContext, { fleet, goods }: EstateOutcome): void {
  if (!fleet) return
  draft.journal.fleet = fleet
  const work = { table: before, draft, goods: draftGoods(draft) }
  for (const { propertyId, mode } of readFleet(before.journal.fleet).vessels) {
    const vessel = fleet.vessels.find((one) => one.propertyId === propertyId)
    const locationId = findById(goods.changed, propertyId)?.locationId
    if (mode === 'sailing' && vessel?.mode === 'docked' && locationId)
      moveShip(work, vessel, { locationId, facilityId: vessel.facilityId })
  }
}

/** Only what changed is written: a draft of every good would take longer than the days. */
function storeGoods(context: CommandContext, { changed, goneIds }: EstateOutcome['goods']): void {
  const { draft, before } = context
  for (const holding of changed) {
    const place = indexOfDraft(draft.holdings, before.holdings, holding.id)
    if (place < 0) draft.holdings.push(holding)
    else draft.holdings[place] = holding
  }
  // From the end on, so that the others are found at their places.
  for (const holdingId of goneIds.toReversed()) context.remove('holdings', holdingId)
}
