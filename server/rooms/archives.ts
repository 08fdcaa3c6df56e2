import { deepFreeze } from '#model/base/frozen.ts'
import { isRecord } from '#model/base/is-record.ts'
import { findById } from '#model/base/index-of-id.ts'
import { must } from '#model/base/refusal.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { CampaignReport } from '#model/records/journal/campaign-report.ts'
import { recordStores } from '#model/records/record-stores.ts'
import { mostValues, ValueCount } from '../value-count.ts'
import type { Room, Seat } from './room.ts'
import { seated } from './seats.ts'
import { isSameList } from '#model/base/settled.ts'

const neverArrived = "This archived session wasn't on the device that put the campaign online."

const unreadable = 'This archived session holds no campaign that can be read. Keep its original backup for recovery.'

/** The campaign in the text of an ended session; undefined where there is none, whatever else it is. */
export function campaignIn(snapshot: string): object | undefined {
  new ValueCount(mostValues).add(Buffer.from(snapshot))
  try {
    const value: unknown = JSON.parse(snapshot)
    const isCampaign =
      isRecord(value) && isRecord(value['journal']) && recordStores.every((name) => Array.isArray(value[name]))
    return isCampaign ? value : undefined
  } catch {
    return undefined
  }
}

/** The text of every session that the room has is kept elsewhere, which leaves a note of that in its place. */
const isMissing = ({ snapshot }: CampaignReport) => snapshot === ''

/**
 * The archived sessions of a campaign that comes from a device. Those of an earlier room name its seats, the DM's first: the
 * new DM's takes the place of that, or the device, which takes over what its seat sees, would lose them. The others wait for
 * their players.
 */
export function broughtAlong(reports: readonly CampaignReport[], dmSeatId: string): CampaignReport[] {
  return reports.map(({ deferred: _, ...report }) => {
    const own = { ...report, ...(report.seatIds && { seatIds: [dmSeatId, ...report.seatIds.slice(1)] }) }
    if (own.awaited && isMissing(own)) return { ...own, deferred: true }
    // One whose content stayed elsewhere would let a device wait for it for ever.
    if (!own.snapshot.startsWith('{')) return { ...own, snapshot: '', error: neverArrived }
    return campaignIn(own.snapshot) ? own : { ...own, snapshot: '', error: unreadable }
  })
}

/** The campaign once nobody will send the sessions that it still waits for. */
export function withoutAwaited(table: CampaignTable): CampaignTable {
  return withReports(table, (report) => {
    const { awaited, deferred: _, ...rest } = report
    return awaited ? { ...rest, error: neverArrived } : report
  })
}

/** The campaign once it doesn't wait any longer for a session of which nothing can be read. */
export function withoutUnreadable(table: CampaignTable, id: string): CampaignTable {
  return withReports(table, (report) => {
    const { awaited, deferred: _, ...rest } = report
    return awaited && report.id === id ? { ...rest, error: unreadable } : report
  })
}

/** Whether the text of a session may still come. */
export function lacksText({ journal }: CampaignTable, id: string): boolean {
  return journal.reports?.some((report) => report.id === id && isMissing(report)) ?? false
}

/** Takes in the text of a session that the campaign still lacks. */
export function withArrived(table: CampaignTable, id: string, snapshot: string): CampaignTable {
  return withReports(table, (report) => {
    if (report.id !== id || !isMissing(report)) return report
    const { awaited: _, deferred: __, error: ___, ...rest } = report
    return { ...rest, snapshot }
  })
}

function withReports(table: CampaignTable, change: (report: CampaignReport) => CampaignReport): CampaignTable {
  const { reports = [] } = table.journal
  const changed = reports.map(change)
  if (isSameList(changed, reports)) return table
  return deepFreeze({ ...table, journal: { ...table.journal, reports: changed } })
}

/** Refuses what depends on ended sessions while some are still on their way. */
export function assertArrived({ journal }: CampaignTable, since = 0): void {
  must(
    !journal.reports?.some(({ awaited, at }) => awaited && at >= since),
    'Ended sessions are still on their way to this room, and this depends on them. Try again when all have arrived; nothing was changed.',
  )
}

/** The sessions that were archived since. */
export function newArchives(before: CampaignTable, after: CampaignTable): CampaignReport[] {
  const known = new Set(before.journal.reports)
  return (after.journal.reports ?? []).filter((report) => !known.has(report))
}

/** What is archived is for those who were there, also if they left before the end; whoever joins later must not read it. */
export function archivedFor(room: Room, table: CampaignTable): CampaignTable {
  const added = new Set(newArchives(room.table, table).filter(({ seatIds }) => !seatIds))
  if (added.size === 0) return table
  const lastEnd = Math.max(0, ...(room.table.journal.reports ?? []).map(({ at }) => at))
  return withReports(table, (report) => {
    if (!added.has(report)) return report
    const begun = findById(table.journal.sessions, report.id)?.startedAt ?? lastEnd
    const present = [...seated(room), ...room.seats.filter((seat) => seat.since >= begun && hasLeft(room, seat))]
    // The DM first, wherever their turn comes: another room knows whose seat to take by that.
    const inOrder = present.toSorted((a, b) => Number(b.role === 'dm') - Number(a.role === 'dm'))
    return { ...report, seatIds: inOrder.map(({ id }) => id) }
  })
}

/** Whether somebody left a character that nobody else has played since: what is private there by now isn't theirs. */
function hasLeft({ seats }: Room, { id, status, purseId, since }: Seat): boolean {
  const isGone = status === 'left' || status === 'released'
  return isGone && !seats.some((other) => other.id !== id && other.purseId === purseId && other.since >= since)
}

/**
 * What somebody's earlier seats may read of ended sessions, the one that they have now may read, too. Whoever has left such
 * a one comes back by the first, or joining and leaving would fill the list.
 */
export function withReader(room: Room, seatId: string, earlier: ReadonlySet<string>): CampaignTable {
  const isHere = (id: string) => findById(room.seats, id)?.status === 'seated'
  return withReports(room.table, (report) => {
    const { seatIds = [], readerIds = [] } = report
    const readers = [...seatIds, ...readerIds]
    const isTheirs = !readers.includes(seatId) && readers.some((id) => earlier.has(id))
    return isTheirs ? { ...report, readerIds: [...readerIds.filter(isHere), seatId] } : report
  })
}

/** Ended sessions that came along from another room are for whoever was there, by the seat that they have here. */
export function withSeatFrom(table: CampaignTable, seatId: string, elsewhere: ReadonlySet<string>): CampaignTable {
  return withReports(table, (report) => {
    const { seatIds = [] } = report
    if (!seatIds.some((id) => elsewhere.has(id))) return report
    return { ...report, seatIds: [...seatIds.filter((id) => !elsewhere.has(id)), seatId] }
  })
}
