import { firstName } from '#model/base/text.ts'
import { formatCopper } from '#model/base/money/money-text.ts'
import { computeFairnessStanding, roundFraction } from '#model/rules/treasure/fairness/standing.ts'
import { useWholeHistory } from '#shell/history/use-history.ts'
import { ArrowLink } from '#shell/links/arrow-link.tsx'
import { fairnessLink } from './fairness-link.ts'
import { useFairnessTable } from './use-fairness-table.ts'

/** Who is furthest behind, in one line; nothing where nobody is. */
export function FairnessSummaryLine() {
  const fairness = useFairnessTable()
  const isWhole = useWholeHistory(false)
  if (!fairness) return null
  if (!isWhole)
    return (
      <p className="small">
        Fairness, campaign to date: <ArrowLink href={fairnessLink()}>Open Fairness to compare</ArrowLink>
      </p>
    )
  const { rows, n } = computeFairnessStanding(fairness.table, fairness.viewer)
  const [last] = rows
  if (n < 2 || !last?.gap || last.gap.num >= 0) return null
  return (
    <p className="small">
      Fairness, campaign to date: {firstName(last.name, rows)} is furthest behind (
      {formatCopper(Math.abs(roundFraction(last.gap)))}). <ArrowLink href={fairnessLink()}>Open Fairness</ArrowLink>
    </p>
  )
}
