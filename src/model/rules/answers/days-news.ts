import { formatCopper } from '../../base/money/money-text.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'

/** Days that passed, as a player reads of them. */
interface DaysNews {
  id: string
  days: number
  fromDay: number
  /** What they brought and cost, and what was finished or arrived. */
  lines: string[]
}

/** What the latest days brought a player, out of the player's own copy. */
export function daysNews({ journal }: Pick<CampaignTable, 'journal'>): DaysNews[] {
  return (journal.finance?.downtime ?? []).flatMap(({ id, appliedAt, days, fromDay, brought }) => {
    if (appliedAt === undefined || !brought) return []
    const money = brought.ledger
      .filter(({ copper }) => copper !== 0)
      .map(
        ({ summary, copper }) =>
          `${summary.replace(/\.$/, '')}: ${copper < 0 ? '−' : '+'}${formatCopper(Math.abs(copper))}`,
      )
    const happened = brought.events.map(({ summary }) => summary.replace('; aboard characters and cargo retained', ''))
    return [{ id, days, fromDay, lines: [...happened, ...money] }]
  })
}
