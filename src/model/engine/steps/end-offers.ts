/*
 * Cancels open trades and barter attempts once a purse of either side is gone or `offerFault`
 * objects to the goods as they are now. Before anything is cancelled, `followLikeGoods` tries to
 * point the offers at like goods, and if that changes the table, the check starts over with the
 * new one. What still fails is then replaced in one draft, and the sides that are left are told
 * there, too.
 */
import { createDraft, finishDraft } from '../../base/draft.ts'
import { findById } from '../../base/index-of-id.ts'
import { goneFrom } from '../../base/gone-from.ts'
import { cutText } from '../../base/text.ts'
import { CommandContext } from '../../commands/command-context.ts'
import type { CommandRun } from '../../commands/command-run.ts'
import { atRest } from '../../commands/npcs/barter-attempt.ts'
import { tellSides, withoutPictures } from '../../commands/npcs/settle-barter.ts'
import type { CampaignTable, TableDraft } from '../../records/campaign-table.ts'
import type { Journal } from '../../records/journal/journal.ts'
import type { TradeSide } from '../../records/npcs/barter-trade.ts'
import { gatherLikeLots, isLike } from '../../rules/items/like-lots.ts'
import { toldHoldingJson } from '../../rules/items/told-holding.ts'
import { dealText, nameOf, offerFault } from '../../rules/npcs/barter/trade-side.ts'

/**
 * An offer with another status is settled: it is neither cancelled nor pointed at other goods.
 */
const waiting = new Set(['pending', 'queued', 'confirm', 'countered'])

/**
 * Offers end by themselves once somebody is gone who had a part in it, or the goods are, or are no longer what was offered:
 * nobody could accept them any more. Both sides are told which.
 */
export function endOffers(after: CampaignTable, run: CommandRun): CampaignTable {
  const { before, now, options } = run
  const gone = goneFrom(before.purses, after.purses)
  // A player's copy lacks the other side's goods.
  const haveGoodsMoved = after.holdings !== before.holdings && !options.preview
  // Purchases and other commands that replace neither list of interest end here, before a single
  // offer is looked at.
  if (gone.size === 0 && !haveGoodsMoved) return after
  const { trades = [], npcBarter } = after.journal.world ?? {}
  const ends = <Offer extends { status: string }>(
    offers: readonly Offer[],
    sidesOf: (offer: Offer) => readonly [TradeSide, TradeSide],
  ) =>
    offers.flatMap((offer, place) => {
      if (!waiting.has(offer.status)) return []
      const sides = sidesOf(offer)
      // A missing side comes before trouble with the goods. Its name has to come from `before`, as
      // `after` no longer knows that purse.
      const lost = sides.find(({ purseId }) => gone.has(purseId))
      const fault = lost
        ? `${nameOf(before, lost)} is no longer in the campaign.`
        : haveGoodsMoved && offerFault(after, ...sides)
      // `place` is the index in the whole list, not among the open offers, so it can be used for
      // replacing later.
      return fault ? [{ offer, place, sides, fault }] : []
    })
  const overTrades = ends(trades, ({ left, right }) => [left, right])
  const overAttempts = ends(npcBarter?.attempts ?? [], ({ give, ask }) => [give, ask])
  if (overTrades.length + overAttempts.length === 0) return after
  const followed = haveGoodsMoved ? followLikeGoods(after, before) : after
  // Offers that now point at other goods may be fine, so all are judged again. Once nothing more
  // can be followed, the same object comes back and the cancelling below goes ahead.
  if (followed !== after) return endOffers(followed, run)

  const draft = createDraft(after) as TableDraft
  const { world } = draft.journal
  const ended = ({ revision }: { revision: number }) => ({
    status: 'cancelled' as const,
    decidedAt: now,
    revision: revision + 1,
  })
  for (const { offer, place } of overTrades) {
    const [left, right] = [withoutPictures(offer.left), withoutPictures(offer.right)]
    // One entry goes out and one comes in, so the places noted for the other offers stay right.
    world?.trades.splice(place, 1, { ...offer, ...ended(offer), left, right })
  }
  for (const { offer, place, fault } of overAttempts) {
    // The fault that ended the attempt is also the reason shown for the decision, cut to fit 1000
    // characters.
    const why = { dmReason: cutText(fault, 1000), showReason: true }
    world?.npcBarter?.attempts.splice(place, 1, atRest({ ...offer, ...ended(offer), ...why }))
  }
  // Works on the draft that already has the cancelled offers, so that both end up in the one table
  // returned.
  const context = new CommandContext({ ...run, before: after }, draft)
  for (const { sides, fault } of [...overTrades, ...overAttempts]) {
    // A side that is gone gets no message; if both are, the list is empty.
    const present = sides.filter(({ purseId }) => !gone.has(purseId))
    // Whoever has just got the goods in another deal takes it for that one otherwise.
    tellSides(context, present, {
      text: 'A barter offer ended',
      lines: [`${fault} Offered: ${dealText(...sides)}`],
    })
  }
  return finishDraft(draft) as CampaignTable
}

/** An offer is about things, not about their lot: where that runs short or changes, others that nothing tells apart stand in. */
function followLikeGoods(after: CampaignTable, before: CampaignTable): CampaignTable {
  // The journal is changed in a draft while `table` is replaced by each gathering of lots. The two
  // are put together only at the end.
  const journal = createDraft(after.journal)
  const { trades = [], npcBarter } = journal.world ?? {}
  const isOpen = ({ status }: { status: string }) => waiting.has(status)
  let table = after
  for (const { purseId, items } of [
    ...trades.filter(isOpen).flatMap(({ left, right }) => [left, right]),
    ...(npcBarter?.attempts ?? []).filter(isOpen).flatMap(({ give, ask }) => [give, ask]),
  ])
    for (const item of items) {
      // Looked up in `before`, since the lot may be gone by now and what it was like is needed for
      // the comparison.
      const lot = findById(before.holdings, item.holdingId)
      // Only an item that fails by itself is moved. It is checked against `table`, which includes
      // the lots gathered for earlier items.
      if (!lot || !offerFault(table, { purseId, items: [item] })) continue
      // Lots that other items of this side name are left out, or the same goods would be offered
      // twice.
      const others = items.filter((each) => each.holdingId !== lot.id)
      const like = table.holdings.filter(
        (each) => isLike(lot, each) && !others.some(({ holdingId }) => holdingId === each.id),
      )
      const [next] = like
      const quantity = like.reduce((sum, each) => sum + each.quantity, 0)
      // Like lots of 3 and 4 make 7, enough for an offer of 5. Two lots of 2 make only 4, so the
      // item stays as it is and the offer fails.
      if (!next || quantity < item.quantity) continue
      // All in one lot, which other offers of the same can mean too.
      table = gatherLikeLots(table, [...others, { holdingId: next.id, quantity }])
      item.holdingId = next.id
      // `next` still has the quantity it had before the gathering, so the total is put in its
      // place.
      item.before = toldHoldingJson({ ...next, quantity })
    }
  const followed = finishDraft(journal) as Journal
  // `endOffers` tells by the identity of this result whether to start over, so an unchanged table
  // must come back as the same object.
  return followed === after.journal && table === after ? after : { ...table, journal: followed }
}
