import { deepFreeze } from '../../base/frozen.ts'
import { parseArchivedSnapshot } from '../../checks/archive/parse-archived-snapshot.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import { asPlayersHave } from '../../records/who-reads.ts'
import { type CampaignReport, campaignReportSchema } from '../../records/journal/campaign-report.ts'
import { type FairnessExtension, fairnessExtensionSchema } from '../../records/treasure/fairness-extension.ts'
import {
  type IdentityIndex,
  unidentifiedHoldings,
  unidentifiedIndex,
  withoutToldIds,
} from '../../rules/items/identity-index.ts'
import { redactUnidentified } from '../../rules/items/redact-unidentified.ts'
import { isDeferredReport } from '../../rules/journal/deferred-report.ts'
import { fairnessFor, type FairnessReader } from '../treasure/fairness.ts'
import type { Viewer, ViewOptions } from '../viewing.ts'
import { type ArchiveContent, rememberShown, type ShownReport } from './shown-reports.ts'

export type View = (table: CampaignTable, actor: Viewer, options: ViewOptions) => CampaignTable

const stores = ['purses', 'holdings', 'shops', 'stock', 'ledger', 'notes', 'sheets', 'loans', 'listings'] as const
const emptyTable = JSON.stringify(Object.fromEntries(stores.map((store) => [store, []])))

/** The items that players know by now. */
export interface KnownItems {
  has: (holdingId: string) => boolean
  ids: () => string[]
}

/** Who reads a report, and what must stay covered in it by now. */
export interface Reader {
  actor: Viewer
  options: ViewOptions
  identities: IdentityIndex
  /** Who may be told of whose loot by now. */
  fairness: FairnessReader
}

/** Whoever plays a character by now may have been somebody else then, and its player another one. */
const withoutCharacter = (reader: Reader): Reader => ({
  ...reader,
  actor: { ...reader.actor, purseIds: [] },
  fairness: { ...reader.fairness, own: new Set() },
})

const playersReport = asPlayersHave(campaignReportSchema)

/**
 * A report as one seat may read it: the archived campaign is a view of its own. Give it the present each time the report
 * is shown; the report stays the same object until an item in it is identified.
 */
export function archivedReportFor(view: View, stored: CampaignReport, seat: Reader) {
  const reader = stored.readerIds?.includes(seat.actor.id) ? withoutCharacter(seat) : seat
  const report = reader.actor.role === 'dm' ? stored : playersReport(stored)
  let known: KnownItems = { has: () => false, ids: () => [] }
  let unidentified: string[] = []
  let knownThen = ''
  let shown: CampaignReport | undefined

  if (isDeferredReport(report)) {
    const deferred: CampaignReport = Object.freeze({ ...report, snapshot: '', deferred: true })
    return () => deferred
  }
  return (present: KnownItems): CampaignReport => {
    known = present
    if (!shown || knownThen !== unidentified.filter(known.has).join())
      shown = readLate(report, { read: content, source: () => ({ report, reader, knownItems: known.ids() }) })
    return shown
  }

  /** Where no seats are named, its characters may have others by now than whoever was written to in private. */
  function withoutTalk(archived: CampaignTable): CampaignTable {
    if (reader.actor.role === 'dm' || report.seatIds) return archived
    return { ...archived, notes: archived.notes.filter(({ to }) => to === 'party') }
  }

  function content(): ArchiveContent {
    try {
      const archived = parseArchivedSnapshot(report.snapshot)
      unidentified = unidentifiedHoldings(archived.holdings).map(({ id }) => id)
      const identified = unidentified.filter(known.has)
      knownThen = identified.join()
      return { table: projected(view, withoutTalk(archived), reader, new Set(identified)), error: report.error }
    } catch {
      return { error: 'This archived report cannot be read. Keep its original backup for recovery.' }
    }
  }
}

function projected(
  view: View,
  archived: CampaignTable,
  { actor, options, identities, fairness }: Reader,
  known: ReadonlySet<string>,
): CampaignTable {
  if (actor.role === 'dm') return view(archived, actor, options)
  const holdings = archived.holdings.map((holding) => {
    if (!known.has(holding.id)) return holding
    const { unidentified: _, ...identified } = holding
    return identified
  })
  // What is still handed out stands in the library; what the DM took back since is read nowhere.
  const table = deepFreeze({ ...archived, holdings: withoutToldIds(holdings), handouts: [] })
  const { tabletopProjected, hiddenFactions } = options
  const index = new Map([...identities, ...unidentifiedIndex(table)])
  const { journal, ...stores } = view(table, actor, { tabletopProjected, hiddenFactions })
  const { fairness: _, ...sections } = journal
  const companion = fairnessFor(table, fairness, storedFairness(archived))
  return deepFreeze(redactUnidentified({ ...stores, journal: sections, fairness: companion }, index))
}

/** A player's copy that is looked through once more, as on the player's own device, has its companion already. */
function storedFairness(archived: CampaignTable & { fairness?: unknown }): FairnessExtension | undefined {
  return fairnessExtensionSchema.safeParse(archived.fairness).data
}

/**
 * An archived campaign is as large as the campaign itself, and years of play leave a hundred of them: each is gone
 * through when somebody reads it, not when the campaign opens.
 */
function readLate(report: CampaignReport, shown: ShownReport): CampaignReport {
  let content: Pick<CampaignReport, 'snapshot' | 'error'> | undefined
  function readOnce() {
    if (!content) {
      const { table, error } = shown.read()
      content = { snapshot: table ? JSON.stringify(table) : emptyTable, error }
    }
    return content
  }
  const late: CampaignReport = Object.freeze({
    ...report,
    get snapshot() {
      return readOnce().snapshot
    },
    get error() {
      return readOnce().error
    },
  })
  rememberShown(late, shown)
  return late
}
