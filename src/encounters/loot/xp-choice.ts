/*
 * Turns the experience fields, whose numbers are held as typed text, into a request and a plan of
 * who gains what, or into one problem to show. A suggestion fills the fields first. Reading them
 * then checks the choice, builds the request, and plans the split from it, stopping at the first
 * problem.
 */
import { readNumber } from '#model/base/money/read-number.ts'
import { formatCount } from '#model/base/money/money-text.ts'
import { attempt } from '#model/base/refusal.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { Encounter } from '#model/records/encounters/encounter.ts'
import { type EncounterXpRequest, maxXpAward } from '#model/records/encounters/encounter-xp-request.ts'
import {
  encounterReason,
  encounterXp,
  type EncounterXpSplit,
  planEncounterXpSplit,
} from '#model/rules/encounters/encounter-xp.ts'
import { usualRecipients } from '#model/rules/splits/plan-coin-split.ts'

/**
 * Applies to the reason after trimming, so spaces around it don't count.
 */
export const longestReason = 120

/** What the DM chose of an encounter's experience, as it stands in the fields. */
export interface XpChoice {
  unit: 'xp' | 'milestone' | 'none'
  purseIds: readonly string[]
  /**
   * Used for an even split only; with own shares, the total is their sum.
   */
  total: string
  /** Each one's own share, by character; null for an even split. */
  shares: Readonly<Record<string, string>> | null
  /**
   * Sent only if this character is among the chosen ones.
   */
  remainderTo: string
  reason: string
}

/** What is suggested, until the DM chooses something else. */
export function suggestedXpChoice(
  table: CampaignTable,
  { combatants, name }: Pick<Encounter, 'combatants' | 'name'>,
  mode: 'xp' | 'milestone',
): XpChoice {
  // A total of 0 leaves the field blank and suggests giving nothing, as milestone mode does. The
  // cut to 20 recipients matches the limit that requestOf checks.
  const { total } = encounterXp(combatants)
  return {
    unit: mode === 'milestone' || total === 0 ? 'none' : 'xp',
    purseIds: usualRecipients(table, 'dm').slice(0, 20),
    total: total > 0 ? String(total) : '',
    shares: null,
    remainderTo: '',
    reason: encounterReason({}, name),
  }
}

/** What is sent, with who gains what; or what is wrong with it. Neither where nothing is given. */
interface ReadXpChoice {
  input?: EncounterXpRequest
  plan?: EncounterXpSplit
  problem: string
}

export function readXpChoice(choice: XpChoice): ReadXpChoice {
  if (choice.unit === 'none') return { problem: '' }
  const input = requestOf(choice)
  if (typeof input === 'string') return { problem: input }
  // A string here is the refusal's text and becomes the problem; anything else is the finished
  // plan.
  const plan = attempt(() => planEncounterXpSplit(input))
  return typeof plan === 'string' ? { problem: plan } : { input, plan, problem: '' }
}

/**
 * Unreadable text becomes NaN, which fails every comparison, so callers must test that a number is
 * in range, not that it is out of range.
 */
export const xpIn = (text: string): number => readNumber(text).number ?? Number.NaN

function requestOf({ unit, total, shares, remainderTo, ...choice }: XpChoice): EncounterXpRequest | string {
  const purseIds = [...choice.purseIds]
  const reason = choice.reason.trim()
  if (purseIds.length === 0) return 'Choose at least one character.'
  if (purseIds.length > 20) return 'Choose at most 20 characters.'
  if (reason.length > longestReason) return `Keep the reason players see to ${longestReason} characters.`
  if (unit === 'milestone') return { unit, purseIds, reason }
  if (shares) {
    // A blank or absent share counts as 0: with 50, blank and 25 the gains are 50, 0 and 25, and
    // the total is 75.
    const gains = purseIds.map((id) => xpIn(shares[id]?.trim() || '0'))
    if (!gains.every((gain) => gain <= maxXpAward)) return 'Enter each share as a whole number of XP.'
    const sum = gains.reduce((all, gain) => all + gain, 0)
    if (sum < 1 || sum > maxXpAward) return `Give from 1 to ${formatCount(maxXpAward)} XP in all.`
    return { unit: 'xp', purseIds, total: sum, shares: gains, reason }
  }
  const amount = xpIn(total)
  // Negated as a whole so that NaN is refused too; amount < 1 || amount > maxXpAward would let it
  // through.
  if (!(amount >= 1 && amount <= maxXpAward))
    return `Enter the total XP, a whole number from 1 to ${formatCount(maxXpAward)}.`
  return { unit: 'xp', purseIds, total: amount, reason, ...(purseIds.includes(remainderTo) && { remainderTo }) }
}
