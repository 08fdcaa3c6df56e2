/*
 * Settles how an NPC haggles and what they say while doing it. The NPC's own barter settings come
 * first, then the campaign's rules, and for the wording the table of the stance that results.
 * Speaking a line takes two steps: `npcBarterLine` finds the text with its placeholders, and
 * `fillBarterLine` puts the values in.
 */
import { cutText } from '../../../base/text.ts'
import type { Npc } from '../../../records/npcs/npc.ts'
import type { NpcBarterRules } from '../../../records/npcs/npc-barter-rules.ts'
import type { barterLineKeys, barterModes, barterStances } from '../../../records/npcs/npc-barter-words.ts'

/**
 * Taken from the lists in the records, so a stance or key added there must also get its lines in
 * the table below before this compiles.
 */
export type BarterStance = (typeof barterStances)[number]
export type BarterMode = (typeof barterModes)[number]
export type BarterLineKey = (typeof barterLineKeys)[number]

/** What NPCs say who have no words of their own. */
export const barterLineTables: Record<BarterStance, Record<BarterLineKey, string>> = {
  generous: {
    greet: "Ah, a traveller! Come in out of the wind, love. I'm sure we can help each other.",
    barter: "A trade? Lovely. Show me what you've brought.",
    accept: 'Done, and gladly. Pleasure doing business with you.',
    counter: "Oh, so close. Add {coins} and it's yours, my dear.",
    refuse: "I'd love to, truly, but I can't do it for that.",
    tooLow: "Oh, no, no. That wouldn't keep my shop open.",
    noInterest: "Bless you, but I've no use for {item}.",
    cooldown: "Let's not haggle ourselves sore. Come back after {time}, or bring me something better.",
    dm: "Let me think on that one. I'll send word.",
    bye: 'Safe roads, and come back soon!',
  },
  fair: {
    greet: 'Welcome. What can I do for you?',
    barter: "A trade, then. Let's see what you have.",
    accept: 'Fair enough. We have a deal.',
    counter: 'Close. Add {coins} and we have a deal.',
    refuse: 'No. Not for that.',
    tooLow: "You're not serious. That's not worth my while.",
    noInterest: "I've no use for {item}.",
    cooldown: 'Come back after {time}, or come back with a better offer.',
    dm: "I'll need to think about that. Leave it with me.",
    bye: 'Safe travels.',
  },
  shrewd: {
    greet: 'Mind the stock. You buying, or just looking?',
    barter: 'Trade, is it? Go on. Impress me.',
    accept: "Hm. Fine. Don't tell the others I went this low.",
    counter: "Nearly. Another {coins} and you'll walk out with it.",
    refuse: 'Ha. No.',
    tooLow: 'Is that a joke? Make a real offer or move along.',
    noInterest: '{item}? What would I want with that?',
    cooldown: "Don't waste my time. Not before {time}, and not for less.",
    dm: "That's a bigger matter. I'll think on it.",
    bye: 'Shut the door behind you.',
  },
}

/**
 * The lookups need no more of an NPC than this, so they also work for somebody who isn't a full
 * record.
 */
type Haggler = Pick<Npc, 'barter'>

/**
 * Mode and stance fall back separately: an NPC may have a stance of their own and still follow the
 * rules' mode.
 */
export function npcBarterMode({ barter }: Haggler, rules: NpcBarterRules): BarterMode {
  return barter?.mode ?? rules.mode
}

export function npcBarterStance({ barter }: Haggler, rules: NpcBarterRules): BarterStance {
  return barter?.stance ?? rules.stance
}

/** Whether the rules or the DM answer for an NPC, rather than a player. */
export function npcTradesAlone({ barterAllowed, controllerPurseId }: Npc): boolean {
  // Both must hold: bartering is allowed, and no purse is set as the controller.
  return barterAllowed && controllerPurseId === null
}

/** Why somebody answers no offer by themselves. */
export function noTradeReason({ name, barterAllowed }: Npc): string {
  // Allowed but not alone means that a player controls them, so the text points to the other way
  // to trade.
  return barterAllowed ? `${name} doesn't trade on their own. Use Trading & Barter.` : `${name} doesn't barter.`
}

/**
 * Own lines may cover just some keys. Each missing one comes from the table of the NPC's stance,
 * so a shrewd NPC with only a greeting of their own still refuses with 'Ha. No.'
 */
export function npcBarterLine(npc: Haggler, rules: NpcBarterRules, key: BarterLineKey): string {
  return npc.barter?.lines?.[key] ?? barterLineTables[npcBarterStance(npc, rules)][key]
}

/** What can be named in a line: the rest in braces stays as it was written. */
export interface BarterLineValues {
  coins?: string
  time?: string
  item?: string
  character?: string
}

export function fillBarterLine(text: string, values: BarterLineValues): string {
  // A known placeholder without a value disappears. The text is gone through once, so an item
  // whose name is itself '{time}' isn't filled again, and because a function gives the
  // replacement, a dollar sign in a value has no special meaning.
  const filled = text.replaceAll(
    /\{(coins|time|item|character)\}/g,
    (_, key: keyof BarterLineValues) => values[key] ?? '',
  )
  // Cut after filling, as the values can make the text longer.
  return cutText(filled, 600)
}
