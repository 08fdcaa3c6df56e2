/*
 * Carries a barter with an NPC from the offer to its end, along with the settings that govern it.
 * An offer is checked and quoted against `before`, then settled at once or stored as 'queued' or
 * 'confirm' for the DM. Later answers fetch that attempt by id, change a parsed copy and write it
 * back with its revision raised by one. The sender names the revision they saw, so an answer to an
 * outdated attempt doesn't match. Refusals that depend on the goods come before the dice.
 */
import { formatCampaignMinute } from '../../base/campaign-time-text.ts'
import { findById, indexOfId } from '../../base/index-of-id.ts'
import { must, refuse, refuseFor } from '../../base/refusal.ts'
import { sameParts } from '../../base/same-parts.ts'
import { z } from '../../base/schema.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import { copper, id, trimmed } from '../../records/fields.ts'
import { tradeSideSchema } from '../../records/npcs/barter-trade.ts'
import { barterAttemptSchema, type NpcBarterAttempt } from '../../records/npcs/npc-barter-attempt.ts'
import { npcBarterConfigSchema } from '../../records/npcs/npc-barter-config.ts'
import { npcBarterRulesSchema } from '../../records/npcs/npc-barter-rules.ts'
import { barterReplies } from '../../records/npcs/npc-barter-words.ts'
import type { Npc } from '../../records/npcs/npc.ts'
import { readWorld } from '../../records/world/world-state.ts'
import { isCounterOver } from '../../rules/npcs/barter/counter-over.ts'
import {
  barterAccountKey,
  barterReply,
  type NpcBarterQuote,
  quoteNpcBarter,
  readNpcBarter,
} from '../../rules/npcs/barter/quote-npc-barter.ts'
import { asLaidOut, coinsFault, offerFault } from '../../rules/npcs/barter/trade-side.ts'
import { npcPresentForGroups } from '../../rules/npcs/npc-presence.ts'
import { purseStandpoints } from '../../rules/party/group-members.ts'
import type { CommandContext } from '../command-context.ts'
import { defineCommand } from '../define-command.ts'
import { assertTerms, latestOf, type Terms } from '../terms.ts'
import {
  acceptAttempt,
  atRest,
  barterState,
  concludeCheck,
  counterAttempt,
  draftBarter,
  judgeAgain,
  judgedOffer,
  minuteNow,
  npcGone,
  type OpenAttempt,
  refuseAttempt,
  rollCheck,
  say,
} from './barter-attempt.ts'
import { assertCanSettle, checkTradeLots, lotTerms } from './settle-barter.ts'

/**
 * Counts changes from zero; a command carries the number its sender last saw.
 */
const revision = z.int().min(0)
const sendFirst = 'Submit or discard your pending actions before bartering.'

/** The DM says how NPCs trade in this campaign. */
export const npcBarterRules = defineCommand({
  kind: 'npc-barter-rules',
  schema: z.object({ revision, rules: npcBarterRulesSchema, seenRecord: npcBarterRulesSchema.optional() }),
  describe: () => 'Change the rules for bartering',
  saves: 'rules',
  // A device without a connection counts its own revisions, so these alone don't tell.
  shown({ journal }, { revision: seen }) {
    const known = readNpcBarter(readWorld(journal.world))
    return known.revision === seen ? known.rules : undefined
  },
  // With seenRecord the contents are compared, so a differing revision number alone doesn't count
  // as a change. Without it the two numbers have to match.
  terms({ journal }, { revision: seen, seenRecord }) {
    const known = readNpcBarter(readWorld(journal.world))
    return {
      'The barter rules changed. Reload before saving.': seenRecord
        ? [known.rules, seenRecord]
        : [known.revision, seen],
    }
  },
  // The rules are replaced whole and the revision goes up by one: a save based on revision 4 no
  // longer matches once this one has made it 5.
  run(context, { rules }) {
    context.assertDm()
    const barter = draftBarter(context)
    Object.assign(barter, { rules, revision: barter.revision + 1 })
    context.writeEvent({ summary: 'NPC barter rules updated.' })
  },
})

