/*
 * Builds one CSV by questioning the archive reader step by step: csvStart, each ended session from
 * the oldest on, the current ledger in slices, the journal's events, then csvFinish, which hands
 * back the file and its count. What was told stays with the answering side between questions, so
 * each is awaited before the next and two exports must not mix. A missing table or report stops it
 * before the first question.
 */
import { must } from '#model/base/refusal.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { isoDay } from '#platform/file-names.ts'
import { saveTextFile } from '#platform/save-file.ts'
import { loadRoomClient } from '#rooms/resume-room.ts'
import { getSnapshot, showNewest } from '../snapshot.ts'
import type { ViewerIdentity } from '../use-viewer-identity.ts'
import { askArchive } from './ask-archive.ts'
import { isOnline, sentReport } from './sent-report.ts'

/** How many lines go to the worker in one piece: the page packs them. */
const pieceLength = 2000

let running: Promise<{ saved: boolean; count: number }> | undefined

/** Hands out the whole money history of the open campaign, as far as the viewer may see it, as a file for spreadsheets. */
export function downloadLedgerCsv(
  viewer: ViewerIdentity,
  isShared: boolean,
): Promise<{ saved: boolean; count: number }> {
  // A second call during an export gets the running promise, whatever its arguments. It is cleared
  // on failure too, so the next call starts afresh.
  running ??= buildAndSave(viewer, isShared).finally(() => (running = undefined))
  return running
}

async function buildAndSave(viewer: ViewerIdentity, isShared: boolean) {
  if (isShared) {
    await (await loadRoomClient()).ensureHistoryForExport()
    await showNewest()
  }
  const { table } = getSnapshot()
  must(table, 'The CSV could not be built. Nothing was downloaded.')
  must(
    !table.journal.reports?.some(isOnline),
    "Part of this campaign's earlier history is not loaded on this device, so the export would be incomplete. Nothing was downloaded. Open the shared campaign and try again.",
  )
  const { file, count } = await csvOf(table, viewer)
  return { saved: await saveTextFile(fileName(viewer), file), count }
}

async function csvOf({ journal, ledger, ...table }: CampaignTable, viewer: ViewerIdentity) {
  const named = (list: readonly { id: string; name: string }[]) => list.map(({ id, name }) => ({ id, name }))
  const [purses, shops] = [named(table.purses), named(table.shops)]
  await askArchive('csvStart', { isUrgent: true, given: () => ({ dm: viewer.role === 'dm', purses, shops }) })
  // Balances run on from line to line: 5 and then -12 leaves -7, so older sessions go first.
  for (const report of (journal.reports ?? []).toSorted((a, b) => a.at - b.at))
    await askArchive('csvArchive', { isUrgent: true, given: () => ({ report: sentReport(report), viewer }) })

  // These go along with each piece of the ledger, so without their lists of ids.
  const sessions = journal.sessions.map(({ startLedgerIds: _s, endLedgerIds: _e, ...session }) => session)
  const rest = { purses: [], shops: [] }
  // 4500 lines make three questions, from 0, 2000 and 4000. Their events stay empty, since those
  // go once, below.
  for (let start = 0; start < ledger.length; start += pieceLength)
    await askArchive('csvAdd', {
      isUrgent: true,
      given: () => ({ ...rest, ledger: ledger.slice(start, start + pieceLength), journal: { sessions, events: [] } }),
    })
  await askArchive('csvAdd', {
    isUrgent: true,
    given: () => ({ ...rest, ledger: [], journal: { sessions, events: journal.events } }),
  })
  return askArchive('csvFinish', { isUrgent: true, given: () => ({}) })
}

function fileName({ role }: ViewerIdentity): string {
  return `coinreckoner-${role === 'dm' ? 'ledger' : 'my-ledger'}-${isoDay()}.csv`
}
