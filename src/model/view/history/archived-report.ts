import { deepFreeze } from '../../base/frozen.ts'
import { parseArchivedSnapshot } from '../../checks/archive/parse-archived-snapshot.ts'
import type { CampaignReport } from '../../records/journal/campaign-report.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import { type FairnessExtension, fairnessExtensionSchema } from '../../records/treasure/fairness-extension.ts'
import { type IdentityIndex, unidentifiedHoldings, unidentifiedIndex } from '../../rules/items/identity-index.ts'
import { redactUnidentified } from '../../rules/items/redact-unidentified.ts'
import { isDeferredReport } from '../../rules/journal/deferred-report.ts'
import { fairnessFor, type FairnessReader } from '../treasure/fairness.ts'
import type { Viewer, ViewOptions } from '../viewing.ts'

export type View = (table: CampaignTable, actor: Viewer, options: ViewOptions) => CampaignTable

const stores = ['purses', 'holdings', 'shops', 'stock', 'ledger', 'notes', 'sheets', 'loans', 'listings'] as const
const emptyTable = JSON.stringify(Object.fromEntries(stores.map((store) => [store, []])))

/** Who reads a report, and what must stay covered in it by now. */
export interface Reader {
  actor: Viewer
  options: ViewOptions
  identities: IdentityIndex
  /** Who may be told of whose loot by now. */
  fairness: FairnessReader
}

/**
 * A report as one seat may read it: the archived campaign is a view of its own. Give it the present each time the report
 * is shown; the report stays the same object until an item in it is identified.
 */
export function archivedReportFor(
  view: View,
  report: CampaignReport,
  { actor, options, identities, fairness }: Reader,
) {
  let isIdentified: (holdingId: string) => boolean = () => false
  let unidentified: string[] = []
  let identifiedThen = ''
  let shown: CampaignReport | undefined

  if (isDeferredReport(report)) {
    const deferred: CampaignReport = Object.freeze({ ...report, snapshot: '', deferred: true })
    return () => deferred
  }
  return (present: typeof isIdentified): CampaignReport => {
    isIdentified = present
    if (!shown || identifiedThen !== unidentified.filter(present).join()) shown = readLate(report, content)
    return shown
  }

  function content(): Content {
    try {
      const archived = parseArchivedSnapshot(report.snapshot)
      unidentified = unidentifiedHoldings(archived.holdings).map(({ id }) => id)
      const identified = unidentified.filter(isIdentified)
      identifiedThen = identified.join()
      return { snapshot: JSON.stringify(projected(archived, new Set(identified))), error: report.error }
    } catch {
      const error = 'This archived report cannot be read. Keep its original backup for recovery.'
      return { snapshot: emptyTable, error }
    }
  }

  function projected(archived: CampaignTable, known: ReadonlySet<string>): CampaignTable {
    if (actor.role === 'dm') return view(archived, actor, options)
    const holdings = archived.holdings.map((holding) => {
      if (!known.has(holding.id)) return holding
      const { unidentified: _, ...identified } = holding
      return identified
    })
    const table = deepFreeze({ ...archived, holdings })
    const { tabletopProjected, hiddenFactions } = options
    const index = new Map([...identities, ...unidentifiedIndex(table)])
    const { journal, ...stores } = view(table, actor, { tabletopProjected, hiddenFactions })
    const { fairness: _, ...sections } = journal
    const companion = fairnessFor(table, fairness, storedFairness(archived))
    return redactUnidentified({ ...stores, journal: sections, fairness: companion }, index)
  }
}

/** A player's copy that is looked through once more, as on the player's own device, has its companion already. */
function storedFairness(archived: CampaignTable & { fairness?: unknown }): FairnessExtension | undefined {
  return fairnessExtensionSchema.safeParse(archived.fairness).data
}

type Content = Pick<CampaignReport, 'snapshot' | 'error'>

/**
 * An archived campaign is as large as the campaign itself, and years of play leave a hundred of them: each is gone
 * through when somebody reads it, not when the campaign opens.
 */
function readLate(report: CampaignReport, read: () => Content): CampaignReport {
  let content: Content | undefined
  return Object.freeze({
    ...report,
    get snapshot() {
      return (content ??= read()).snapshot
    },
    get error() {
      return (content ??= read()).error
    },
  })
}