/** The DM gives one NPC its own way of trading. */
export const npcBarterNpc = defineCommand({
  kind: 'npc-barter-npc',
  schema: z.object({ npcId: id, before: npcBarterConfigSchema.nullable(), config: npcBarterConfigSchema.nullable() }),
  describe: () => 'Change how an NPC barters',
  terms: "This NPC's barter settings changed. Reload before saving.",
  saves: 'config',
  run(context, { npcId, config }) {
    context.assertDm()
    // Read from the state before the command: an unknown NPC is refused here, and the value
    // returned at the end is the setting as it was before the change.
    const npc = findNpc(context, npcId)
    const draft = context.draft.journal.world?.npcs.find((each) => each.id === npcId)
    if (!draft) return
    // Null removes the NPC's own settings altogether instead of storing a null.
    if (config) draft.barter = config
    else delete draft.barter
    return npc.barter
  },
})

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
  // Looks for another attempt by the same character with the same NPC over the same coins, lots
  // and quantities. The chosen reply isn't compared, so the same goods offered with a different
  // reply still count as alike.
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
    assertOwnCharacter(context, purseId, "Only this character's player or the DM can make this offer.")
    // The id comes with the command, so sending the same offer twice stops here and can't roll
    // again.
    must(!findById(barterState(context).attempts, attemptId), 'This offer was already made.')
    const npc = findNpc(context, npcId)
    assertHere(context, npc, purseId)
    // An NPC's purse has the NPC's own id, which is why the asked side must name npcId as its
    // purse.
    must(give.purseId === purseId && ask.purseId === npcId, "The offer's sides don't match this conversation.")
    checkTradeLots(context, { left: give, right: ask })
    const quote = quoteNpcBarter(before, actor, command)
    const { locked, mode, kind } = quote
    if (locked)
      refuse(
        `${npc.name} won't consider this or a worse offer until ${formatCampaignMinute(locked.until)}. Make the offer clearly better, or wait.`,
      )
    // True when neither the player nor the NPC's mode hands the offer to the DM. Mode 'confirm'
    // still counts, because its dice fall now and only the result waits.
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
    // Starts as 'queued', and answerOffer leaves that status alone when the DM has to decide.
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
    // Changes the attempt in place, so the status read next is what the rules, the dice or the
    // wait for the DM have made of it.
    answerOffer(context, { attempt, npc }, quote)
    // Both 'queued' and 'confirm' still wait for the DM and get no time of decision here; store
    // sets it when an answer comes.
    if (attempt.status !== 'queued' && attempt.status !== 'confirm') attempt.decidedAt = now
    draftBarter(context).attempts.push(atRest(attempt))
  },
})

/**
 * Reduces a side to what is compared: 50 copper and two of lot 'a' become [50, [['a', 2]]]. The
 * purse is left out because alike compares it separately.
 */
const goodsOf = ({ copper: coins, items }: z.output<typeof tradeSideSchema>) => [
  coins,
  items.map(({ holdingId, quantity }) => [holdingId, quantity]),
]

/**
 * The order matters: what belongs to the DM leaves first, then a plain refusal, and only what
 * remains can reach the dice. No roll is spent on an offer whose answer doesn't depend on one.
 */
function answerOffer(context: CommandContext, open: OpenAttempt, { kind, mode, unwanted, own }: NpcBarterQuote): void {
  const { attempt } = open
  if (attempt.reply === 'dm' || kind === 'dm' || mode === 'dm') {
    say(context, open, 'dm')
    return
  }
  if (kind === 'refuse') {
    // The first unwanted item is named only when own.received is 0. If it is 5, or nothing is
    // listed as unwanted, the answer is 'tooLow'.
    const [item] = own.received === 0 ? unwanted : []
    refuseAttempt(context, open, item === undefined ? 'tooLow' : 'noInterest', item)
    return
  }
  // Rolling and concluding are separate steps so that mode 'confirm' can hold the result between
  // them. An offer accepted without a check waits in the same way, with no roll.
  if (kind === 'check') rollCheck(context, open)
  if (mode === 'confirm') {
    attempt.status = 'confirm'
    say(context, open, 'dm')
  } else if (kind === 'check') concludeCheck(context, open)
  else acceptAttempt(context, open)
}

