import { sameCanonical } from '#model/base/canonical-json.ts'
import { must } from '#model/base/refusal.ts'
import { readSeatLock, type SeatLock } from '#storage/lock/seat-lock.ts'
import { getActiveCampaignId } from '#storage/state/active-campaign.ts'

/** The campaign that a backup is for, and how its saves are locked. */
export interface BackupContext {
  campaignId: string
  lock: SeatLock | null
}

export async function readBackupContext(): Promise<BackupContext> {
  return { campaignId: getActiveCampaignId(), lock: await readSeatLock() }
}

/** Between looking at a backup and using it, another window may open another campaign. */
export async function assertSameBackupContext(before: BackupContext): Promise<void> {
  must(
    sameCanonical(before, await readBackupContext()),
    'The current campaign or its password protection changed. Review the backup again.',
  )
}
