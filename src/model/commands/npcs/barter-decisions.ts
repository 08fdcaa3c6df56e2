/*
 * Decides about barter attempts that already stand: the character's side answers a counter-offer
 * or takes back a queued offer, and the DM rolls, accepts, declines, counters, confirms, overrules
 * or lifts the wait. The two deciding commands share one path: openAttempt hands out a parsed
 * copy, the run changes that copy in place, and store writes it over the old one with its revision
 * raised by one. A change to the copy that doesn't reach store is lost. The terms compare the
 * revision that the sender saw with the stored one, so two decisions about the same state can't
 * both count.
 */
import { findById, indexOfId } from '../../base/index-of-id.ts'
import { must, refuse, refuseFor } from '../../base/refusal.ts'
import { z } from '../../base/schema.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import { copper, id, trimmed } from '../../records/fields.ts'
import { barterAttemptSchema, type NpcBarterAttempt } from '../../records/npcs/npc-barter-attempt.ts'
import { readWorld } from '../../records/world/world-state.ts'
import { isCounterOver } from '../../rules/npcs/barter/counter-over.ts'
import { readNpcBarter } from '../../rules/npcs/barter/quote-npc-barter.ts'
import { coinsFault, offerFault } from '../../rules/npcs/barter/trade-side.ts'
import type { CommandContext } from '../command-context.ts'
import { defineCommand } from '../define-command.ts'
import type { Terms } from '../terms.ts'
import {
  acceptAttempt,
  assertHere,
  atRest,
  barterState,
  concludeCheck,
  counterAttempt,
  draftBarter,
  findNpc,
  judgeAgain,
  minuteNow,
  type OpenAttempt,
  refuseAttempt,
  rollCheck,
  say,
  sendFirst,
  sidesWith,
} from './barter-attempt.ts'
import { assertCanSettle, lotTerms } from './settle-barter.ts'

const revision = z.int().min(0)

/** The character answers a counter-offer, or takes back an offer that waits. */
export const npcBarterDecide = defineCommand({
  kind: 'npc-barter-decide',
  forPlayers: true,
  goesAlone: sendFirst,
  // Declining or cancelling moves nothing; accepting is the one answer here that settles the
  // trade.
  ringsCoins: (command) => 'decision' in command && command.decision === 'accept-counter',
  schema: z.object({
    attemptId: id,
    revision,
    decision: z.enum(['accept-counter', 'decline-counter', 'cancel']),
  }),
  describe: () => 'Answer to an NPC’s counter-offer',
  terms: attemptTerms,
  run(context, { attemptId, decision }) {
    const open = openAttempt(context, attemptId)
    const { attempt, npc } = open
    must(context.owns(attempt.purseId), "Only this character's player or the DM can answer.")
    if (decision === 'cancel') {
      must(attempt.status === 'queued', 'Only an offer waiting for the DM can be cancelled.')
      attempt.status = 'cancelled'
    } else {
      // The status says that a counter-offer is open, and the test for undefined makes the amount
      // a plain number for acceptAttempt.
      const { counterCopper } = attempt
      if (attempt.status !== 'countered' || counterCopper === undefined) refuse('There is no counter-offer to answer.')
      if (decision === 'accept-counter') {
        must(!isCounterOver(context.before, attempt), 'This counter-offer has lapsed. Make a fresh offer.')
        // Asked for acceptance alone, because goods change hands then. Declining and cancelling
        // work with an NPC who is elsewhere by now.
        assertHere(context, npc, attempt.purseId)
        acceptAttempt(context, open, counterCopper)
      }
      // One that has lapsed can still be declined, or it would stand between them for ever.
      else attempt.status = 'declined'
    }
    store(context, attempt)
  },
})

/**
 * 'confirm' and 'overrule' belong to attempts in status 'confirm', the other four to queued ones;
 * the run checks this before it changes anything.
 */
const resolutions = ['roll', 'accept', 'decline', 'counter', 'confirm', 'overrule'] as const

/** The DM decides about an offer that waits. */
export const npcBarterResolve = defineCommand({
  kind: 'npc-barter-resolve',
  goesAlone: sendFirst,
  schema: z.object({
    attemptId: id,
    revision,
    action: z.enum(resolutions),
    counterCopper: copper.max(1_000_000_000).optional(),
    reason: trimmed(0, 1000).optional(),
    showReason: z.boolean().optional(),
    values: barterAttemptSchema.shape.values,
  }),
  describe: () => 'Decision about an offer to an NPC',
  terms: attemptTerms,
  run(context, { attemptId, action, counterCopper, reason, showReason, values }) {
    const open = openAttempt(context, attemptId)
    const { attempt } = open
    if (action === 'confirm' || action === 'overrule') {
      must(attempt.status === 'confirm', "This result isn't waiting for confirmation.")
      // An empty reason counts as none.
      must(action === 'confirm' || reason, 'Give a reason for overruling the roll.')
    } else must(attempt.status === 'queued', 'This offer is no longer waiting for the DM.')
    // An answer that comes hours later isn't late already, and nobody waits from before it.
    attempt.minute = minuteNow(context)
    // Must be set before the action runs: judgeAgain reads them from the attempt, both for a roll
    // and for the price of a near miss.
    if (values) attempt.values = values
    if (action === 'confirm') confirmResult(context, open)
    else if (action === 'overrule') overruleResult(context, open)
    else if (action === 'roll') rollForDm(context, open)
    else if (action === 'accept') acceptAttempt(context, open)
    else if (action === 'counter') {
      // Zero is refused like a missing amount, since a counter-offer without extra coins would be
      // the same offer again.
      const extra = counterCopper || refuse('Enter the extra coins for the counter-offer.')
      // The NPC must be able to pay what is still asked of it. With 900 cp in its purse and 1000
      // asked, 99 extra leaves 901 and is refused, while 100 leaves 900 and passes.
      refuseFor(coinsFault(context.before, sidesWith(attempt, extra).right))
      counterAttempt(context, open, extra)
    } else turnDown(context, open)
    if (reason) attempt.dmReason = reason
    // Leaving it out keeps the earlier choice, whereas false overwrites it.
    if (showReason !== undefined) attempt.showReason = showReason
    store(context, attempt)
  },
})

