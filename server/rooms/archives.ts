import type { CampaignReport } from '#model/records/journal/campaign-report.ts'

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
