import { formatCopper } from '../../base/money/money-text.ts'
import { countOf } from '../../base/text.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import type { ActivityEvent } from '../../records/journal/activity-event.ts'
import type { PlaySession } from '../../records/journal/play-session.ts'
import type { LedgerLine } from '../../records/ledger/ledger-line.ts'
import { readWorld } from '../../records/world/world-state.ts'
import { minutesOfDay } from '../../rules/finance/campaign-minute.ts'
import { daysOfSession } from '../../rules/finance/passed-days.ts'
import { recapLootLines } from './loot-lines.ts'
import { type RecapSource, recapSource, type RecapViewer } from './recap-source.ts'
import { recapTradeLines } from './trade-lines.ts'

const recapSectionTitles = {
  loot: 'Loot and coin awarded',
  claims: 'Claims resolved',
  trade: 'Purchases and sales',
  travel: 'Travel',
  downtime: 'Downtime and services',
} as const

type SectionKey = keyof typeof recapSectionTitles

interface RecapSection {
  key: SectionKey
  title: string
  lines: string[]
}

export interface SessionRecap {
  sessionId: string
  name: string
  sections: RecapSection[]
}

/** In the order in which they are read; what the loot tells of is marked as used, so that trade doesn't repeat it. */
const builders: Record<SectionKey, (source: RecapSource) => string[]> = {
  loot: recapLootLines,
  claims: recapClaimLines,
  trade: recapTradeLines,
  travel: recapTravelLines,
  downtime: recapDowntimeLines,
}

/**
 * What happened to money and goods in one session, as its reader may know it. `since` has what was booked after an archived
 * one: some of it may take back what stands there.
 */
export function buildSessionRecap(
  table: CampaignTable,
  session: PlaySession,
  viewer: RecapViewer,
  since: readonly LedgerLine[] = [],
): SessionRecap {
  const source = recapSource(table, session, viewer, since)
  const sections = (Object.keys(builders) as SectionKey[]).flatMap((key) => {
    const lines = linesOrNone(() => builders[key](source))
    return lines.length > 0 ? [{ key, title: recapSectionTitles[key], lines }] : []
  })
  return { sessionId: session.id, name: session.name, sections }
}

/** Who got what out of the treasure pool. */
function recapClaimLines({ events, counts, nameOf }: RecapSource): string[] {
  return events.flatMap(({ lootResolution }) => {
    const awards = (lootResolution?.lots ?? []).flatMap(({ name, awards: given }) =>
      given
        .filter(({ purseId }) => counts(purseId))
        .map(({ purseId, quantity }) => `${name} × ${quantity} to ${nameOf(purseId)}`),
    )
    return awards.length > 0 ? [`Treasure pool: ${awards.join(', ')}.`] : []
  })
}

/** Archived campaigns can hold what this version can't make sense of: the rest of their recap is still worth reading. */
function linesOrNone(build: () => string[]): string[] {
  try {
    return build()
  } catch {
    return []
  }
}

/** The campaign that a recap is built from: players' recaps start from what they may see. */
export function buildRecapSafely(
  table: CampaignTable,
  isDm: boolean,
  viewFor: (table: CampaignTable) => CampaignTable,
): { source: CampaignTable } | { error: string } {
  if (isDm) return { source: table }
  try {
    return { source: viewFor(table) }
  } catch {
    return { error: 'The recap could not be built.' }
  }
}

/** Who set out, who arrived, and where the party is now. */
function recapTravelLines(source: RecapSource): string[] {
  return source.events.flatMap((event) => travelLine(event, source) ?? [])
}

function travelLine({ summary, propertyId }: ActivityEvent, { table, journal }: RecapSource): string | undefined {
  const departed = /^(|.*: )Departed: (.+) · [\d.]+% of the route/s.exec(summary)
  if (departed) return `${departed[1]}Set out: ${departed[2]}.`
  const travelled = /^(|.*: )Travelled: (.+) · [\d.]+% of the route · arrived/s.exec(summary)
  if (travelled) return `${travelled[1]}Arrived: ${travelled[2]}.`
  const moved = /^Party location: (.+?)( \(journey arrived\))?$/s.exec(summary)
  if (moved) return moved[2] ? `The party moved in at ${moved[1]}.` : `The party went to ${moved[1]}.`
  if (/^The party (?:split into|regrouped at) /.test(summary)) return summary
  if (/^Voyage (?:approved|active)/.test(summary))
    return `${table.holdings.find(({ id }) => id === propertyId)?.name ?? 'A ship'} set sail.`
  const landed = /^(.+) arrived at (.+); aboard characters and cargo retained\.$/s.exec(summary)
  if (!landed) return undefined
  // Ships name the place where they land; older entries have its id.
  const place = journal.market?.locations.find(({ id, name }) => name === landed[2] || id === landed[2])
  return `${landed[1]} arrived at ${place?.name ?? 'its destination'}.`
}

const approved = /^(?:Lesson approved|Service request approved|Service order collected): /

/** What went on between the adventures, and what it cost. */
function recapDowntimeLines(source: RecapSource): string[] {
  const { viewer, session, journal, lines, events, counts, isFund, nameOf } = source
  const isParty = viewer.kind === 'party'
  const summaries = events.map(({ summary }) => summary)
  const services = summaries.filter((summary) => approved.test(summary))
  const told = isParty ? countText(services.length) : services.map((summary) => `${summary.replace(/\.$/, '')}.`)

  let received = 0
  let paid = 0
  const loans: string[] = []
  const { before, during } = daysOfSession(journal, session)
  // What passed as the evening began is among its own lines.
  const earlier = before.flatMap(({ appliedAt, brought }) =>
    appliedAt === session.startedAt ? [] : (brought?.ledger ?? []).filter(({ purseId }) => counts(purseId)),
  )
  for (const { copper, transactionType, purseId, summary } of [
    ...earlier,
    ...lines.filter(({ summary }) => summary.startsWith('Finance: ')),
  ]) {
    if (transactionType === 'transfer' || (isParty && !isFund(purseId))) continue
    // Both need no day to pass.
    if (transactionType === 'loan') loans.push(`${nameOf(purseId)} borrowed ${formatCopper(copper)}.`)
    else if (summary.endsWith(': manual repayment'))
      loans.push(`${nameOf(purseId)} paid back ${formatCopper(-copper)}.`)
    else if (copper > 0) received += copper
    else paid -= copper
  }
  const sums = [received > 0 && `received ${formatCopper(received)}`, paid > 0 && `paid ${formatCopper(paid)}`]
  const finances = sums.filter(Boolean).join(', ')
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
    ...loans,
    ...(finances ? [`Downtime finances: ${finances}.`] : []),
  ]
}

const countText = (count: number) => (count > 0 ? [`${countOf(count, 'service')} approved or collected.`] : [])
