import { formatCampaignMinute } from '../../base/campaign-time-text.ts'
import { findById } from '../../base/index-of-id.ts'
import { formatCopper } from '../../base/money/money-text.ts'
import { must, refuse } from '../../base/refusal.ts'
import { parseFinance } from '../../records/finance/finance-state.ts'
import type { JudgedOffer, NpcBarterAttempt } from '../../records/npcs/npc-barter-attempt.ts'
import { npcBarterStateSchema } from '../../records/npcs/npc-barter-state.ts'
import type { Npc } from '../../records/npcs/npc.ts'
import { emptyWorld, readWorld } from '../../records/world/world-state.ts'
import { campaignMinute } from '../../rules/finance/campaign-minute.ts'
import {
  type BarterLineKey,
  type BarterLineValues,
  fillBarterLine,
  npcBarterLine,
} from '../../rules/npcs/barter/barter-lines.ts'
import type { Advantage } from '../../rules/npcs/barter/barter-odds.ts'
import { type NpcBarterQuote, quoteNpcBarter, readNpcBarter } from '../../rules/npcs/barter/quote-npc-barter.ts'
import { coinsFault, goodsFault } from '../../rules/npcs/barter/trade-side.ts'
import { npcPresentForGroups } from '../../rules/npcs/npc-presence.ts'
import { purseStandpoints } from '../../rules/party/group-members.ts'
import type { CommandContext } from '../command-context.ts'
import { settleBarterTrade, withoutPictures } from './settle-barter.ts'

/** A player's copy of a shared campaign lacks the other side's goods: only the room can tell whether an offer stands. */
export const sendFirst = 'Submit or discard your pending actions before bartering.'

const npcGone = 'This NPC is no longer here.'

export function barterState({ before }: CommandContext) {
  return readNpcBarter(readWorld(before.journal.world))
}

export function findNpc({ before }: CommandContext, npcId: string): Npc {
  return findById(readWorld(before.journal.world).npcs, npcId) ?? refuse(npcGone)
}

export function assertHere({ before, actor }: CommandContext, npc: Npc, purseId: string): void {
  must(
    npcPresentForGroups(npc, before, purseStandpoints(before, purseId)),
    actor.role === 'dm' ? `${npc.name} isn't here right now.` : npcGone,
  )
}

/** The campaign's bartering as it is changed. */
export function draftBarter({ draft }: CommandContext) {
  draft.journal.world ??= emptyWorld()
  return (draft.journal.world.npcBarter ??= npcBarterStateSchema.parse({}))
}

export function minuteNow({ before }: CommandContext): number {
  return campaignMinute(parseFinance(before.journal.finance))
}

/** What is kept of a quote: the trade's own sums, since later offers of the day add them up. */
export function judgedOffer(quote: NpcBarterQuote): JudgedOffer {
  const { own, ratio, dc, kind, bonus, advantage, chance, repeat, combined, reasons } = quote
  must(
    reasons.length <= 10 && reasons.every(({ length }) => length <= 300),
    'This offer has too many different goods for one deal. Offer fewer at once.',
  )
  return { ...own, ratio, dc, kind, bonus, advantage, chance, repeat, combined, reasons: [...reasons] }
}

/** An attempt while somebody decides about it. */
export interface OpenAttempt {
  attempt: NpcBarterAttempt
  npc: Npc
}

export function say(
  context: CommandContext,
  { attempt, npc }: OpenAttempt,
  key: BarterLineKey,
  values?: BarterLineValues,
) {
  const character = findById(context.before.purses, attempt.purseId)?.name ?? ''
  const line = npcBarterLine(npc, barterState(context).rules, key)
  attempt.lines.push({ key, text: fillBarterLine(line, { character, ...values }) })
}

