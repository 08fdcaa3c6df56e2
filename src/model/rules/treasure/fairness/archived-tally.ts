import { deepFreeze } from '../../../base/frozen.ts'
import { isRecord } from '../../../base/is-record.ts'
import type { CampaignTable } from '../../../records/campaign-table.ts'
import type { CampaignReport } from '../../../records/journal/campaign-report.ts'
import { type FairnessExtension, fairnessExtensionSchema } from '../../../records/treasure/fairness-extension.ts'
import { isDeferredReport } from '../../journal/deferred-report.ts'
import { type LootTally, tallyLoot } from './loot-tally.ts'

/** What an ended session came to; a text where it can't be told: it is kept online, or doesn't read. */
export type ArchivedTally = LootTally | 'online' | 'unreadable'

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
    const { table, extension } = parseForTally(report.snapshot)
    return tallyLoot(table, extension)
  } catch {
    return 'unreadable'
  }
}

/**
 * Of an archived campaign only what tells who received what: maps and goods are nearly all of its text, and checking
 * them would take many times as long.
 */
function parseForTally(snapshot: string): { table: CampaignTable; extension?: FairnessExtension } {
  const { purses, ledger, journal, fairness } = JSON.parse(snapshot) as Record<string, unknown>
  if (!Array.isArray(purses) || !Array.isArray(ledger)) throw new TypeError('No campaign.')
  const { events = [], world, tradeEconomy, fleet } = isRecord(journal) ? journal : {}
  const pick = (section: unknown, ...names: string[]) =>
    isRecord(section) ? Object.fromEntries(names.map((name) => [name, section[name]])) : undefined
  const setting = deepFreeze({
    purses,
    journal: {
      sessions: [],
      requests: [],
      events,
      world: pick(world, 'characterPositions', 'npcs'),
      tradeEconomy: pick(tradeEconomy, 'exchanges'),
      fleet: pick(fleet, 'aboard'),
    },
  })
  const extension = fairnessExtensionSchema.safeParse(fairness)
  const table = { ...setting, ledger } as unknown as CampaignTable
  return { table, ...(extension.success && { extension: extension.data }) }
}
