/*
 * Works out what an encounter is worth in experience and turns a request to hand it out into a
 * plan for the characters' sheets. The suggestion takes the enemies' own figures or, failing
 * these, their challenge ratings. An award is parsed, checked against how the campaign levels,
 * split into gains, and then planned through planXpAward. The functions return plans, texts or
 * reduced awards and store nothing themselves.
 */
import { findById } from '../../base/index-of-id.ts'
import { formatCount } from '../../base/money/money-text.ts'
import { must, parseOrRefuse } from '../../base/refusal.ts'
import { originalName } from '../../base/tell-apart.ts'
import { countOf, cutText } from '../../base/text.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import { type Combatant, isFoe } from '../../records/encounters/combatant.ts'
import {
  type EncounterXpRequest,
  encounterXpRequestSchema,
  maxXpAward,
} from '../../records/encounters/encounter-xp-request.ts'
import type { EncounterAward, XpAwardReceipt } from '../../records/encounters/kept-encounter.ts'
import { campaignXpMode } from '../characters/experience.ts'
import { isTakenBack, planXpAward, splitXp, type XpAwardPlan, type XpShare } from '../characters/plan-xp-award.ts'

/** What a creature is worth by its challenge rating, from 1 on. */
const xpByRating = [
  200, 450, 700, 1100, 1800, 2300, 2900, 3900, 5000, 5900, 7200, 8400, 10_000, 11_500, 13_000, 15_000, 18_000, 20_000,
  22_000, 25_000, 33_000, 41_000, 50_000, 62_000, 75_000, 90_000, 105_000, 120_000, 135_000, 155_000,
]
/**
 * These fractions are exact in binary, so a lookup by the plain number finds them.
 */
const xpBySmallRating = new Map([
  [0, 0],
  [0.125, 25],
  [0.25, 50],
  [0.5, 100],
])

/**
 * Rating 5 reads index 4, which is 1800. Ratings such as 2.5, or any above 30, hit no entry and
 * give null.
 */
function xpForChallengeRating(rating: number): number | null {
  return xpBySmallRating.get(rating) ?? xpByRating[rating - 1] ?? null
}

/** Another challenge rating, with its experience, unless the creature has a figure of its own. */
export function withRating({ cr: was, xp }: Pick<Combatant, 'cr' | 'xp'>, cr: number): Pick<Combatant, 'cr' | 'xp'> {
  // A figure counts as the creature's own if it differs from that of the old rating: 350 at rating
  // 1 stays, while 200 gives way to the new rating's figure. This has to compare with the old
  // rating, not the new one.
  const isOwn = xp > 0 && xp !== xpForChallengeRating(was)
  return { cr, xp: isOwn ? xp : (xpForChallengeRating(cr) ?? 0) }
}

interface EnemyXp {
  id: string
  name: string
  xp: number
  /** Their own figure, or that of their challenge rating. */
  from: 'xp' | 'cr' | 'none'
}

/** What the enemies of an encounter are worth: the award that is suggested. */
export function encounterXp(combatants: readonly Combatant[]): { total: number; rows: EnemyXp[] } {
  const rows = combatants.filter(isFoe).map(({ id, name, xp, cr }): EnemyXp => {
    if (Number.isSafeInteger(xp) && xp > 0) return { id, name, xp, from: 'xp' }
    const rated = xpForChallengeRating(cr) ?? 0
    return { id, name, xp: rated, from: rated > 0 ? 'cr' : 'none' }
  })
  // The cap applies to the total alone, so the rows can add up to more.
  return {
    total: Math.min(
      maxXpAward,
      rows.reduce((sum, { xp }) => sum + xp, 0),
    ),
    rows,
  }
}

/** The entry of the history that tells of an encounter's experience. */
export const xpEventId = (receiptId: string) => `${receiptId}-event-0`

/** What an encounter handed out, without experience that the DM has taken back since: that may be given anew. */
export function standingAward({ journal }: Pick<CampaignTable, 'journal'>, award: EncounterAward): EncounterAward {
  // Loot stays in the award either way; what can fall away is the experience, when its event is
  // marked as taken back or its id is on the journal's list.
  const { xp, ...loot } = award
  if (!xp) return award
  const eventId = xpEventId(xp.id)
  const told = findById(journal.events, eventId)
  return (told && isTakenBack(told)) || journal.takenBackAwards?.includes(eventId) ? loot : award
}

