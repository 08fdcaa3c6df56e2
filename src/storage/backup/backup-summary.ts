/*
 * Sums up what a backup holds and turns that into the question asked before a restore.
 * backupSummary has readBackup parse the value, then counts lists from the table, its journal and
 * the file itself. backupRestoreReview finds its counts by label, so the label texts tie the two
 * functions together.
 */
import { countOf } from '#model/base/text.ts'
import type { CampaignBackup } from './campaign-backup.ts'
import { readBackup } from './parse-backup.ts'

/** What a backup holds, for whoever is about to use it. */
export interface BackupSummary {
  version: number
  /**
   * Milliseconds since 1970, or null where the file gives no usable time.
   */
  capturedAt: number | null
  counts: readonly (readonly [label: string, count: number])[]
  /** A shared room left records for its recovery in it. */
  supplementalRecovery: boolean
  diagnostics: readonly string[]
}

export async function backupSummary(value: unknown): Promise<BackupSummary> {
  // A value that readBackup refuses makes this reject too, so there is no summary of half a file.
  const { file, table, warnings } = await readBackup(value)
  const { journal } = table
  // The labels are shown and also serve as keys: backupRestoreReview looks up four of them and
  // takes 0 for one it doesn't find, so both places must change together. A list that is absent
  // counts as 0.
  const lists: [string, readonly unknown[] | undefined][] = [
    ['Characters & purses', table.purses],
    ['Inventory entries', table.holdings],
    ['Shops', table.shops],
    ['Stock entries', table.stock],
    ['Ledger entries', table.ledger],
    ['Session archives', journal.reports],
    ['Journal entries', journal.entries],
    ['Messages in this copy', table.notes],
    ['Handouts', table.handouts],
    ['Financial loans', journal.finance?.loans],
    ['Recurring agreements', journal.finance?.rules],
    ['Encounters', file.localEncounters],
    ['Private PDFs', file.books],
    ['Extracted articles', file.articles],
  ]
  return {
    version: file.version,
    capturedAt: captureTime(file),
    counts: lists.map(([label, list]) => [label, list?.length ?? 0]),
    supplementalRecovery: file.campaignRecovery !== undefined,
    diagnostics: warnings,
  }
}

/**
 * Zero passes. A negative time, NaN or a number beyond what Date can hold gives null; 9e15, for
 * instance, lies past its limit of 8.64e15.
 */
function captureTime({ exportedAt }: CampaignBackup): number | null {
  return exportedAt >= 0 && !Number.isNaN(new Date(exportedAt).getTime()) ? exportedAt : null
}

/** Asks whether a copy from the account shall be opened; `isShared`: as a room, with what its server kept of it. */
export function backupRestoreReview({ counts, supplementalRecovery }: BackupSummary, isShared: boolean): string {
  const found = new Map(counts)
  const count = (label: string, thing: string, things?: string) => countOf(found.get(label) ?? 0, thing, things)
  return [
    isShared
      ? 'Restore shared records into a new room with only you as DM? It starts view-only; players need new invitations.'
      : 'Restore into a new device campaign?',
    `Contains ${count('Characters & purses', 'purse')}, ${count('Inventory entries', 'inventory entry', 'inventory entries')}, ${count('Ledger entries', 'ledger entry', 'ledger entries')} and ${count('Session archives', 'session archive')}. ${
      supplementalRecovery
        ? 'Supplemental shared recovery records are present; the server validates them during shared restore.'
        : 'No supplemental shared recovery history is included.'
    }`,
    'Your current campaign and the original backup will remain. This does not merge with or overwrite a live room.',
  ].join('\n\n')
}
