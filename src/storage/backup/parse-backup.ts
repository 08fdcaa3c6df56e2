import { breathe } from '#contract/breathe.ts'
import { deepFreeze } from '#model/base/frozen.ts'
import { isRecord } from '#model/base/is-record.ts'
import { blameNewerVersion } from '#model/base/known-version.ts'
import { whereFileBelongs } from '#model/base/own-file.ts'
import { must, refuse } from '#model/base/refusal.ts'
import { listContains } from '#model/base/text.ts'
import { z } from '#model/base/schema.ts'
import { checkArchivedReport } from '#model/checks/archive/parse-archived-snapshot.ts'
import { checkBackupLibrary } from '#model/checks/backup/check-backup-library.ts'
import { checkBackupReferences } from '#model/checks/backup/check-backup-references.ts'
import { checkBackupRecords } from '#model/checks/check-backup-records.ts'
import { assertCampaign } from '#model/checks/assert-campaign.ts'
import { mendedTable } from '#model/checks/mended-table.ts'
import { inIdOrder } from '#model/checks/in-id-order.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { encounterStatuses } from '#model/records/encounters/kept-encounter.ts'
import { readGiftRecords } from '#model/records/lists/gift-record.ts'
import { readImportedSheets } from '#model/records/lists/imported-sheets.ts'
import { readLoanRecords } from '#model/records/lists/loan-record.ts'
import { readListingRecords } from '#model/records/lists/read-listings.ts'
import { readSaleRecords } from '#model/records/lists/sale-record.ts'
import { type Journal, readJournal } from '#model/records/journal/journal.ts'
import { normalizeMessages } from '#model/records/notes/chat-note.ts'
import { normalizeHandouts } from '#model/records/notes/handout.ts'
import { campaignOnDevice, type RoomEncounter } from '#model/rules/encounters/room-encounter.ts'
import { wholeReports } from '#model/rules/journal/shortened-reports.ts'
import { normalizeRealm } from '#model/rules/prices/realm-conditions.ts'
import { recordStores } from '#model/records/record-stores.ts'
import { assertReadableKind } from '#platform/read-json-file.ts'
import { toast } from '#platform/toasts.ts'
import type { CampaignBackup } from './campaign-backup.ts'

/** A backup that was looked through: the file, and the campaign that it holds. */
export interface ReadBackup {
  file: CampaignBackup
  table: CampaignTable
  gifts: ReturnType<typeof readGiftRecords>
  sales: ReturnType<typeof readSaleRecords>
  /** History that was kept though its purse is gone. */
  warnings: string[]
}

export const notABackup = 'That file is not a Coinreckoner copy.'

const mustBeLists = ['books', 'articles', ...recordStores] as const

/** Understands a file wholly, or refuses it in words. Nothing that is stored changes. */
export async function readBackup(value: unknown): Promise<ReadBackup> {
  try {
    return await readKnownBackup(value)
  } catch (error) {
    return blameNewerVersion(error)
  }
}

async function readKnownBackup(value: unknown): Promise<ReadBackup> {
  assertReadableKind(value)
  const given = value as CampaignBackup
  const isBackup = typeof value === 'object' && value !== null && given.kind === 'velto'
  must(isBackup, notABackup + whereFileBelongs(value))
  must([1, 2].includes(given.version), notABackup)
  must(
    mustBeLists.every((name) => Array.isArray(given[name])),
    'That file is missing part of the ledger.',
  )
  const file = withRecoveredEncounters(given)
  checkBackupRecords(file)
  checkBackupLibrary(file)
  const { purses, holdings, shops, stock, ledger } = file
  const table: CampaignTable = {
    purses,
    holdings,
    shops,
    stock,
    ledger,
    journal: await readJournalChecked(file.journal),
    listings: readWhole(file, 'listings', readListingRecords),
    loans: readWhole(file, 'loans', readLoanRecords),
    sheets: readWhole(file, 'sheets', readImportedSheets),
    notes: readWhole(file, 'notes', normalizeMessages),
    handouts: readWhole(file, 'handouts', normalizeHandouts),
    realm: normalizeRealm(file.settings),
  }
  const gifts = readWhole(file, 'gifts', readGiftRecords)
  const sales = readWhole(file, 'sales', readSaleRecords)
  const warnings = checkBackupReferences(table, file)
  // Frozen, so that what the checks learn is kept; copied, so that the caller's own file isn't.
  const sound = inIdOrder(deepFreeze(structuredClone(mendedTable(table))))
  assertCampaign(sound)
  return { file, table: sound, gifts, sales, warnings }
}

