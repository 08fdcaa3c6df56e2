/*
 * Takes a character's offer to an NPC and answers it as far as the rules and the chosen reply
 * allow. The run first goes through the refusals: ownership, presence, the sides, the lots, a wait
 * that still holds, and whether the trade could settle and is still what the player saw. Then it
 * builds a queued attempt, which answerOffer changes in place, perhaps by throwing dice and moving
 * goods. The attempt joins the draft last, when its status is known.
 */
import { formatCampaignMinute } from '../../base/campaign-time-text.ts'
import { findById } from '../../base/index-of-id.ts'
import { must, refuse } from '../../base/refusal.ts'
import { sameParts } from '../../base/same-parts.ts'
import { z } from '../../base/schema.ts'
import { id } from '../../records/fields.ts'
import { tradeSideSchema } from '../../records/npcs/barter-trade.ts'
import type { NpcBarterAttempt } from '../../records/npcs/npc-barter-attempt.ts'
import { barterReplies } from '../../records/npcs/npc-barter-words.ts'
import { readWorld } from '../../records/world/world-state.ts'
import {
  barterAccountKey,
  barterReply,
  type NpcBarterQuote,
  quoteNpcBarter,
  readNpcBarter,
} from '../../rules/npcs/barter/quote-npc-barter.ts'
import { asLaidOut } from '../../rules/npcs/barter/trade-side.ts'
import type { CommandContext } from '../command-context.ts'
import { defineCommand } from '../define-command.ts'
import { assertTerms, latestOf } from '../terms.ts'
import {
  acceptAttempt,
  assertHere,
  atRest,
  barterState,
  concludeCheck,
  draftBarter,
  findNpc,
  judgedOffer,
  minuteNow,
  type OpenAttempt,
  refuseAttempt,
  rollCheck,
  say,
  sendFirst,
} from './barter-attempt.ts'
import { assertCanSettle, checkTradeLots, lotTerms } from './settle-barter.ts'

/** A character offers an NPC a deal. What can refuse it does so before the dice fall, or a refusal would give a second throw. */
export const npcBarterOffer = defineCommand({
  kind: 'npc-barter-offer',
  forPlayers: true,
  goesAlone: sendFirst,
  playerLinkRefusal: "Barter checks need the DM's device or a shared room.",
  schema: z.object({
    npcId: id,
    purseId: id,
    give: tradeSideSchema,
    ask: tradeSideSchema,
    reply: z.enum(barterReplies),
  }),
  describe: () => 'Barter offer to an NPC',
  takes: ({ give, ask }) => [...give.items, ...ask.items],
  // Finds the latest earlier attempt of the same character with the same NPC, coins and goods. Its
  // own id is left out, or an offer would match itself.
  alike({ journal }, { id: attemptId, npcId, purseId, give, ask }) {
    const offered = [give, ask].map(goodsOf)
    return latestOf(
      readNpcBarter(readWorld(journal.world)).attempts,
      (other) =>
        other.id !== attemptId &&
        other.npcId === npcId &&
        other.purseId === purseId &&
        sameParts([other.give, other.ask].map(goodsOf), offered),
    )
  },
  run(context, command) {
    const { before, actor, now } = context
    const { id: attemptId, npcId, purseId, give, ask, reply } = command
    must(context.owns(purseId), "Only this character's player or the DM can make this offer.")
    must(!findById(barterState(context).attempts, attemptId), 'This offer was already made.')
    const npc = findNpc(context, npcId)
    assertHere(context, npc, purseId)
    // An NPC's purse goes by the NPC's own id, so the asking side is compared with npcId.
    must(give.purseId === purseId && ask.purseId === npcId, "The offer's sides don't match this conversation.")
    checkTradeLots(context, { left: give, right: ask })
    const quote = quoteNpcBarter(before, actor, command)
    const { locked, mode, kind } = quote
    if (locked)
      refuse(
        `${npc.name} won't consider this or a worse offer until ${formatCampaignMinute(locked.until)}. Make the offer clearly better, or wait.`,
      )
    // Mode 'confirm' counts as decided here, because its die falls now even though the DM has the
    // last word.
    const isDecidedHere = reply !== 'dm' && mode !== 'dm'
    // What only the exchange refused would give a second throw.
    if (isDecidedHere && kind !== 'refuse') assertCanSettle(context, { left: give, right: ask })
    // Not at the end, as terms are: refused once the dice have fallen, it would be a second throw.
    assertTerms({
      ...lotTerms(before, { left: give, right: ask }),
      'The offer changed while you were choosing. Review the replies again.': [
        reply === 'dm' ? reply : barterReply(quote),
        reply,
      ],
    })
    const attempt: NpcBarterAttempt = {
      id: attemptId,
      npcId,
      purseId,
      account: barterAccountKey(actor, purseId),
      at: now,
      minute: minuteNow(context),
      revision: 0,
      mode,
      reply,
      give: asLaidOut(before, give),
      ask: asLaidOut(before, ask),
      quote: judgedOffer(quote),
      status: 'queued',
      lines: [],
    }
    answerOffer(context, { attempt, npc }, quote)
    // Queued and confirm still wait for the DM. A counter-offer gets its time, though the
    // character has yet to answer it.
    if (attempt.status !== 'queued' && attempt.status !== 'confirm') attempt.decidedAt = now
    draftBarter(context).attempts.push(atRest(attempt))
  },
})

/**
 * Leaves out the purse and the description of each lot, so the same goods in another condition
 * still compare as the same offer.
 */
const goodsOf = ({ copper: coins, items }: z.output<typeof tradeSideSchema>) => [
  coins,
  items.map(({ holdingId, quantity }) => [holdingId, quantity]),
]

function answerOffer(context: CommandContext, open: OpenAttempt, { kind, mode, unwanted, own }: NpcBarterQuote): void {
  const { attempt } = open
  // One of the three is enough. The attempt then keeps the status 'queued' that it was built with.
  if (attempt.reply === 'dm' || kind === 'dm' || mode === 'dm') {
    say(context, open, 'dm')
    return
  }
  if (kind === 'refuse') {
    // An item is named only if nothing on the character's side counted for this NPC. If something
    // did, the answer is that the offer is too low, whatever else was unwanted.
    const [item] = own.received === 0 ? unwanted : []
    refuseAttempt(context, open, item === undefined ? 'tooLow' : 'noInterest', item)
    return
  }
  // Thrown before the mode is looked at, so that in mode 'confirm' the DM judges a result that
  // already stands. The player is told no more than that the DM decides.
  if (kind === 'check') rollCheck(context, open)
  if (mode === 'confirm') {
    attempt.status = 'confirm'
    say(context, open, 'dm')
  } else if (kind === 'check') concludeCheck(context, open)
  else acceptAttempt(context, open)
}
