import { formatCopper } from '../../base/money/money-text.ts'
import type { RecapSource } from './recap-source.ts'

const approved = /^(?:Lesson approved|Service request approved|Service order collected): /

/** What went on between the adventures, and what it cost. */
export function recapDowntimeLines({ viewer, lines, events, isFund }: RecapSource): string[] {
  const isParty = viewer.kind === 'party'
  const summaries = events.map(({ summary }) => summary)
  const services = summaries.filter((summary) => approved.test(summary))
  const told = isParty ? countText(services.length) : services.map((summary) => `${summary.replace(/\.$/, '')}.`)

  let received = 0
  let paid = 0
  for (const { summary, copper, transactionType, purseId } of lines) {
    if (!summary.startsWith('Finance: ') || transactionType === 'transfer' || (isParty && !isFund(purseId))) continue
    if (copper > 0) received += copper
    else paid -= copper
  }
  const sums = [received > 0 && `received ${formatCopper(received)}`, paid > 0 && `paid ${formatCopper(paid)}`]
  const finances = sums.filter(Boolean).join(', ')
  return [
    ...(summaries.some((summary) => summary.startsWith('Applied approved downtime'))
      ? ['Downtime approved and applied.']
      : []),
    ...told,
    ...(finances ? [`Downtime finances: ${finances}.`] : []),
  ]
}

const countText = (count: number) =>
  count > 0 ? [`${count} ${count === 1 ? 'service' : 'services'} approved or collected.`] : []