/** Most files are read before anybody wonders. */
const patience = 1500

/** Journals of files whose ended sessions are whole: each file is looked through before it is used, and then again. */
const checkedJournals = new WeakSet<object>()

/** The journal may replace the current one only when every report in it is whole. Years of them take a while. */
async function readJournalChecked(value: CampaignBackup['journal']): Promise<Journal> {
  const journal = readJournal(value)
  if (value && checkedJournals.has(value)) return journal
  const { reports = [] } = journal
  const begun = performance.now()
  let checked = 0
  let message: string | number | undefined
  try {
    for (const report of wholeReports(reports)) {
      const tenths = Math.floor((checked / reports.length) * 10)
      const text = `Looking through the file’s ended sessions: ${tenths * 10}%`
      if (performance.now() - begun > patience) message = toast.loading(text, { id: message, duration: Infinity })
      await breathe()
      checkArchivedReport(report)
      checked += 1
    }
  } catch {
    refuse(
      'An archived report has an invalid campaign snapshot or unreadable diagnostic placeholder. The current campaign was not changed.',
    )
  } finally {
    if (message !== undefined) toast.dismiss(message)
  }
  if (value) checkedJournals.add(value)
  return journal
}

const roomEncounter: z.ZodType<RoomEncounter> = z.object({
  id: z.string().min(1),
  revision: z.int(),
  status: z.enum(encounterStatuses),
  updatedAt: z.number(),
  name: z.string(),
  award: z.unknown(),
  body: z.unknown(),
  rolls: z.array(z.object({ seq: z.int(), requestKey: z.string(), roll: z.record(z.string(), z.unknown()) })),
})

/**
 * What is left of a deleted room has its encounters with what else the room kept; here they are the campaign's own. What
 * can't be read stays where it was.
 */
function withRecoveredEncounters(file: CampaignBackup): CampaignBackup {
  const { localEncounters = [], campaignRecovery: recovery } = file
  must(Array.isArray(localEncounters), 'The encounters can’t be read.')
  if (!isRecord(recovery) || !Array.isArray(recovery['encounters'])) return file
  const kept = recovery['encounters'].map((value: unknown) => ({ value, read: roomEncounter.safeParse(value).data }))
  const { table, encounters } = campaignOnDevice(
    file,
    kept.flatMap(({ read }) => read ?? []),
  )
  return {
    ...table,
    localEncounters: [...localEncounters, ...encounters],
    campaignRecovery: { ...recovery, encounters: kept.flatMap(({ value, read }) => (read ? [] : [value])) },
  }
}

/** The file itself, with what its references gave cause to say. */
export async function parseCampaignBackup(value: unknown): Promise<CampaignBackup> {
  const { file, warnings } = await readBackup(value)
  return { ...file, recoveryDiagnostics: warnings }
}

/** Readers leave out what they can't use; a backup may not lose anything that way. */
function readWhole<T>(file: CampaignBackup, name: keyof CampaignBackup, read: (stored: unknown) => T[]): T[] {
  const { [name]: given } = file
  const list = read({ [name]: given })
  must(
    given === undefined || (Array.isArray(given) && given.length === list.length),
    `${listContains(name, 'invalid or duplicate data')} The current campaign was not changed.`,
  )
  return list
}
