/*
 * Turns the state of a barter into the replies a character can choose from. While an offer is
 * being put together, the replies follow from its quote; once it is countered or queued, replies
 * about that attempt take their place. The functions here build plain data: a reply names its act,
 * and whoever shows the list carries it out. A reply that can't be used stays in the list with its
 * reason, so the player sees what stands in the way.
 */
import { formatCampaignMinute } from '#model/base/campaign-time-text.ts'
import { formatCopper } from '#model/base/money/money-text.ts'
import type { NpcBarterAttempt } from '#model/records/npcs/npc-barter-attempt.ts'
import { type BarterReply, barterReply, type PlayerBarterQuote } from '#model/rules/npcs/barter/quote-npc-barter.ts'
import { formatChance, persuasionTag, signedBonus } from './lines.ts'
import type { ServiceAct } from './services/service-act.ts'
import type { Words } from './words.tsx'

export type BarterAct =
  | { do: 'toggle-offer' }
  | { do: 'offer'; reply: BarterReply }
  | { do: 'sweeten'; copper: number }
  | { do: 'answer'; attempt: NpcBarterAttempt; decision: 'accept-counter' | 'decline-counter' | 'cancel' }

/** What choosing a reply does. */
export type ReplyAct = { do: 'barter' | 'leave-barter' | 'farewell' | 'again' } | BarterAct | ServiceAct

/** One thing that a character can say. */
export interface Reply {
  /** What it does, in brackets before the words. */
  tag?: Words
  text: string
  note?: string
  /** The way to another screen. */
  href?: string
  /** Why it can't be said now. */
  disabled?: string
  /** The reply that fits the offer: the one next step. */
  isNext?: true
  /** Shows the chance of success, in thousandths. */
  chance?: number
  /**
   * Missing on replies that are links and on some that are disabled.
   */
  act?: ReplyAct
}

/**
 * The quote can be read only after `status` is narrowed to `ready`; an error carries its message
 * instead.
 */
export type QuoteState =
  | { status: 'idle' | 'loading' }
  | { status: 'ready'; quote: PlayerBarterQuote }
  | { status: 'error'; message: string }

interface BarterState {
  npc: string
  quote: QuoteState
  isEmpty: boolean
  isOfferOpen: boolean
  /** The character's coins, less those that are offered. */
  coinsLeft: number
}

const neverMind: Reply = { text: 'Never mind.', act: { do: 'leave-barter' } }

/** What can be said while goods lie on the counter. */
export function barterReplies(state: BarterState): Reply[] {
  const toggle: Reply = state.isOfferOpen
    ? { tag: 'Hide my offer', text: "Let me think about what I'm offering.", act: { do: 'toggle-offer' } }
    : { tag: 'Show my goods', text: "I've got something you might want…", act: { do: 'toggle-offer' } }
  return [toggle, ...offerReplies(state), neverMind]
}

function offerReplies({ npc, quote: state, isEmpty, coinsLeft }: BarterState): Reply[] {
  // The order of these checks matters: an empty offer is named first, whatever the quote says,
  // then a failed quote, then one that is idle or still loading. Past them the quote is there to
  // read.
  if (isEmpty) return [{ tag: 'Persuasion', text: 'Put something in the offer first.', disabled: 'Empty offer' }]
  if (state.status === 'error') return [{ tag: 'Unavailable', text: state.message, disabled: state.message }]
  if (state.status !== 'ready') return [{ tag: 'Checking the odds…', text: '…', disabled: 'Checking' }]
  const { quote } = state
  const { locked, kind, addCopper } = quote
  // Nothing about it is heard, not even by way of the DM.
  if (locked) {
    return [
      {
        tag: `Locked · until ${formatCampaignMinute(locked.until)}`,
        text: 'Make the same offer again.',
        disabled: `${npc} won't consider this or a worse offer yet. Make it clearly better to try now.`,
      },
    ]
  }
  const replies = [fittingReply(npc, quote)]
  // Sweetening makes sense where a roll or a refusal looms and coins would close the gap. Having
  // exactly `addCopper` left is enough; one copper less disables the reply.
  if (addCopper > 0 && (kind === 'check' || kind === 'refuse')) {
    const coins = formatCopper(addCopper)
    replies.push({
      tag: `Sweeten · add ${coins} · then no roll needed`,
      text: `Fine. I'll add ${coins}.`,
      ...(coinsLeft < addCopper && { disabled: "You don't have that much coin." }),
      act: { do: 'sweeten', copper: addCopper },
    })
  }
  // For kind `dm` the fitting reply already sends the offer to the DM, so a second one would say
  // the same.
  if (kind !== 'dm') {
    replies.push({
      tag: 'DM decides',
      text: 'Let the Dungeon Master judge this deal.',
      note: "Sends the offer to the DM's queue instead of rolling now.",
      act: { do: 'offer', reply: 'dm' },
    })
  }
  return replies
}

