/*
 * Checks an award of XP or milestones and works out what it does to each chosen character, without
 * writing to the table itself. Input passes through planXpAward, which resolves the ids to purses,
 * takes the shared figures from splitXp when the rule is a split, and returns one share per
 * character in the order chosen. The finished plan is all that xpAwardSummary needs for its line
 * of text. A refusal for one character refuses the whole award, so no partial plan comes out.
 */
import { formatCount } from '../../base/money/money-text.ts'
import { must, refuse } from '../../base/refusal.ts'
import { countOf, joinNames } from '../../base/text.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import type { ActivityEvent } from '../../records/journal/activity-event.ts'
import { maxXpAward } from '../../records/encounters/encounter-xp-request.ts'
import { isNpcCharacter } from '../party/character-placement.ts'
import { splitRecipientProblem } from '../splits/plan-coin-split.ts'
import { awardSheet } from './character-sheet-view.ts'
import { characterXp, highestLevel, maxLegacyExperience, readyLevel } from './experience.ts'

interface XpAwardInput {
  unit: 'xp' | 'milestone'
  /** Everyone gets the amount, or it is shared. */
  rule: 'each' | 'split'
  amount: number
  purseIds: readonly string[]
  remainderTo?: string | null
}

export interface XpShare {
  purseId: string
  name: string
  gain: number
  /**
   * Both figures follow the unit: XP totals for an XP award, levels for a milestone award.
   */
  before: number
  after: number
  /**
   * The level on the sheet now; the award itself doesn't raise it.
   */
  level: number
  /** The level that the character may rise to afterwards. */
  ready: number | null
}

export interface XpAwardPlan extends Omit<XpAwardInput, 'purseIds'> {
  shares: XpShare[]
  remainder: number
  /**
   * Null beside a remainder above 0 means that the rest stays unawarded.
   */
  remainderTo: string | null
  npc: boolean
}

/** Who gains what; the form shows it and the command writes it. */
export function planXpAward(table: CampaignTable, input: XpAwardInput): XpAwardPlan {
  const { unit, rule, amount, purseIds } = input
  must(
    Number.isSafeInteger(amount) && amount >= 1 && amount <= maxXpAward,
    `Enter a whole number from 1 to ${formatCount(maxXpAward)}.`,
  )
  // Milestones can't be split; the check above has already ruled out anything below 1.
  must(unit === 'xp' || (rule === 'each' && amount <= 19), 'Give 1 to 19 milestones to each chosen character.')
  must(purseIds.length > 0, 'Choose at least one character.')
  must(purseIds.length <= 20, 'Choose at most 20 characters.')
  must(new Set(purseIds).size === purseIds.length, 'Choose each character once.')
  const purses = purseIds.map((id) => {
    const purse = table.purses.find((candidate) => candidate.id === id)
    const problem = splitRecipientProblem(table, purse, 'dm')
    // The problem text is worded for coin splits, so its phrase is swapped for one that fits XP.
    return purse && !problem ? purse : refuse((problem ?? '').replace('split recipients', 'XP recipients'))
  })

  // With 'each' nothing is left over, so a remainderTo in the input is dropped.
  const { base, remainder, remainderTo } =
    rule === 'split' ? splitXp(amount, input) : { base: amount, remainder: 0, remainderTo: null }
  const shares = purses.map((purse): XpShare => {
    const sheet = awardSheet(table, purse)
    const { id: purseId, name } = purse
    if (unit === 'milestone') {
      // A milestone level that is absent or behind the sheet's level doesn't count: level 5 with
      // milestone level 3 starts from 5.
      const before = Math.max(sheet.milestoneLevel ?? sheet.level, sheet.level)
      // The cap can make the rise smaller than the gain, which stays the full amount.
      const after = Math.min(highestLevel, before + amount)
      const ready = readyLevel({ ...sheet, milestoneLevel: after })
      return { purseId, name, gain: amount, before, after, level: sheet.level, ready }
    }
    const gain = base + (purseId === remainderTo ? remainder : 0)
    const before = characterXp(table, purse)
    const after = before + gain
    must(after <= maxLegacyExperience, `${name} can't hold more than ${formatCount(maxLegacyExperience)} XP.`)
    return { purseId, name, gain, before, after, level: sheet.level, ready: readyLevel({ ...sheet, xp: after }) }
  })
  return {
    unit,
    rule,
    amount,
    shares,
    remainder,
    remainderTo,
    npc: purses.some((purse) => isNpcCharacter(table, purse)),
  }
}

/** Everybody's equal share of a total, and who gets what is left over, if anybody does. */
export function splitXp(total: number, chosen: Pick<XpAwardInput, 'purseIds' | 'remainderTo'>) {
  const { purseIds } = chosen
  // Needs at least one id, which planXpAward has checked before. 100 among 3 gives a base of 33
  // and a remainder of 1.
  const base = Math.floor(total / purseIds.length)
  const remainder = total - base * purseIds.length
  // A total that divides evenly clears the chosen recipient.
  const remainderTo = remainder > 0 ? (chosen.remainderTo ?? null) : null
  must(
    remainderTo === null || purseIds.includes(remainderTo),
    'Give the remainder to one of the chosen characters, or keep it unawarded.',
  )
  // 2 among 3 gives a base of 0, so it passes only if somebody takes the remainder of 2; the
  // others then gain 0.
  must(
    base > 0 || remainderTo !== null,
    'That total is too small to split among them. Award more or choose who gets it.',
  )
  return { base, remainder, remainderTo }
}

/** Whether an entry of the history tells of an award that the DM has taken back since: nobody has anything of it. */
export const isTakenBack = ({ award }: Pick<ActivityEvent, 'award'>) => award?.gains.length === 0

/** The award as the campaign's history tells it; a long one names nobody. */
export function xpAwardSummary(plan: XpAwardPlan, reason?: string): string {
  const { unit, rule, amount, shares, remainder, remainderTo } = plan
  const why = reason ? ` (${reason})` : ''
  const names = joinNames(shares.map((share) => share.name))
  const kept = remainder > 0 && remainderTo === null ? `; ${formatCount(remainder)} XP not awarded` : ''
  if (unit === 'milestone') {
    const count = amount === 1 ? 'a milestone' : `${amount} milestones`
    return shortOr(
      `Milestone award${why}: ${count} to ${names}`,
      `Milestone award${why}: ${amount} to each of ${countOf(shares.length, 'character')}`,
    )
  }
  const gains = joinNames(shares.map((share) => `${share.name} ${formatCount(share.gain)}`))
  // Adds up the gains instead of using the amount, since an unawarded remainder isn't part of
  // them: 100 among 3 can come to 99.
  const sum = shares.reduce((total, share) => total + share.gain, 0)
  return shortOr(
    rule === 'each'
      ? `XP award${why}: ${formatCount(amount)} XP each to ${names}`
      : `XP award${why}: ${formatCount(amount)} XP split among ${shares.length}: ${gains}${kept}`,
    `XP award${why}: ${formatCount(sum)} XP to ${countOf(shares.length, 'character')}${kept}`,
  )
}

/**
 * Exactly 500 characters still pass; the short text isn't measured.
 */
function shortOr(text: string, short: string): string {
  return text.length > 500 ? short : text
}
