import type { CampaignReport } from '../../records/journal/campaign-report.ts'
import { isDeferredReport, recordOfText } from './deferred-report.ts'
import { parseForFigures } from './parse-for-figures.ts'

/** Why nothing can be told of an ended session: its text is kept online, or doesn't read. */
export type UnreadSession = 'online' | 'unreadable'

/**
 * What is learned of ended sessions, once of each. Each is a whole campaign as text, and years of play leave a hundred: only
 * this stays in memory. They never change: a corrected one is another record, whatever its text looks like.
 */
export function learnedOfSessions<Learned extends object>(
  learn: (archive: ReturnType<typeof parseForFigures>) => Learned,
) {
  const learned = new WeakMap<CampaignReport, Learned | UnreadSession>()

  function remember(report: CampaignReport, told: Learned | UnreadSession): typeof told {
    learned.set(report, told)
    return told
  }

  function readText(report: CampaignReport): Learned | UnreadSession {
    if (isDeferredReport(report)) return 'online'
    if (report.error !== undefined) return 'unreadable'
    try {
      return learn(parseForFigures(report.snapshot))
    } catch {
      return 'unreadable'
    }
  }

  return {
    known: (report: CampaignReport) => learned.get(report),
    /** Takes over what was read elsewhere. */
    remember,
    read(report: CampaignReport): Learned | UnreadSession {
      const known = learned.get(report)
      if (known) return known
      // It is on this device, and hasn't been read for this yet.
      return recordOfText(report) === undefined ? remember(report, readText(report)) : 'online'
    },
    /** Reads one whose text is kept elsewhere: from then on, it counts as if it were here. */
    readKeptElsewhere: (report: CampaignReport, snapshot: string): void => {
      const { deferred: _, ...whole } = report
      remember(report, readText({ ...whole, snapshot }))
    },
  }
}