/** The character answers a counter-offer, or takes back an offer that waits. */
export const npcBarterDecide = defineCommand({
  kind: 'npc-barter-decide',
  forPlayers: true,
  goesAlone: sendFirst,
  // Only accepting a counter-offer counts; declining or cancelling moves no coins.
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
    assertOwnCharacter(context, attempt.purseId, "Only this character's player or the DM can answer.")
    if (decision === 'cancel') {
      // An offer in 'confirm' can't be taken back, or a character could withdraw after the dice
      // had already fallen.
      must(attempt.status === 'queued', 'Only an offer waiting for the DM can be cancelled.')
      attempt.status = 'cancelled'
    } else {
      const { counterCopper } = attempt
      if (attempt.status !== 'countered' || counterCopper === undefined) refuse('There is no counter-offer to answer.')
      if (decision === 'accept-counter') {
        must(!isCounterOver(context.before, attempt), 'This counter-offer has lapsed. Make a fresh offer.')
        // Presence is required only for accepting, so a character who has moved on can still
        // decline or cancel.
        assertHere(context, npc, attempt.purseId)
        // The counter-offer's extra coins are passed along; the other calls leave them out and
        // accept the offer without such a sum.
        acceptAttempt(context, open, counterCopper)
      }
      // One that has lapsed can still be declined, or it would stand between them for ever.
      else attempt.status = 'declined'
    }
    store(context, attempt)
  },
})

/**
 * The first four answer an attempt that is 'queued', the last two one that is in 'confirm'.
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
    context.assertDm()
    const open = openAttempt(context, attemptId)
    const { attempt } = open
    if (action === 'confirm' || action === 'overrule') {
      must(attempt.status === 'confirm', "This result isn't waiting for confirmation.")
      // An empty reason gets through the schema but is falsy, so it doesn't count as one here.
      must(action === 'confirm' || reason, 'Give a reason for overruling the roll.')
    } else must(attempt.status === 'queued', 'This offer is no longer waiting for the DM.')
    // An answer that comes hours later isn't late already, and nobody waits from before it.
    attempt.minute = minuteNow(context)
    // Set before the action runs, because rollForDm passes this attempt on to be judged again.
    if (values) attempt.values = values
    if (action === 'confirm') confirmResult(context, open)
    else if (action === 'overrule') overruleResult(context, open)
    else if (action === 'roll') rollForDm(context, open)
    else if (action === 'accept') acceptAttempt(context, open)
    else if (action === 'counter') {
      refuseFor(coinsFault(context.before, attempt.ask))
      // A sum of 0 is refused like a missing one, since || falls through on both; with ?? it would
      // pass.
      counterAttempt(context, open, counterCopper || refuse('Enter the extra coins for the counter-offer.'))
    } else turnDown(context, open)
    // An empty reason leaves an earlier one standing, whereas showReason is stored even when
    // false.
    if (reason) attempt.dmReason = reason
    if (showReason !== undefined) attempt.showReason = showReason
    store(context, attempt)
  },
})

/**
 * Serves both the DM's own decline and the overruling of a success.
 */
function turnDown(context: CommandContext, open: OpenAttempt): void {
  open.attempt.status = 'declined'
  say(context, open, 'refuse')
}

/**
 * Without a roll, the offer was waiting in 'confirm' because the rules accepted it outright, so
 * confirming it means accepting.
 */
function confirmResult(context: CommandContext, open: OpenAttempt): void {
  if (open.attempt.roll) concludeCheck(context, open)
  else acceptAttempt(context, open)
}

/** What the rules decided is turned round. */
function overruleResult(context: CommandContext, open: OpenAttempt): void {
  // Meeting the dc is a success: against 15, a total of 15 is turned down here and 14 is accepted.
  // Without a roll, a quote of 'accept' is turned down.
  const { roll, quote } = open.attempt
  if (roll ? roll.total >= quote.dc : quote.kind === 'accept') turnDown(context, open)
  else acceptAttempt(context, open)
}

