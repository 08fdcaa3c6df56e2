import { downloadCampaignOf } from '#ledger/backups/download-campaign.ts'
import { goneText } from '#ledger/ask-to-remove.ts'
import { countOf } from '#model/base/text.ts'
import { whatGoes } from '#model/rules/journal/what-goes.ts'
import { askConfirm } from '#platform/dialogs.ts'
import { storeNames, withCampaignDb } from '#storage/db/campaign-db.ts'
import { readEncounterList } from '#storage/db/encounter-records.ts'
import { idbRequest } from '#storage/db/idb.ts'
import { readTable } from '#storage/db/read-table.ts'
import { confirmInOtherWindows } from '#shell/drafts/context-guard.ts'
import type { CampaignEntry } from '#storage/state/campaign-entries.ts'

interface Loss {
  title: string
  /** Follows the list of all that goes. */
  body: string
  confirmLabel: string
  /** A copy stays on this device. */
  isKept?: boolean
}

/** Asks before a whole campaign of this device goes for good, here and in the other windows. */
export async function askToLoseCampaign(
  campaign: CampaignEntry,
  { title, body, confirmLabel, isKept = false }: Loss,
): Promise<boolean> {
  // What can't be read can still be deleted.
  const goes = isKept ? [] : await contentsOf(campaign.db).catch(() => [])
  const isMeant = await askConfirm({
    title,
    body: [goneText(goes), body].filter(Boolean).join('\n\n'),
    tone: 'danger',
    confirmLabel,
    copy: () => downloadCampaignOf(campaign),
  })
  return isMeant && confirmInOtherWindows(campaign.db)
}

const contentsOf = (database: string) =>
  withCampaignDb(database, async (db) => {
    const transaction = db.transaction(storeNames)
    const [{ table }, encounters, books] = await Promise.all([
      readTable(transaction),
      readEncounterList(transaction.objectStore('meta')),
      idbRequest(transaction.objectStore('books').count()),
    ])
    return [
      ...(encounters.length > 0 ? [countOf(encounters.length, 'encounter')] : []),
      ...(books > 0 ? [countOf(books, 'PDF')] : []),
      // It ends with the coins: “1 shop and 12 gp, 1 sp”.
      ...whatGoes(table),
    ]
  })
