/*
 * Puts a finished plan into a sentence about the shares and, if there is text for it, one about
 * the leftover; the amounts are taken from the plan as they are.
 */
import { formatCopper } from '#model/base/money/money-text.ts'
import { joinNames } from '#model/base/text.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { SplitPlan } from '#model/rules/splits/plan-coin-split.ts'
import { splitLeftoverText } from '#model/rules/splits/split-text.ts'

/** Who gets how much, in a sentence or two. */
export function SplitOutcome({ plan, table }: { plan: SplitPlan; table: CampaignTable }) {
  // A null id, or one without a purse, reads as the party fund.
  const nameOf = (id: string | null) => table.purses.find((purse) => purse.id === id)?.name ?? 'the party fund'
  const leftover = splitLeftoverText(plan, nameOf, 'present')
  return (
    <>
      <p className="font-semibold">
        {joinNames(plan.recipientIds.map(nameOf))} {plan.n === 1 ? 'gets' : 'each get'} {formatCopper(plan.share)}.
      </p>
      {leftover && <p>{leftover}</p>}
    </>
  )
}
