/*
 * Works its rows out from the finance rules instead of filtering records by status. A row lasts as
 * long as `schedulePauseNow` gives a reason, and an id that has left the queue is 'resolved',
 * never approved or denied.
 */
import { removedPurse } from '../../records/characters/purse.ts'
import { formatCopper } from '../../base/money/money-text.ts'
import { schedulePauseNow } from '../estates/operating-readiness.ts'
import { purseName, type ReviewRule } from './review-rule.ts'

/** An income or expense that stands still since what it lives on was sold or given away. Tenancies tell it themselves. */
export const pausedScheduleReview: ReviewRule<'schedule'> = {
  kind: 'schedule',
  type: 'downtime',
  waiting: (table) =>
    (table.journal.finance?.rules ?? []).flatMap((rule) => {
      // Inactive rules and those with an estate operation count as not paused, without asking.
      const pause = rule.active && !rule.estateOperation ? schedulePauseNow(table, rule) : undefined
      // `flatMap` drops the empty array, so such a rule leaves no row.
      if (pause === undefined) return []
      const { id, name, kind, copper, purseId } = rule
      return {
        key: `schedule:${id}`,
        kind: 'schedule',
        type: 'downtime',
        id,
        who: purseName(table, purseId, removedPurse),
        what: `${kind === 'income' ? 'Income' : 'Expense'} paused: ${name}, ${formatCopper(copper)}: ${pause}`,
        about: `Schedule: ${name}`,
        count: 1,
      }
    }),
  outcome: () => 'resolved',
  link: ({ id }) => `/features/financial#schedule-${encodeURIComponent(id)}`,
}