/** The offer is judged as it stands now, whatever sent it to the DM. */
function rollForDm(context: CommandContext, open: OpenAttempt): void {
  // The fresh judgement can make the dice needless: the offer may now be accepted or refused
  // outright, even though the DM asked for a roll.
  const { attempt } = open
  const quote = judgeAgain(context, attempt)
  const { dc, bonus, advantage, chance, ratio } = quote
  // The stored quote takes over the new numbers, so the attempt shows the dc and bonus of this
  // judgement and not those from when the offer was made.
  Object.assign(attempt.quote, { ...quote.own, ratio, dc, bonus, advantage, chance })
  if (quote.kind === 'accept') acceptAttempt(context, open)
  else if (quote.kind === 'refuse') refuseAttempt(context, open, 'tooLow')
  else {
    // Comes before the roll because a refusal afterwards would leave the character free to throw
    // again.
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
    context.assertDm()
    // The index is found in `before` and used on the draft, so both lists must be in the same
    // order. If no attempt stands at that place, the flag lands on a throwaway object and nothing
    // changes.
    const place = indexOfId(barterState(context).attempts, attemptId)
    // Its player sees no other attempt than before: the revision stays.
    Object.assign(draftBarter(context).attempts[place] ?? {}, { cleared: true })
  },
})

/**
 * A stale revision and an attempt that can't be found give the same sentence.
 */
const changed = 'This barter changed. Review it again.'

/** It is decided as it was seen, and where that settles it, what was laid out changes hands. */
function attemptTerms(
  table: CampaignTable,
  { attemptId, revision: seen }: { attemptId: string; revision: number },
  _outcome: unknown,
  { draft }: CommandContext,
): Terms {
  // Compares the attempt as the table holds it with what the command left in the draft. Going from
  // 'countered' to 'accepted' adds the terms of the lots, since goods move; a decline checks the
  // revision alone. A missing attempt has an undefined revision, which matches no number.
  const attempt = findById(readNpcBarter(readWorld(table.journal.world)).attempts, attemptId)
  const decided = findById(draft.journal.world?.npcBarter?.attempts ?? [], attemptId)
  const isSettled = attempt?.status !== 'accepted' && decided?.status === 'accepted'
  return {
    [changed]: [attempt?.revision, seen],
    ...(attempt && isSettled && lotTerms(table, { left: attempt.give, right: attempt.ask })),
  }
}

/** An attempt to be decided about, as a copy that nobody has frozen. */
function openAttempt(context: CommandContext, attemptId: string): OpenAttempt {
  // A cancelled attempt is first refused for whatever is wrong with its goods, which tells more
  // than its status. If nothing is, the callers' own status checks turn it away.
  const attempt = findById(barterState(context).attempts, attemptId) ?? refuse(changed)
  // It ended by itself then.
  if (attempt.status === 'cancelled') refuseFor(offerFault(context.before, attempt.give, attempt.ask))
  // Parsing builds a new object, so callers can change it freely; nothing reaches the draft's list
  // of attempts until store replaces the entry.
  return { attempt: barterAttemptSchema.parse(attempt), npc: findNpc(context, attempt.npcId) }
}

/**
 * Counter-offers pass through here too, so decidedAt is the time of the latest answer, not
 * necessarily the final one. After the first answer the revision goes from 0 to 1, and a second
 * one still naming 0 no longer matches.
 */
function store(context: CommandContext, attempt: NpcBarterAttempt): void {
  const decided = { ...atRest(attempt), revision: attempt.revision + 1, decidedAt: context.now }
  const place = indexOfId(barterState(context).attempts, attempt.id)
  draftBarter(context).attempts.splice(place, 1, decided)
}

function findNpc({ before }: CommandContext, npcId: string): Npc {
  return findById(readWorld(before.journal.world).npcs, npcId) ?? refuse(npcGone)
}

/**
 * Presence is judged from where the character's purse stands, not from who sends the command. A
 * player reads the same npcGone sentence that findNpc gives for an unknown id, so the wording
 * doesn't reveal that the NPC exists elsewhere.
 */
function assertHere({ before, actor }: CommandContext, npc: Npc, purseId: string): void {
  must(
    npcPresentForGroups(npc, before, purseStandpoints(before, purseId)),
    actor.role === 'dm' ? `${npc.name} isn't here right now.` : npcGone,
  )
}

/**
 * The DM may act for any purse, a player only for those listed in their own purseIds.
 */
function assertOwnCharacter({ actor }: CommandContext, purseId: string, sentence: string): void {
  must(actor.role === 'dm' || actor.purseIds.includes(purseId), sentence)
}