/**
 * Has no entry for `auto`, which is handled before the lookup.
 */
const whoDecides = { dm: 'the DM decides', confirm: 'the DM confirms' }
/**
 * With disadvantage the lower die counts, so both must reach the number; with advantage one is
 * enough.
 */
const dice = { normal: 'the die', advantage: 'either die', disadvantage: 'both dice' }

function fittingReply(npc: string, quote: PlayerBarterQuote): Reply {
  const { mode, chance, dc, bonus, need, band, advantage, reasons } = quote
  // The same value picks the words here and travels in the act, so what is said and what is sent
  // can't drift apart.
  const reply = barterReply(quote)
  const act: ReplyAct = { do: 'offer', reply }
  if (reply === 'dm') {
    // Takes the first reason that contains “DM” in capitals and passes over the others; a general
    // phrase stands in when none does.
    const reason = reasons.find((text) => text.includes('DM')) ?? 'the DM values this deal'
    return {
      tag: `DM decides · ${reason}`,
      text: "Here's my offer. Let the Dungeon Master judge it.",
      note: `Odds if the DM asks for a check: ${formatChance(chance)} (DC ${dc}).`,
      isNext: true,
      act,
    }
  }
  if (reply === 'offer') {
    const decided = mode === 'auto' ? `${npc} will accept` : whoDecides[mode]
    return {
      tag: `Offer · no roll needed · ${decided}`,
      text: "Here. Take it, it's a good deal.",
      isNext: true,
      act,
    }
  }
  // Can still be chosen, but is not marked as the next step.
  if (reply === 'too-low') {
    return { tag: `Too low · ${npc} will refuse · no roll`, text: 'Take it or leave it.', act }
  }
  const words =
    band === 'fair' || band === 'generous'
      ? "That's a fair price, and you know it."
      : band === 'close'
        ? "Come now, that's close enough to fair."
        : 'Surely we can come to some arrangement?'
  // A bonus can push the needed number below the die's lowest face; a need of -2 is shown as 1.
  return {
    tag: `${persuasionTag(quote)}${mode === 'dm' ? ' · the DM decides' : ''}`,
    text: words,
    note: `d20 ${signedBonus(bonus)}: you need ${Math.max(1, need)} or higher on ${dice[advantage]}.`,
    chance,
    isNext: true,
    act,
  }
}

/** While an offer waits for an answer, only that can be talked about. */
export function openAttemptReplies(attempt: NpcBarterAttempt | undefined, isOver = false): Reply[] | undefined {
  // A counter-offer is answered by accepting or declining. Once it has lapsed, accepting is no
  // longer offered, and the way to a fresh offer is a decline under other words.
  if (attempt?.status === 'countered') {
    const answer = (decision: 'accept-counter' | 'decline-counter') => ({ do: 'answer', attempt, decision }) as const
    if (isOver)
      return [
        {
          tag: 'Counter-offer lapsed',
          text: 'Then let me make a fresh offer.',
          isNext: true,
          act: answer('decline-counter'),
        },
        farewell,
      ]
    return [
      {
        tag: `Accept counter · you add ${formatCopper(attempt.counterCopper ?? 0)}`,
        text: 'Deal.',
        isNext: true,
        act: answer('accept-counter'),
      },
      {
        tag: 'Decline',
        text: "That's too rich for me.",
        act: answer('decline-counter'),
      },
      farewell,
    ]
  }
  // No attempt, or one in another status, gives undefined rather than an empty list, so the
  // caller's `??` falls through to its ordinary replies.
  if (attempt?.status !== 'queued') return undefined
  return [
    { tag: 'Cancel offer', text: 'Forget I asked.', act: { do: 'answer', attempt, decision: 'cancel' } },
    farewell,
  ]
}

/**
 * Declared after the functions that use it, which works because they read it when called, not
 * while the module loads.
 */
export const farewell: Reply = { text: 'Farewell.', act: { do: 'farewell' } }
