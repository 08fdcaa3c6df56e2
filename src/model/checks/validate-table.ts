import { deepFreeze } from '../base/frozen.ts'
import { Refusal } from '../base/refusal.ts'
import { checkBackupRecords } from './check-backup-records.ts'
import { assertCampaign } from './assert-campaign.ts'
import { mendedTable } from './mended-table.ts'
import { inIdOrder } from './in-id-order.ts'
import type { CampaignTable } from '../records/campaign-table.ts'
import { readJournal } from '../records/journal/journal.ts'
import { readImportedSheets } from '../records/lists/imported-sheets.ts'
import { readLoanRecords } from '../records/lists/loan-record.ts'
import { readListingRecords } from '../records/lists/read-listings.ts'
import { fieldsOf, type StoredFields } from '../records/lists/stored-list.ts'
import { normalizeMessages } from '../records/notes/chat-note.ts'
import { normalizeHandouts } from '../records/notes/handout.ts'
import { normalizeRealm } from '../rules/prices/realm-conditions.ts'
import { recordStores } from '../records/record-stores.ts'

/**
 * A campaign that came from elsewhere, such as a room's, or null when it isn't a sound one. It may be a player's copy:
 * references to records that it lacks are not followed.
 */
export function validateTable(value: unknown): CampaignTable | null {
  const received = fieldsOf(value)
  if (!received || !recordStores.every((name) => Array.isArray(received[name]))) return null
  try {
    // Frozen first: what is read or checked is remembered only of records that can't change.
    const { purses, holdings, shops, stock, ledger } = deepFreeze(received) as unknown as CampaignTable
    checkBackupRecords({ purses, holdings, shops, stock, ledger })
    const sound = completedTable(received)
    assertCampaign(sound, { relaxed: true })
    return sound
  } catch (error) {
    if (error instanceof Refusal) return null
    throw error
  }
}

/** A campaign that was checked when it was stored, with all that today's version expects of one. */
export function completedTable(stored: StoredFields): CampaignTable {
  // Frozen first, for the same reason.
  const { purses, holdings, shops, stock, ledger } = deepFreeze(stored) as unknown as CampaignTable
  const table = mendedTable({
    purses,
    holdings,
    shops,
    stock,
    ledger,
    listings: readListingRecords(stored['listings']),
    loans: readLoanRecords(stored['loans']),
    sheets: readImportedSheets(stored['sheets']),
    notes: normalizeMessages(stored['notes']),
    handouts: normalizeHandouts(stored['handouts']),
    realm: normalizeRealm(stored['realm']),
    journal: readJournal(stored['journal']),
  })
  return inIdOrder(deepFreeze(table))
}
