/*
 * Tells one reader of a session's downtime: days passed, services approved and money received or
 * paid. Periods applied before the session bring the ledger lines stored with them, while the
 * session's own come from the source, and both feed one pair of totals. The party draft gets a
 * number of services where others read each summary.
 */
import { formatCopper } from '../../base/money/money-text.ts'
import { countOf } from '../../base/text.ts'
import { readWorld } from '../../records/world/world-state.ts'
import { minutesOfDay } from '../../rules/finance/campaign-minute.ts'
import { daysOfSession } from '../../rules/finance/passed-days.ts'
import type { RecapSource } from './recap-source.ts'

const approved = /^(?:Lesson approved|Service request approved|Service order collected): /

/** What went on between the adventures, and what it cost. */
export function recapDowntimeLines(source: RecapSource): string[] {
  const { viewer, session, journal, lines, events, counts, isFund } = source
  const isParty = viewer.kind === 'party'
  const summaries = events.map(({ summary }) => summary)
  const services = summaries.filter((summary) => approved.test(summary))
  const told = isParty ? countText(services.length) : services.map((summary) => `${summary.replace(/\.$/, '')}.`)

  let received = 0
  let paid = 0
  const { before, during } = daysOfSession(journal, session)
  // What passed as the evening began is among its own lines.
  const earlier = before.flatMap(({ appliedAt, brought }) =>
    appliedAt === session.startedAt ? [] : (brought?.ledger ?? []).filter(({ purseId }) => counts(purseId)),
  )
  for (const { copper, transactionType, purseId } of [
    ...earlier,
    ...lines.filter(({ summary }) => summary.startsWith('Finance: ')),
  ]) {
    // A transfer only moves coins between purses, so it is neither income nor cost. The party
    // draft sums fund money alone.
    if (transactionType === 'transfer' || (isParty && !isFund(purseId))) continue
    if (copper > 0) received += copper
    else paid -= copper
  }
  // A total of 0 leaves false here, which the filter below drops.
  const sums = [received > 0 && `received ${formatCopper(received)}`, paid > 0 && `paid ${formatCopper(paid)}`]
  const finances = sums.filter(Boolean).join(', ')
  // A rest counts as a day only if it runs past midnight: 8 hours from minute 1200 end at 1200 +
  // 480 = 1680, which is 1 full day of 1440.
  const nights = readWorld(journal.world)
    .timeHistory.filter(({ sessionId }) => sessionId === session.id)
    .map(({ fromMinute, hours }) => ({ days: Math.floor((fromMinute + hours * 60) / minutesOfDay) }))
  const passed = (periods: readonly { days: number }[], when: string) => {
    const days = periods.reduce((sum, period) => sum + period.days, 0)
    return days > 0 ? [`${countOf(days, 'day')} passed ${when} the session.`] : []
  }
  return [
    ...passed(before, 'before'),
    ...passed([...during, ...nights], 'during'),
    ...(summaries.some((summary) => summary.startsWith('Applied approved downtime'))
      ? ['Downtime approved and applied.']
      : []),
    ...told,
    ...(finances ? [`Downtime finances: ${finances}.`] : []),
  ]
}

const countText = (count: number) => (count > 0 ? [`${countOf(count, 'service')} approved or collected.`] : [])
