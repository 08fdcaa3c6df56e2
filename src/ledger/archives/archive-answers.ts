import { refuse } from '#model/base/refusal.ts'
import type { CampaignReport } from '#model/records/journal/campaign-report.ts'
import { sessionPropertyRecords } from '#model/rules/estates/property-records.ts'
import { sessionBooks } from '#model/rules/finance/health/money-books.ts'
import { recordOfText } from '#model/rules/journal/deferred-report.ts'
import { sessionTallies } from '#model/rules/treasure/fairness/loot-tally.ts'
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
  tally: ({ report }: Asked) => sessionTallies.read(received(report)),
  books: ({ report }: Asked) => sessionBooks.read(received(report)),
  properties: ({ report }: Asked) => sessionPropertyRecords.read(received(report)),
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
  /** Where a worker finds the session's text; a guest's is in the page's memory only. */
  database?: string | undefined
}

/** The question with the text of its session, which the campaign only names. */
export async function withText(
  question: ArchiveQuestion,
  readText: (record: string) => Promise<string>,
): Promise<ArchiveQuestion> {
  const { report } = question.given as Partial<Asked>
  const named = report && 'reader' in report ? report.report : report
  const record = named && recordOfText(named)
  if (record === undefined) return question
  const whole = { ...named, snapshot: await readText(record) }
  return { ...question, given: { ...question.given, report: report === named ? whole : { ...report, report: whole } } }
}

export function answerArchive({ name, given }: ArchiveQuestion): unknown {
  return (archiveAnswers[name] as (given: object) => unknown)(given)
}
