/*
 * Turns a barter attempt into the lines of a conversation log and holds the wording they share. An
 * attempt is told afresh from its present state, so the same offer gains or changes lines as its
 * status moves on. The small formatters write chance, fairness and bonus; the tag beside the
 * player's words is put together from them. Line keys start with the attempt's id, which keeps
 * several attempts apart in one list.
 */
import { formatCopper } from '#model/base/money/money-text.ts'
import { countOf } from '#model/base/text.ts'
import type { NpcBarterAttempt } from '#model/records/npcs/npc-barter-attempt.ts'
import type { ServiceOrder } from '#model/records/places/service-order.ts'
import { type Advantage, chanceLabel } from '#model/rules/npcs/barter/barter-odds.ts'
import { mostRatio } from '#model/rules/npcs/barter/quote-npc-barter.ts'
import { offerSummary } from '#model/rules/npcs/barter/trade-side.ts'
import type { Words } from './words.tsx'

/** What the log of a conversation is made of. Anything else that can be talked about joins with its own lines. */
export type ConversationLine = { key: string } & (
  | { kind: 'npc'; text: string }
  | { kind: 'pc'; text: string; tag?: string }
  /** What nobody says. */
  | { kind: 'note'; text: Words }
  | { kind: 'offer'; who: string; give: string; ask: string }
  | { kind: 'receipt'; gave: string; received: string }
  | { kind: 'roll'; attempt: NpcBarterAttempt }
  | { kind: 'service-receipt'; order: ServiceOrder; payer: string }
  /** A rumour that somebody bought, which others may hear. */
  | { kind: 'rumour'; text: string; told: string; purseId: string }
)

/** What is told of something that was done here, from how it stands now. */
export interface Report {
  id: string
  lines: readonly ConversationLine[]
}

export const advantageLabels: Record<Advantage, string> = {
  normal: 'Normal roll',
  advantage: 'Advantage',
  disadvantage: 'Disadvantage',
}

/**
 * Chances run in thousandths, so 910 reads "~91%". The words are chosen from the exact chance, not
 * from the rounded percentage.
 */
export function formatChance(chance: number): string {
  return `${chanceLabel(chance)} ~${Math.round(chance / 10)}%`
}

/** What the NPC gets for what they give, which no share tells where they give nothing. */
export const formatFairness = ({ ratio }: Pick<NpcBarterAttempt['quote'], 'ratio'>, digits = 1): string =>
  ratio === mostRatio ? 'gift' : `${(ratio / 10).toFixed(digits)}%`

/** "+ 5", or "− 2" with a true minus. */
export function signedBonus(bonus: number): string {
  // Zero counts as positive and gives "+ 0". The sign is written apart from the number, hence the
  // absolute value.
  return `${bonus < 0 ? '\u2212' : '+'} ${Math.abs(bonus)}`
}

/**
 * Just what the tag needs, so that a quote fits as it is and a caller doesn't need a whole
 * attempt.
 */
interface Odds {
  dc: number
  repeat: number
  chance: number
  advantage: Advantage
}

export function persuasionTag({ dc, repeat, chance, advantage }: Odds): string {
  // One repeat gives " (+1 try)"; with none, the tag says nothing of tries.
  const tries = repeat > 0 ? ` (+${countOf(repeat, 'try', 'tries')})` : ''
  return `Persuasion · DC ${dc}${tries} · ${formatChance(chance)} · ${advantageLabels[advantage]}`
}

const spoken = {
  persuade: "Come now, that's a fair price, and you know it.",
  offer: "Here. Take it, it's a good deal.",
  'too-low': 'Take it or leave it.',
  dm: 'Let the Dungeon Master judge this deal.',
}

/**
 * Persuading is the one reply whose tag needs the quote's odds. Whatever is left after the three
 * named replies is the offer that was too low.
 */
function replyTag({ reply, quote }: NpcBarterAttempt): string {
  if (reply === 'persuade') return persuasionTag(quote)
  if (reply === 'offer') return 'Offer · no roll needed'
  return reply === 'dm' ? 'DM decides' : 'Too low · refused without a roll'
}

/** All that was said and done about one offer; while its dice still fall, up to them. */
export function barterAttemptLines(attempt: NpcBarterAttempt, who = 'You', isRolling = false): ConversationLine[] {
  const { id, give, ask, reply, roll, status, counterCopper, settled, dmReason } = attempt
  const lines: ConversationLine[] = [
    { key: `${id}-pc`, kind: 'pc', text: spoken[reply], tag: replyTag(attempt) },
    { key: `${id}-offer`, kind: 'offer', who, give: offerSummary(give), ask: offerSummary(ask) },
  ]
  if (roll) lines.push({ key: `${id}-roll`, kind: 'roll', attempt })
  // Has to stay between the roll and everything below: the attempt may already carry its answer
  // and status, and a line more would give the result away while the dice fall.
  if (isRolling) return lines
  const note = (part: string, text: string) => lines.push({ key: `${id}-${part}`, kind: 'note', text })
  for (const [index, { text }] of attempt.lines.entries()) {
    lines.push({ key: `${id}-line-${index}`, kind: 'npc', text })
    // The note belongs under the first line with the key "counter". A second such line gets none,
    // which also keeps the note's key unique. Without any, findIndex gives -1 and no index
    // matches.
    const isFirst = attempt.lines.findIndex((line) => line.key === 'counter') === index
    if (isFirst && counterCopper !== undefined) {
      const [before, after] = [formatCopper(give.copper), formatCopper(give.copper + counterCopper)]
      note(
        'counter',
        `Counter-offer: your coins ${before} → ${after}, everything else the same. Accepting needs no further roll.`,
      )
    }
  }
  if (status === 'queued') note('queued', "Sent to the DM's queue. The answer appears here.")
  if (status === 'confirm') note('confirm', 'Waiting for the DM to confirm this result. Nothing has moved yet.')
  if (status === 'accepted') {
    // An attempt settled by its own id moved the coins first offered. Settled by anything else, it
    // includes the counter-offer: 250 copper and 210 more are received as 460. Without a
    // counter-offer nothing is added.
    const extra = settled === id ? 0 : (counterCopper ?? 0)
    const gave = offerSummary({ ...give, copper: give.copper + extra })
    lines.push({ key: `${id}-receipt`, kind: 'receipt', gave, received: offerSummary(ask) })
  }
  if (status === 'declined') note('closed', 'No deal. Nothing moved.')
  // A cancelled offer has the DM's reason in place of "Offer cancelled.", so the reason isn't told
  // a second time. In any other status it follows as a line of its own, after "No deal" for
  // instance.
  if (status === 'cancelled') note('closed', `${dmReason ?? 'Offer cancelled.'} Nothing moved.`)
  else if (dmReason) note('reason', `The DM decided: ${dmReason}`)
  return lines
}
