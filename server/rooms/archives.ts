import { deepFreeze } from '#model/base/frozen.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { CampaignReport } from '#model/records/journal/campaign-report.ts'
import type { Room } from './room.ts'
import { seated } from './seats.ts'

/**
 * The archived sessions of a campaign that comes from a device. Those of an earlier room name seats that no longer exist:
 * the new DM's takes their place, or the device, which takes over what its seat sees, would lose them.
 */
export function broughtAlong(reports: readonly CampaignReport[], dmSeatId: string): CampaignReport[] {
  return reports.map(({ deferred: _, ...report }) => ({
    ...report,
    ...(report.seatIds && { seatIds: [dmSeatId] }),
    // One whose content stayed elsewhere would let a device wait for it for ever.
    ...(!report.snapshot.startsWith('{') && {
      snapshot: '',
      error: "This archived session wasn't on the device that put the campaign online.",
    }),
  }))
}

/** The sessions that were archived since. */
export function newArchives(before: CampaignTable, after: CampaignTable): CampaignReport[] {
  const known = new Set(before.journal.reports)
  return (after.journal.reports ?? []).filter((report) => !known.has(report))
}

/** What is archived is for those who sit at the table at that moment; whoever joins later must not read it. */
export function archivedFor(room: Room, table: CampaignTable): CampaignTable {
  const added = new Set(newArchives(room.table, table).filter(({ seatIds }) => !seatIds))
  if (added.size === 0) return table
  const seatIds = seated(room).map(({ id }) => id)
  const reports = table.journal.reports?.map((report) => (added.has(report) ? { ...report, seatIds } : report))
  return deepFreeze({ ...table, journal: { ...table.journal, reports } })
}
