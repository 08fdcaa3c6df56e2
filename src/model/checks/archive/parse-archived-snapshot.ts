/*
 * Turns the text of an archived campaign back into a frozen table, and refuses it unless it and
 * the reports nested in it pass the campaign's checks. Each table first gets the lists it may
 * lack, then is checked, and then hands its own reports to a stack for the same treatment. The
 * outermost table is what the caller gets.
 */
import { deepFreeze } from '../../base/frozen.ts'
import { must } from '../../base/refusal.ts'
import { z } from '../../base/schema.ts'
import type { CampaignReport } from '../../records/journal/campaign-report.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import { readJournal } from '../../records/journal/journal.ts'
import { normalizeRealm } from '../../rules/prices/realm-conditions.ts'
import { assertCampaign } from '../assert-campaign.ts'
import { checkBackupRecords } from '../check-backup-records.ts'
import { mendedTable } from '../mended-table.ts'

/**
 * Depth counts from 0 for the outermost table, so 32 levels of reports below it still pass and the
 * 33rd is refused.
 */
const deepest = 32
const placeholder = 'An unreadable diagnostic placeholder is not a complete archived report.'

/**
 * Only whether the notes fit is asked. The parsed copy is dropped, so fields unknown here stay in
 * the table.
 */
const archivedNote = z.object({
  id: z.string(),
  at: z.number(),
  from: z.enum(['dm', 'player']),
  to: z.enum(['dm', 'party', 'player']),
  purseId: z.string(),
  text: z.string(),
  recipientId: z.string().optional(),
})

const optionalLists = ['notes', 'sheets', 'loans', 'listings', 'handouts'] as const

/**
 * The campaign as an ended session left it. It is checked like a living one, and so is every older report in it: whatever
 * isn't whole is refused.
 */
export function parseArchivedSnapshot(snapshot: string): CampaignTable {
  const outermost = JSON.parse(snapshot) as unknown
  // A stack in place of recursion: the depth travels with each table that waits.
  const open: { table: unknown; depth: number }[] = [{ table: outermost, depth: 0 }]
  let whole: CampaignTable | undefined
  for (let next = open.pop(); next; next = open.pop()) {
    const { depth } = next
    must(
      typeof next.table === 'object' && next.table !== null && depth <= deepest,
      'Archived report nesting is invalid.',
    )
    // Has to come before the checks, which loop over lists that an older snapshot may lack.
    const table = withAllStores(next.table as CampaignTable)
    assertCampaign(table, { relaxed: true })
    must(z.array(archivedNote).safeParse(table.notes).success, 'Invalid archived messages.')
    for (const report of table.journal.reports ?? []) {
      must(report.error === undefined, placeholder)
      open.push({ table: JSON.parse(report.snapshot), depth: depth + 1 })
    }
    // The outermost table is popped first, so later rounds leave it in place.
    whole ??= table
  }
  return whole ?? withAllStores(outermost as CampaignTable)
}

function withAllStores(stored: CampaignTable): CampaignTable {
  const lists = Object.fromEntries(optionalLists.map((name) => [name, stored[name] ?? []]))
  must(Object.values(lists).every(Array.isArray), 'Invalid archived records.')
  const realm = stored.realm ?? normalizeRealm(undefined)
  const table = deepFreeze({ ...stored, ...lists, realm, journal: readJournal(stored.journal) })
  // Runs on frozen lists, since checkBackupRecords remembers a list as sound only when it is
  // frozen.
  checkBackupRecords(table)
  return deepFreeze(mendedTable(table))
}

/**
 * The loop above looks at the error of nested reports only, so the outermost report's own is
 * checked here.
 */
export function checkArchivedReport(report: CampaignReport): CampaignTable {
  must(report.error === undefined, placeholder)
  return parseArchivedSnapshot(report.snapshot)
}
