import type { CampaignReport } from '../../../records/journal/campaign-report.ts'
import { fairnessExtensionSchema } from '../../../records/treasure/fairness-extension.ts'
import { isDeferredReport, recordOfText } from '../../journal/deferred-report.ts'
import { parseForFigures } from '../../journal/parse-for-figures.ts'
import { type LootTally, tallyLoot } from './loot-tally.ts'

/** What an ended session came to; a text where it can't be told: it is kept online, or doesn't read. */
type ArchivedTally = LootTally | 'online' | 'unreadable'

/** An archived session never changes: a corrected one is another record, whatever its text looks like. */
const tallies = new WeakMap<CampaignReport, ArchivedTally>()

export const isTallyRead = (report: CampaignReport) => tallies.has(report)

/** Takes over what was read elsewhere: each is a whole campaign as text, and years of play leave a hundred. */
export function rememberTally(report: CampaignReport, tally: ArchivedTally): void {
  tallies.set(report, tally)
}

export function archivedTally(report: CampaignReport): ArchivedTally {
  const known = tallies.get(report)
  if (known) return known
  // It is on this device, and hasn't been read for this yet.
  if (recordOfText(report) !== undefined) return 'online'
  const tally = readTally(report)
  tallies.set(report, tally)
  return tally
}

/** Tells what an ended session came to whose text is kept elsewhere: from then on, it counts as if it were here. */
export function tallyKeptElsewhere(report: CampaignReport, snapshot: string): void {
  const { deferred: _, ...whole } = report
  tallies.set(report, readTally({ ...whole, snapshot }))
}

function readTally(report: CampaignReport): ArchivedTally {
  if (isDeferredReport(report)) return 'online'
  if (report.error !== undefined) return 'unreadable'
  try {
    const { table, fairness } = parseForFigures(report.snapshot)
    return tallyLoot(table, fairnessExtensionSchema.safeParse(fairness).data)
  } catch {
    return 'unreadable'
  }
}
