/*
 * Carries a barter between two purses from offer to decision. One command writes an offer or
 * counteroffer into the world's trades; the other closes it. Both read the table from `before` and
 * write to `draft`. The revision ties them together: a new offer has 0, later writes add one, and
 * an answer has to name the one it saw, so nobody decides on terms that changed meanwhile. An
 * offer merely records what would change hands; settleBarterTrade is called on acceptance alone.
 */
import { findById } from '../../base/index-of-id.ts'
import { must, refuse, refuseFor } from '../../base/refusal.ts'
import { z } from '../../base/schema.ts'
import { id } from '../../records/fields.ts'
import {
  type BarterTrade,
  barterTradeSchema,
  type TradeSide,
  tradeSideSchema,
} from '../../records/npcs/barter-trade.ts'
import { emptyWorld, readWorld } from '../../records/world/world-state.ts'
import { actsInBarter, npcOf } from '../../rules/npcs/barter/barter-table.ts'
import { asLaidOut, coinsFault, nameOf, offerFault } from '../../rules/npcs/barter/trade-side.ts'
import { isExchangeTreasury } from '../../rules/party/party-funds.ts'
import type { CommandContext } from '../command-context.ts'
import { defineCommand } from '../define-command.ts'
import { sendFirst } from './barter-attempt.ts'
import {
  checkTradeLots,
  lotTerms,
  settleBarterTrade,
  tellSides,
  tradeSideAccount,
  withoutPictures,
} from './settle-barter.ts'

const revision = z.int().min(0)

/** One side offers coins and goods for the other's; an answer with other goods is a counteroffer. */
export const tradeOffer = defineCommand({
  kind: 'trade-offer',
  forPlayers: true,
  goesAlone: sendFirst,
  schema: z.object({
    tradeId: id,
    /** The version that is answered; null for a new offer. */
    revision: revision.nullable(),
    actorId: id,
    left: tradeSideSchema,
    right: tradeSideSchema,
    note: barterTradeSchema.shape.note,
  }),
  describe: () => 'Barter offer',
  terms: lotTerms,
  takes: ({ left, right }) => [...left.items, ...right.items],
  run(context, { tradeId, revision: answered, actorId, left, right, note }) {
    const { before, draft, actor, now } = context
    tradeSideAccount(context, actorId)
    const earlier = findById(readWorld(before.journal.world).trades, tradeId)
    // An answer has to match the stored trade: one that is pending at revision 2 takes only 2.
    // Null passes only while no trade has this id, so a new offer can't overwrite one that is
    // there.
    must(
      earlier ? earlier.status === 'pending' && earlier.revision === answered : answered === null,
      'The offer changed or was already decided. Review it again.',
    )
    must(
      left.purseId !== right.purseId && [left.purseId, right.purseId].includes(actorId),
      'Choose two different trade participants.',
    )
    // Sides keep their places through all counteroffers, so left is compared with left. The turn
    // passes with each offer: who has just offered has to wait and can't raise the own offer.
    if (earlier) {
      must(
        earlier.left.purseId === left.purseId && earlier.right.purseId === right.purseId,
        'Counteroffers must keep the same participants.',
      )
      must(earlier.awaitingId === actorId, 'Wait for the other participant to respond, or cancel your offer.')
    }
    if (actor.role === 'player') assertPlayersOffer(context, { actorId, left, right, earlier })
    must(
      ![left, right].some(({ purseId }) => isExchangeTreasury(before, purseId)),
      'An exchange answers no offers. Trade there at its prices.',
    )
    checkTradeLots(context, { left, right }, actor.role === 'player')
    // This coin check looks at the proposing side only.
    const own = actorId === left.purseId ? left : right
    refuseFor(coinsFault(before, own))
    // One filled side is enough, so a gift or a plain request passes; two empty sides don't.
    must(
      [left, right].some(({ copper, items }) => copper > 0 || items.length > 0),
      'Offer at least one item, property or some coins.',
    )
    // A player who speaks through an NPC is recorded by the purse that controls it;
    // assertStillOffered looks that purse up on acceptance. For the DM, or without such an NPC,
    // this is falsy and askerFor decides.
    const speakerId = actor.role === 'player' && npcOf(before, actorId)?.controllerPurseId
    const trade: BarterTrade = {
      id: tradeId,
      revision: earlier ? earlier.revision + 1 : 0,
      left: asLaidOut(before, left),
      right: asLaidOut(before, right),
      awaitingId: actorId === left.purseId ? right.purseId : left.purseId,
      ...(speakerId ? { askedBy: speakerId } : context.askerFor(actorId)),
      status: 'pending',
      note,
      at: now,
    }
    draft.journal.world ??= emptyWorld()
    const { trades } = draft.journal.world
    // The place is looked up in `before` but used on the draft, so nothing may reorder the draft's
    // trades earlier in this run. Taking the old version out before the push keeps one trade for
    // each id, and moves a counteroffer to the end.
    const place = readWorld(before.journal.world).trades.findIndex((each) => each.id === tradeId)
    if (place >= 0) trades.splice(place, 1)
    trades.push(trade)
  },
})

