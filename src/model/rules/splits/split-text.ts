/*
 * Puts into words where the leftover of a split goes, by the reason that placeRemainder gave. One
 * function speaks of the purse by name, in the past or the present; the other speaks from within
 * the purse that kept the coins. Both give an empty text when nothing is left over, so callers can
 * drop it.
 */
import { formatCopper } from '../../base/money/money-text.ts'
import type { RemainderRule } from '../../records/journal/coin-split.ts'
import type { SplitPlan } from './plan-coin-split.ts'

/**
 * The record type demands a label for each rule, so a new rule won't compile without one.
 */
const ruleLabels: Readonly<Record<RemainderRule, string>> = {
  'party-fund': 'party fund',
  source: 'stays in source',
  recipient: 'chosen recipient',
  rotate: 'rotation',
}

export function leftoverRuleLabel(rule: RemainderRule): string {
  return ruleLabels[rule]
}

type Leftover = Pick<SplitPlan, 'remainder' | 'remainderTo' | 'reason'>

/**
 * Each pair is staying first, going second; splitLeftoverText takes them apart by position.
 */
const verbs = { past: ['stayed', 'went'], present: ['stays', 'goes'] } as const

/** Where a leftover went, told to everybody, or where it goes once the split is made; empty when there is none. */
export function splitLeftoverText(
  { remainder, remainderTo, reason }: Leftover,
  nameOf: (purseId: string) => string,
  tense: keyof typeof verbs = 'past',
): string {
  if (remainder === 0 || remainderTo === null) return ''
  const [stayed, went] = verbs[tense]
  const rest = `${formatCopper(remainder)} left over`
  const name = nameOf(remainderTo)
  // The reason decides, not the rule: under the party fund rule the coins may still end up with
  // the source or a recipient, and the text then explains that there is no fund.
  switch (reason) {
    case 'source-is-fund':
      return `The ${rest} ${stayed} in ${name} (party fund).`
    case 'no-fund-source':
      return `This campaign has no party fund, so the ${rest} ${stayed} with ${name}.`
    case 'no-fund-recipient':
      return `This campaign has no party fund, so the ${rest} ${went} to ${name}.`
    case 'source':
      return `The ${rest} ${stayed} in ${name}.`
    case 'party-fund':
      return `The ${rest} ${went} to ${name} (party fund).`
    case 'recipient':
      return `The ${rest} ${went} to ${name} (chosen recipient).`
    case 'rotate':
      return `The ${rest} ${went} to ${name} (rotation).`
    // Reached by 'none', which comes with no leftover and so has already returned above.
    default:
      return ''
  }
}

/** The same for a leftover that never left the purse it came from, as that purse's own ledger line tells it. */
export function leftoverStayedText({ remainder, reason }: Leftover): string {
  if (remainder === 0) return ''
  if (reason === 'no-fund-source')
    return `This campaign has no party fund, so the ${formatCopper(remainder)} left over stayed here.`
  // Rotation or a choice can fall on the paying purse itself, so these reasons occur here too.
  // Reasons not listed get no addition in brackets.
  const because = { 'source-is-fund': ' (party fund)', rotate: ' (rotation)', recipient: ' (chosen recipient)' }
  const why = reason in because ? because[reason as keyof typeof because] : ''
  return `The ${formatCopper(remainder)} left over stayed here${why}.`
}