/** Throws the dice of a check. */
function rollBarterCheck(
  { options, actor }: Pick<CommandContext, 'options' | 'actor'>,
  advantage: Advantage,
): Pick<NonNullable<NpcBarterAttempt['roll']>, 'dice' | 'kept' | 'source'> {
  const { random, source } = options
  if (!random || !source)
    refuse("NPC barter checks are rolled by the room server or the DM's device. Send the offer directly.")
  must(source === 'server' || actor.role === 'dm', "Barter checks need the DM's device or a shared room.")
  const d20 = (name: string) => {
    const value = random(`npc-barter-d20-${name}`)
    must(Number.isInteger(value) && value >= 1 && value <= 100, 'Invalid random result.')
    return ((value - 1) % 20) + 1
  }
  const dice = advantage === 'normal' ? [d20('1')] : [d20('1'), d20('2')]
  return { dice, kept: advantage === 'disadvantage' ? Math.min(...dice) : Math.max(...dice), source }
}

export function rollCheck(context: CommandContext, { attempt }: OpenAttempt): void {
  const { advantage, bonus } = attempt.quote
  const roll = rollBarterCheck(context, advantage)
  attempt.roll = { ...roll, total: roll.kept + bonus }
}

/** Both sides with the coins of a counter-offer. Those first lower what the NPC pays: nobody has to own what comes back. */
export function sidesWith({ give, ask }: NpcBarterAttempt, extra: number) {
  const lowered = Math.min(extra, ask.copper)
  return {
    left: { ...give, copper: give.copper + extra - lowered },
    right: { ...ask, copper: ask.copper - lowered },
  }
}

/** The goods and coins change hands; `extra` are the coins of a counter-offer. */
function settleAttempt(context: CommandContext, { attempt }: OpenAttempt, extra: number): void {
  settleBarterTrade(context, sidesWith(attempt, extra))
  attempt.status = 'accepted'
  attempt.settled = context.run.command.id
}

export function acceptAttempt(context: CommandContext, open: OpenAttempt, extra = 0): void {
  settleAttempt(context, open, extra)
  say(context, open, 'accept')
}

export function refuseAttempt(context: CommandContext, open: OpenAttempt, key: BarterLineKey, item?: string): void {
  open.attempt.status = 'refused'
  say(context, open, key, item === undefined ? {} : { item })
  const { cooldownMinutes } = barterState(context).rules
  if (cooldownMinutes > 0)
    say(context, open, 'cooldown', { time: formatCampaignMinute(open.attempt.minute + cooldownMinutes) })
}

export function counterAttempt(context: CommandContext, open: OpenAttempt, copper: number): void {
  open.attempt.status = 'countered'
  open.attempt.counterCopper = copper
  say(context, open, 'counter', { coins: formatCopper(copper) })
}

/** What comes of the dice: a deal, for a near miss a counter-offer, else a refusal. */
export function concludeCheck(context: CommandContext, open: OpenAttempt): void {
  const { attempt } = open
  const { counterMargin } = barterState(context).rules
  const missedBy = attempt.quote.dc - (attempt.roll?.total ?? 0)
  if (missedBy <= 0) acceptAttempt(context, open)
  // What is gone meanwhile is worth no counter-offer, and must not keep the result from the DM's list.
  else if (missedBy <= counterMargin && canStillBe(context, attempt)) {
    const { addCopper } = judgeAgain(context, attempt)
    counterAttempt(context, open, Math.max(10, addCopper))
  } else refuseAttempt(context, open, 'refuse')
}

function canStillBe({ before }: CommandContext, { give, ask }: NpcBarterAttempt): boolean {
  return !(goodsFault(before, give, ask) || coinsFault(before, give) || coinsFault(before, ask))
}

/** The same offer as the DM sees it now. */
export function judgeAgain(context: CommandContext, attempt: NpcBarterAttempt): NpcBarterQuote {
  return quoteNpcBarter(context.before, context.actor, attempt, {
    excludeAttemptId: attempt.id,
    ignoreCaps: true,
    ...(attempt.values && { values: attempt.values }),
  })
}

/** Once nothing can move any more, the copies of the goods go on without their pictures. */
export function atRest(attempt: NpcBarterAttempt): NpcBarterAttempt {
  const isOpen = ['queued', 'confirm', 'countered'].includes(attempt.status)
  return isOpen ? attempt : { ...attempt, give: withoutPictures(attempt.give), ask: withoutPictures(attempt.ask) }
}