interface PlayersOffer {
  actorId: string
  left: TradeSide
  right: TradeSide
  earlier: BarterTrade | undefined
}

/** A player offers only the own things, to somebody they know, and asks for nothing that they couldn't have seen. */
function assertPlayersOffer(context: CommandContext, { actorId, left, right, earlier }: PlayersOffer): void {
  const { before } = context
  must(earlier || actorId === left.purseId, 'Start an offer from your own character.')
  // `other` is the side that the player doesn't speak for, and `shown` is that same side in the
  // stored offer, undefined when there is none.
  const [other, shown] = actorId === left.purseId ? [right, earlier?.right] : [left, earlier?.left]
  const isNpc = findById(readWorld(before.journal.world).npcs, other.purseId) !== undefined
  must(earlier || context.shownPurse(other.purseId), 'This NPC is not available for bartering at the current location.')
  if (isNpc) return
  // Another player's goods can be asked for only if the stored offer lists them already: after one
  // with a rope and a lamp, the lamp may be asked for, a cloak not. A first offer has nothing
  // shown, so it can ask another player for coins only.
  const isShown = ({ holdingId }: TradeSide['items'][number]) =>
    shown?.items.some((item) => item.holdingId === holdingId)
  must(other.items.every(isShown), 'Ask the other player to add their own inventory in a counteroffer.')
}

/**
 * Whoever offered something for a fund, or for one of the world's people, has to act for them still: the DM may have thought
 * better of it.
 */
function assertStillOffered({ before, actor, options: { playerSeats } }: CommandContext, trade: BarterTrade): void {
  const { askedBy, left, right, awaitingId } = trade
  if (actor.role === 'dm' || askedBy === undefined || !playerSeats) return
  // The side that isn't awaited made the offer. All purses of the asker's seat count, not just the
  // one that asked; if no seat holds it, that purse stands alone.
  const offering = awaitingId === left.purseId ? right : left
  const purseIds = playerSeats.find((seat) => seat.purseIds.includes(askedBy))?.purseIds ?? [askedBy]
  must(
    actsInBarter(before, { role: 'player', purseIds }, offering.purseId),
    `Whoever offered this no longer acts for ${nameOf(before, offering)}. Ask the DM, who can still accept it.`,
  )
}

/** An offer is accepted as it stands, declined, or taken back by either side. */
export const tradeDecision = defineCommand({
  kind: 'trade-decision',
  forPlayers: true,
  goesAlone: sendFirst,
  ringsCoins: (command) => 'decision' in command && command.decision === 'accepted',
  schema: z.object({
    tradeId: id,
    revision,
    actorId: id,
    decision: barterTradeSchema.shape.status.exclude(['pending']),
  }),
  describe: ({ decision }) => `Barter offer ${decision}`,
  terms(table, { tradeId, decision }) {
    const trade = findById(readWorld(table.journal.world).trades, tradeId)
    return trade && decision === 'accepted' ? lotTerms(table, trade) : undefined
  },
  run(context, { tradeId, revision: seen, actorId, decision }) {
    const { before, draft, now } = context
    tradeSideAccount(context, actorId)
    const { trades } = readWorld(before.journal.world)
    // An unknown id gives -1 and so no trade, which the pending check below refuses. The splice at
    // the end relies on that: -1 would replace the last trade.
    const place = trades.findIndex((each) => each.id === tradeId)
    const trade = trades[place]
    // It ended by itself then.
    if (trade?.status === 'cancelled') refuseFor(offerFault(before, trade.left, trade.right))
    // A cancelled trade for which offerFault finds no reason is refused here too.
    if (trade?.status !== 'pending' || trade.revision !== seen) refuse('This offer changed or was already decided.')
    must([trade.left.purseId, trade.right.purseId].includes(actorId), 'Only a participant can decide this offer.')
    must(
      decision === 'cancelled' || trade.awaitingId === actorId,
      'Only the recipient can accept or decline this offer.',
    )
    if (decision === 'accepted') {
      assertStillOffered(context, trade)
      settleBarterTrade(context, trade)
    }
    if (decision === 'cancelled') {
      const names = [trade.left, trade.right].map((side) => nameOf(before, side))
      // The DM's cancellation is told to both sides, a player's only to a side that isn't the
      // player's own.
      const others = [trade.left, trade.right].filter(
        ({ purseId }) => context.actor.role === 'dm' || !context.actor.purseIds.includes(purseId),
      )
      tellSides(context, others, { text: `The barter offer between ${names.join(' and ')} was cancelled` })
    }
    // The decided trade stays in its place as a record, without its pictures. Its revision goes up
    // as well, from 2 to 3 for example.
    draft.journal.world?.trades.splice(place, 1, {
      ...trade,
      left: withoutPictures(trade.left),
      right: withoutPictures(trade.right),
      status: decision,
      decidedAt: now,
      revision: seen + 1,
    })
  },
})
