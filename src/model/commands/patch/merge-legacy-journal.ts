import { checkArchivedReport } from '../../checks/archive/parse-archived-snapshot.ts'
import { remembered } from '../../base/remembered.ts'
import type { FinanceState } from '../../records/finance/finance-state.ts'
import type { ActivityEvent } from '../../records/journal/activity-event.ts'
import type { CampaignReport } from '../../records/journal/campaign-report.ts'
import { type Journal, journalSchemas, readJournal } from '../../records/journal/journal.ts'
import type { JournalEntry } from '../../records/journal/journal-entry.ts'
import { mergeLegacyWorld } from './merge-legacy-world.ts'
import { newerParts } from './newer-parts.ts'

/** Sections that only their own commands change. */
const ownCommandsOnly = [
  'blacksmith',
  'downtimeActivities',
  'fleet',
  'tradeEconomy',
] as const satisfies readonly (keyof Journal)[]

const maybeMissing = [
  'downtimePrompt',
  'coinSplit',
  'market',
  'propertyOperations',
  'finance',
] as const satisfies readonly (keyof Journal)[]

/**
 * Sections that clients of earlier versions don't know: what they send of them counts for nothing. All that have joined
 * since are among them.
 */
const newerSections = newerParts(journalSchemas, [
  ...ownCommandsOnly,
  ...maybeMissing,
  'world',
  'reports',
  'entries',
  'editReports',
  'sessions',
  'requests',
  'events',
])

/** Whether what a patch sends of a section counts for nothing. */
export function keepsCurrent(section: string, current: Journal): boolean {
  const isIn = (names: readonly string[]) => names.includes(section)
  return isIn(newerSections) || (isIn(ownCommandsOnly) && section in current)
}

/** Whether every client knows the whole of a section, so that nothing of the current one has to be kept. */
export function isTakenAsSent(section: unknown): boolean {
  return maybeMissing.some((name) => name === section)
}

/** A journal that an older client sent, with everything of the current one that such a client can't know. */
export function mergeLegacyJournal(incoming: unknown, current: Journal): Journal {
  const sent = readJournal(incoming)
  if (sent === current) return current
  const merged: Record<string, unknown> = { ...sent }
  for (const name of newerSections) setOrDrop(merged, name, current[name])
  for (const name of ownCommandsOnly) setOrDrop(merged, name, current[name] ?? sent[name])
  for (const name of maybeMissing) setOrDrop(merged, name, sent[name] ?? current[name])
  if (sent.finance) merged['finance'] = withTimeOfDay(sent.finance, current.finance)

  setOrDrop(merged, 'reports', mergeReports(sent.reports, current.reports))
  setOrDrop(merged, 'entries', mergeEntries(sent.entries, current.entries))
  setOrDrop(merged, 'editReports', unionById(current.editReports, sent.editReports))
  merged['events'] = mergeEvents(sent.events, current.events)
  const aboard = new Set(current.fleet?.aboard.map((entry) => entry.purseId))
  setOrDrop(merged, 'world', sent.world ? mergeLegacyWorld(sent.world, current.world, aboard) : current.world)
  return readJournal(merged)
}

/** Clients that don't know the time of day leave it out. */
function withTimeOfDay(sent: FinanceState, current: FinanceState | undefined): FinanceState {
  const minuteOfDay = current?.minuteOfDay
  return sent.minuteOfDay === undefined && minuteOfDay !== undefined ? { ...sent, minuteOfDay } : sent
}

function setOrDrop(journal: Record<string, unknown>, name: string, value: unknown): void {
  if (value === undefined) delete journal[name]
  else journal[name] = value
}

type Listed<T> = readonly T[] | undefined

/** An archived campaign is as large as the campaign itself: each is gone through once. */
const assertWhole = remembered((report: CampaignReport) => void checkArchivedReport(report))

/** Reports never change once they are written; a new one has to be whole. */
function mergeReports(sent: Journal['reports'], current: Journal['reports']): Journal['reports'] {
  if (!sent || sent === current) return current
  const known = new Set(current?.map((report) => report.id))
  const added = sent.filter((report) => !known.has(report.id))
  for (const report of added) assertWhole(report)
  return added.length > 0 ? [...(current ?? []), ...added] : (current ?? sent)
}

function mergeEntries(sent: Listed<JournalEntry>, current: Listed<JournalEntry>): Listed<JournalEntry> {
  if (!sent || !current || sent === current) return current ?? sent
  const before = new Map(current.map((entry) => [entry.id, entry]))
  const completed = sent.map((entry): JournalEntry => {
    const known = before.get(entry.id)
    if (!known || known === entry) return entry
    const { questId: _, ...rest } = entry
    const provenance = known.provenance ?? entry.provenance
    return {
      ...rest,
      ...(provenance && { provenance }),
      ...(known.questId !== undefined && { questId: known.questId }),
    }
  })
  return unionById(current, completed)
}

/** Both lists by id: the first one's places, the second one's records. */
function unionById<T extends { id: string }>(first: Listed<T>, second: Listed<T>): Listed<T> {
  if (!first || !second || first === second) return first ?? second
  const records = new Map([...first, ...second].map((record) => [record.id, record]))
  return [...records.values()]
}

/** An older client leaves out of an event whatever it has no name for. */
function mergeEvents(sent: readonly ActivityEvent[], current: readonly ActivityEvent[]): readonly ActivityEvent[] {
  if (sent === current) return current
  const before = new Map(current.map((event) => [event.id, event]))
  return sent.map((event): ActivityEvent => {
    const known = before.get(event.id)
    if (!known || known === event) return event
    return { ...known, ...event, ...(known.dmOnly && { dmOnly: true }) }
  })
}