/**
 * The NPC speaks the same line as after a failed check, but the status differs and no cooldown
 * line follows as it does in refuseAttempt.
 */
function turnDown(context: CommandContext, open: OpenAttempt): void {
  open.attempt.status = 'declined'
  say(context, open, 'refuse')
}

/**
 * answerOffer rolls for a check before it sets 'confirm', so an attempt without a roll is one that
 * the rules accepted outright. With a roll, the dice already on record are weighed, not thrown
 * again.
 */
function confirmResult(context: CommandContext, open: OpenAttempt): void {
  if (open.attempt.roll) concludeCheck(context, open)
  else acceptAttempt(context, open)
}

/** What the rules decided is turned round. */
function overruleResult(context: CommandContext, open: OpenAttempt): void {
  // A total of 12 against DC 10 is turned down, one of 2 is accepted. A near miss counts as a
  // failure too: 8 against 10 becomes a deal without extra coins.
  const { roll, quote } = open.attempt
  if (roll ? roll.total >= quote.dc : quote.kind === 'accept') turnDown(context, open)
  else acceptAttempt(context, open)
}

/** The offer is judged as it stands now, whatever sent it to the DM. */
function rollForDm(context: CommandContext, open: OpenAttempt): void {
  const { attempt } = open
  const quote = judgeAgain(context, attempt)
  const { dc, bonus, advantage, chance, ratio } = quote
  // rollCheck and concludeCheck read these from the attempt, so they are refreshed before any die
  // falls. The kind, repeat, combined and reasons stay as they were first recorded.
  Object.assign(attempt.quote, { ...quote.own, ratio, dc, bonus, advantage, chance })
  if (quote.kind === 'accept') acceptAttempt(context, open)
  else if (quote.kind === 'refuse') refuseAttempt(context, open, 'tooLow')
  else {
    // What can't be settled stops here, before the throw. This branch also takes offers that the
    // rules would leave to the DM.
    assertCanSettle(context, { left: attempt.give, right: attempt.ask })
    rollCheck(context, open)
    concludeCheck(context, open)
  }
}

/** The DM lets a character try again at once. */
export const npcBarterClearWait = defineCommand({
  kind: 'npc-barter-clear-wait',
  schema: z.object({ attemptId: id, revision }),
  describe: () => 'Let an NPC barter again',
  terms: attemptTerms,
  run(context, { attemptId }) {
    // The place is looked up in the state before the command and used on the draft, which holds
    // the same order.
    const place = indexOfId(barterState(context).attempts, attemptId)
    // Its player sees no other attempt than before: the revision stays.
    Object.assign(draftBarter(context).attempts[place] ?? {}, { cleared: true })
  },
})

const changed = 'This barter changed. Review it again.'

/** It is decided as it was seen, and where that settles it, what was laid out changes hands. */
function attemptTerms(
  table: CampaignTable,
  { attemptId, revision: seen }: { attemptId: string; revision: number },
  _outcome: unknown,
  { draft }: CommandContext,
): Terms {
  const attempt = findById(readNpcBarter(readWorld(table.journal.world)).attempts, attemptId)
  const decided = findById(draft.journal.world?.npcBarter?.attempts ?? [], attemptId)
  // Only a decision that has just made the deal adds the lots to the terms. Declining or
  // countering therefore isn't held up by goods that changed.
  const isSettled = attempt?.status !== 'accepted' && decided?.status === 'accepted'
  return {
    [changed]: [attempt?.revision, seen],
    ...(attempt && isSettled && lotTerms(table, { left: attempt.give, right: attempt.ask })),
  }
}

/** An attempt to be decided about, as a copy that nobody has frozen. */
function openAttempt(context: CommandContext, attemptId: string): OpenAttempt {
  const attempt = findById(barterState(context).attempts, attemptId) ?? refuse(changed)
  // It ended by itself then.
  if (attempt.status === 'cancelled') refuseFor(offerFault(context.before, attempt.give, attempt.ask))
  // An NPC removed from the world refuses here. One who is merely elsewhere is still found, and
  // presence is checked where it matters.
  return { attempt: barterAttemptSchema.parse(attempt), npc: findNpc(context, attempt.npcId) }
}

function store(context: CommandContext, attempt: NpcBarterAttempt): void {
  // atRest goes by the final status, so the decision must be on the attempt before this.
  const decided = { ...atRest(attempt), revision: attempt.revision + 1, decidedAt: context.now }
  const place = indexOfId(barterState(context).attempts, attempt.id)
  draftBarter(context).attempts.splice(place, 1, decided)
}
