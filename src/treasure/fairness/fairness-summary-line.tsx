/*
 * Sums up the campaign's fairness in one line with a link to the full section. It draws nothing
 * before the table is there, an invitation to compare while the history isn't whole, and after
 * that the name of whoever is furthest behind.
 */
import { formatCopper } from '#model/base/money/money-text.ts'
import { computeFairnessStanding, furthestBehind } from '#model/rules/treasure/fairness/standing.ts'
import { useWholeHistory } from '#shell/history/use-history.ts'
import { ArrowLink } from '#shell/links/arrow-link.tsx'
import { fairnessLink } from './fairness-link.ts'
import { useFairnessTable } from './use-fairness-table.ts'

/** Who is furthest behind, in one line; nothing where nobody is. */
export function FairnessSummaryLine() {
  const fairness = useFairnessTable()
  const isWhole = useWholeHistory(false)
  if (!fairness) return null
  // Part of the history could point at the wrong character, so no name is given until it is whole.
  if (!isWhole)
    return (
      <p className="small">
        Fairness, campaign to date: <ArrowLink href={fairnessLink()}>Open Fairness to compare</ArrowLink>
      </p>
    )
  const last = furthestBehind(computeFairnessStanding(fairness.table, fairness.viewer))
  if (!last) return null
  return (
    <p className="small">
      Fairness, campaign to date: {last.names} {last.isOne ? 'is' : 'are'} furthest behind ({formatCopper(last.copper)}
      {!last.isOne && ' each'}). <ArrowLink href={fairnessLink()}>Open Fairness</ArrowLink>
    </p>
  )
}