/** What players read as the reason of an award. */
export function encounterReason({ reason }: { reason?: string | undefined }, encounterName: string): string {
  // No reason at all falls back on the encounter's name, but one that is blank after trimming
  // becomes “Encounter”.
  if (reason === undefined) return cutText(originalName(encounterName), 120)
  return cutText(reason.trim(), 120) || 'Encounter'
}

export interface EncounterXpSplit {
  shares: { purseId: string; gain: number }[]
  remainder: number
  remainderTo: string | null
}

/** Who gains what, as far as it can be told without the campaign. */
export function planEncounterXpSplit(request: EncounterXpRequest): EncounterXpSplit {
  const { unit, purseIds } = request
  must(purseIds.length > 0, 'Choose at least one character.')
  // Shares keep the order of purseIds, which lets planEncounterXpAward match them by index.
  const gaining = (gain: (purseId: string, index: number) => number) =>
    purseIds.map((purseId, index) => ({ purseId, gain: gain(purseId, index) }))
  if (unit === 'milestone') return { shares: gaining(() => 1), remainder: 0, remainderTo: null }

  const { total, shares, remainderTo: chosen = null } = request
  if (shares) {
    must(shares.length === purseIds.length, 'Enter a share for each chosen character.')
    // Own shares must match the total exactly; since the sum must also reach 1, a total of 0 can't
    // pass with shares that are all 0.
    const sum = shares.reduce((all, share) => all + share, 0)
    must(sum === total, 'The shares must add up to the total.')
    must(sum >= 1, 'Give at least 1 XP.')
    must(chosen === null, 'Your own shares have no remainder.')
    return { shares: gaining((_, index) => shares[index] ?? 0), remainder: 0, remainderTo: null }
  }
  const { base, remainder, remainderTo } = splitXp(total, { purseIds, remainderTo: chosen })
  // With a base of 33 and a remainder of 1, the chosen character gains 34 and the others 33.
  return { shares: gaining((id) => base + (id === remainderTo ? remainder : 0)), remainder, remainderTo }
}

/** What the award does to each character's sheet. */
export function planEncounterXpAward(table: CampaignTable, given: EncounterXpRequest): XpAwardPlan {
  const request = parseOrRefuse(encounterXpRequestSchema, given)
  const { unit, purseIds } = request
  must(
    unit === 'milestone' || campaignXpMode(table) === 'xp',
    'This party levels by milestones. Mark a milestone instead of awarding XP.',
  )
  const { remainderTo, shares } = planEncounterXpSplit(request)
  if (unit === 'milestone') return planXpAward(table, { unit, rule: 'each', amount: 1, purseIds })
  const { total: amount } = request
  if (!request.shares) return planXpAward(table, { unit, rule: 'split', amount, purseIds, remainderTo })
  const each = (gain: number, ids: readonly string[]) =>
    planXpAward(table, { unit, rule: 'each', amount: gain, purseIds: ids })
  // A trial plan of 1 XP for everybody supplies the fields and one share per character; its gains
  // are then replaced. Whoever gains something is planned again alone with the real amount, and a
  // share of 0 keeps the sheet where it was.
  const plan = each(1, purseIds)
  return {
    ...plan,
    rule: 'split',
    amount,
    shares: plan.shares.flatMap((share, index): XpShare[] => {
      const { gain = 0 } = shares[index] ?? {}
      return gain > 0 ? each(gain, [share.purseId]).shares : [{ ...share, gain, after: share.before, ready: null }]
    }),
  }
}

export function duplicateXpMessage({ unit, total, shares }: XpAwardReceipt): string {
  const given =
    unit === 'xp'
      ? `XP was already awarded: ${formatCount(total)} XP.`
      : `A milestone was already marked for ${countOf(shares.length, 'character')}.`
  return `${given} Nothing more was given.`
}
