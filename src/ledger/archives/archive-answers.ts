import { refuse } from '#model/base/refusal.ts'
import type { CampaignReport } from '#model/records/journal/campaign-report.ts'
import { archivedPropertyRecords } from '#model/rules/estates/archived-property-records.ts'
import { archivedBooks } from '#model/rules/finance/health/archived-books.ts'
import { archivedTally } from '#model/rules/treasure/fairness/archived-tally.ts'
import type { ArchiveViewer } from '#model/view/history/archive-reading.ts'
import { type CsvReader, type CsvSource, LedgerCsv } from '#model/view/history/ledger-csv.ts'
import { type Period, readArchivedReport, summarizeArchivedReport } from '#model/view/history/read-archive.ts'
import type { ArchiveSource } from '#model/view/history/shown-reports.ts'
import { reportFromSource } from '#model/view/player-view.ts'

/*
 * What is asked of an ended session. Each takes up to half a second, since the session is a whole campaign as text: a
 * worker answers, or the page itself where there is none.
 */

/** A report as it is stored, or what a player's is made from. */
export type SentReport = CampaignReport | ArchiveSource

const received = (sent: SentReport) => ('reader' in sent ? reportFromSource(sent) : sent)

interface Asked {
  report: SentReport
  viewer?: ArchiveViewer | undefined
}

const archiveAnswers = {
  tally: ({ report }: Asked) => archivedTally(received(report)),
  books: ({ report }: Asked) => archivedBooks(received(report)),
  properties: ({ report }: Asked) => archivedPropertyRecords(received(report)),
  sum: ({ report, viewer, session = { startedAt: 0 } }: Asked & { session?: Period | undefined }) =>
    summarizeArchivedReport(session, [], received(report), viewer),
  whole: ({ report, viewer }: Asked) => readArchivedReport(received(report), viewer),
  csvStart: (reader: CsvReader) => {
    csv = new LedgerCsv(reader)
  },
  csvArchive: ({ report, viewer }: Asked) => {
    const archived = received(report)
    begunCsv().addArchive(archived, readArchivedReport(archived, viewer))
  },
  csvAdd: (source: CsvSource) => begunCsv().add(source),
  csvFinish: (_: object) => {
    const { text, count } = begunCsv().finish()
    csv = undefined
    // Only its name goes to the page: the text has megabytes.
    return { file: new Blob([text]), count }
  },
}

/** It grows here, one session at a time: the page never has more of it than the finished file. */
let csv: LedgerCsv | undefined
const begunCsv = () => csv ?? refuse('The CSV could not be built. Nothing was downloaded.')

export type ArchiveAnswers = typeof archiveAnswers

export interface ArchiveQuestion {
  name: keyof ArchiveAnswers
  given: object
}

export function answerArchive({ name, given }: ArchiveQuestion): unknown {
  return (archiveAnswers[name] as (given: object) => unknown)(given)
}
