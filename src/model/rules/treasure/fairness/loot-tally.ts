import type { CampaignTable } from '../../../records/campaign-table.ts'
import type { CampaignReport } from '../../../records/journal/campaign-report.ts'
import type { LedgerLine } from '../../../records/ledger/ledger-line.ts'
import {
  type FairnessExtension,
  fairnessExtensionSchema,
  type SplitSource,
} from '../../../records/treasure/fairness-extension.ts'
import { learnedOfSessions } from '../../journal/learned-of-sessions.ts'
import { isInParty } from '../../party/character-placement.ts'
import { partyFundIds } from '../../party/party-funds.ts'
import { isPartyPlayerCharacter } from '../party-characters.ts'
import { classifyLootLine, type LootReceipt, splitSourceName } from './loot-line.ts'

export type PartyMember = FairnessExtension['party'][number]

/** What the lines of one ledger come to. */
export interface LootTally {
  counted: LootReceipt[]
  /** Reversals; what each cancels may stand in another ledger. */
  voids: LedgerLine[]
  /** What else characters received and paid. */
  others: LedgerLine[]
  /** Who travelled with the party. */
  party: PartyMember[]
  /** Everybody who may receive loot, away or not. */
  eligible: ReadonlySet<string>
  names: ReadonlyMap<string, string>
  sources: ReadonlyMap<string, SplitSource>
}

/** What ended sessions came to. */
export const sessionTallies = learnedOfSessions(({ table, fairness }) =>
  tallyLoot(table, fairnessExtensionSchema.safeParse(fairness).data),
)

/** The ended sessions whose text is kept online, and has to be fetched first. */
export function unreadTallies({ journal }: CampaignTable): CampaignReport[] {
  return journal.reports?.filter((report) => sessionTallies.read(report) === 'online') ?? []
}

/** Sorts the lines of a campaign, or of an ended session, into loot and everything else. */
export function tallyLoot(table: CampaignTable, extension?: FairnessExtension): LootTally {
  const lines = withLinesOf(table.ledger, extension)
  const sources = splitSourceKinds(table, lines, extension?.sources)
  const sourceOf = sourceTeller(table, sources)
  const characters = new Set([
    ...table.purses.filter(({ kind }) => kind === 'character').map(({ id }) => id),
    ...(extension?.party ?? []).map(({ id }) => id),
  ])
  const [counted, voids, others] = [[] as LootReceipt[], [] as LedgerLine[], [] as LedgerLine[]]
  for (const line of lines) {
    const { id: lineId, purseId, at } = line
    if (line.transactionType === 'void' && line.reversalOf !== undefined) {
      voids.push(line)
      continue
    }
    const receipt = classifyLootLine(line, sourceOf)
    if (receipt) counted.push({ ...receipt, lineId, purseId, at })
    else if (characters.has(purseId) && (line.copper !== 0 || !line.loot)) others.push(line)
  }

  const eligible = table.purses.filter((purse) => isPartyPlayerCharacter(table, purse))
  const listed = extension?.party ?? []
  const here = eligible.filter((purse) => isInParty(table, purse) && !listed.some(({ id }) => id === purse.id))
  const party = [...listed, ...here.map(({ id, name }) => ({ id, name }))]
  return {
    counted,
    voids,
    others,
    party,
    eligible: new Set([...party, ...eligible].map(({ id }) => id)),
    names: new Map([...listed, ...table.purses].map(({ id, name }) => [id, name])),
    sources,
  }
}

function withLinesOf(ledger: readonly LedgerLine[], extension: FairnessExtension | undefined): readonly LedgerLine[] {
  if (!extension?.lines.length) return ledger
  const known = new Set(ledger.map(({ id }) => id))
  return [...ledger, ...extension.lines.filter(({ id }) => !known.has(id))]
}

/** By the id of each split, whether a party fund paid it: only then are its shares loot. */
function splitSourceKinds(
  table: CampaignTable,
  lines: readonly LedgerLine[],
  seeds: FairnessExtension['sources'] = {},
): Map<string, SplitSource> {
  const funds = partyFundIds(table)
  const kindOf = (purseId: string) => (funds.has(purseId) ? 'fund' : 'other')
  const kinds = new Map(Object.entries(seeds))
  for (const { split, purseId } of lines) if (split?.role === 'source') kinds.set(split.id, kindOf(purseId))
  for (const { split } of table.journal.events) {
    if (!split || kinds.has(split.id)) continue
    if (table.purses.some(({ id }) => id === split.sourceId)) kinds.set(split.id, kindOf(split.sourceId ?? ''))
  }
  return kinds
}

/** Where nothing tells any longer who paid a split, its line names the purse; one that is gone was a fund. */
function sourceTeller(table: CampaignTable, kinds: ReadonlyMap<string, SplitSource>) {
  const funds = partyFundIds(table)
  return ({ split, summary }: LedgerLine): SplitSource | undefined => {
    const known = kinds.get(split?.id ?? '')
    const name = known ? undefined : splitSourceName(summary)
    if (name === undefined) return known
    const purse = table.purses.find((candidate) => candidate.name === name)
    return !purse || funds.has(purse.id) ? 'fund' : 'other'
  }
}
