import type { CampaignReport } from '../../../records/journal/campaign-report.ts'
import { isDeferredReport, recordOfText } from '../../journal/deferred-report.ts'
import { parseForFigures } from '../../journal/parse-for-figures.ts'
import { type MoneyBooks, moneyBooks } from './money-books.ts'

/** What an ended session left for the figures; a text where nothing can be told of it. */
type ArchivedBooks = MoneyBooks | 'not-loaded' | 'unreadable'

/** Of the whole campaign that a session left behind, only this stays in memory. */
const known = new WeakMap<CampaignReport, ArchivedBooks>()

export const areBooksRead = (report: CampaignReport) => known.has(report)

/** Takes over what was read elsewhere. */
export function rememberBooks(report: CampaignReport, books: ArchivedBooks): void {
  known.set(report, books)
}

export function archivedBooks(report: CampaignReport): ArchivedBooks {
  const learned = known.get(report)
  if (learned) return learned
  // It is on this device, and hasn't been read for this yet.
  if (recordOfText(report) !== undefined) return 'not-loaded'
  const books = readBooks(report)
  known.set(report, books)
  return books
}

function readBooks(report: CampaignReport): ArchivedBooks {
  if (isDeferredReport(report)) return 'not-loaded'
  if (report.error !== undefined) return 'unreadable'
  try {
    return moneyBooks(parseForFigures(report.snapshot).table)
  } catch {
    return 'unreadable'
  }
}
