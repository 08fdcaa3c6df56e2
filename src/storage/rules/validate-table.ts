/*
 * Turns an unknown value into a frozen, checked campaign table, or null. First the shape is
 * tested, then five lists are checked as they came, the rest is read by its own normalizers, and
 * the whole is mended, put in order and checked once more.
 */
import { deepFreeze } from '#model/base/frozen.ts'
import { Refusal } from '#model/base/refusal.ts'
import { checkBackupRecords } from '#model/checks/check-backup-records.ts'
import { assertCampaign } from '#model/checks/assert-campaign.ts'
import { mendedTable } from '#model/checks/mended-table.ts'
import { inIdOrder } from '#model/engine/in-id-order.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { readJournal } from '#model/records/journal/journal.ts'
import { readImportedSheets } from '#model/records/lists/imported-sheets.ts'
import { readLoanRecords } from '#model/records/lists/loan-record.ts'
import { readListingRecords } from '#model/records/lists/read-listings.ts'
import { fieldsOf } from '#model/records/lists/stored-list.ts'
import { normalizeMessages } from '#model/records/notes/chat-note.ts'
import { normalizeHandouts } from '#model/records/notes/handout.ts'
import { normalizeRealm } from '#model/rules/prices/realm-conditions.ts'
import { recordStores } from './record-stores.ts'

/**
 * A campaign that came from elsewhere, such as a room's, or null when it isn't a sound one. It may be a player's copy:
 * references to records that it lacks are not followed.
 */
export function validateTable(value: unknown): CampaignTable | null {
  const received = fieldsOf(value)
  if (!received || !recordStores.every((name) => Array.isArray(received[name]))) return null
  try {
    // The cast proves nothing yet: so far only the record stores are known to be arrays, and the
    // next call looks at what they hold.
    const { purses, holdings, shops, stock, ledger } = received as unknown as CampaignTable
    checkBackupRecords({ purses, holdings, shops, stock, ledger })
    const table = mendedTable({
      purses,
      holdings,
      shops,
      stock,
      ledger,
      listings: readListingRecords(received['listings']),
      loans: readLoanRecords(received['loans']),
      sheets: readImportedSheets(received['sheets']),
      notes: normalizeMessages(received['notes']),
      handouts: normalizeHandouts(received['handouts']),
      realm: normalizeRealm(received['realm']),
      journal: readJournal(received['journal']),
    })
    // The last check runs on the very object that is returned, after mending and ordering, so no
    // later step can change what was checked.
    const sound = inIdOrder(deepFreeze(table))
    assertCampaign(sound, { relaxed: true })
    return sound
  } catch (error) {
    // Only a refusal means that the campaign is unsound. Any other error is thrown on, so that a
    // fault in the program is not taken for bad data.
    if (error instanceof Refusal) return null
    throw error
  }
}
