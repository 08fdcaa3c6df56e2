import { findById } from '../../base/index-of-id.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import { readFleet } from '../../records/fleet/fleet-state.ts'
import { readMarket } from '../../records/places/market-state.ts'
import { readTradeEconomy } from '../../records/trade/trade-economy.ts'
import { type RecordReference, recordReferenceKey } from '../../records/world/record-reference.ts'
import { readWorld } from '../../records/world/world-state.ts'

type PinKind = RecordReference['kind']

/** What the records that can be pinned to a map have in common. */
export interface PlacedRecord {
  readonly id: string
  readonly kind?: string
  readonly name?: string
  readonly title?: string
}

const lists: Readonly<Record<PinKind, (table: CampaignTable) => readonly PlacedRecord[]>> = {
  location: ({ journal }) => readMarket(journal.market).locations,
  shop: ({ shops }) => shops,
  npc: ({ journal }) => readWorld(journal.world).npcs,
  character: ({ purses }) => purses,
  property: ({ holdings }) => holdings,
  listing: ({ listings }) => listings,
  exchange: ({ journal }) => readTradeEconomy(journal.tradeEconomy).exchanges,
  facility: ({ journal }) => readFleet(journal.fleet).facilities,
  entry: ({ journal }) => journal.entries ?? [],
  handout: ({ handouts }) => handouts,
}

/** Purses and holdings are of several kinds; the other lists have only what their name says. */
function isOfKind(record: PlacedRecord, kind: PinKind): boolean {
  return (kind !== 'character' && kind !== 'property') || record.kind === kind
}

export function findPlacedRecord(table: CampaignTable, { kind, id }: RecordReference): PlacedRecord | undefined {
  const record = findById(lists[kind](table), id)
  return record && isOfKind(record, kind) ? record : undefined
}

/** The keys of those records that the campaign lacks. However many are asked for, each list is read once. */
export function missingRecordKeys(table: CampaignTable, references: readonly RecordReference[]): ReadonlySet<string> {
  const missing = new Set(references.map(recordReferenceKey))
  for (const kind of new Set(references.map((reference) => reference.kind)))
    for (const record of lists[kind](table)) if (isOfKind(record, kind)) missing.delete(`${kind}:${record.id}`)
  return missing
}

export function mapRecordName(table: CampaignTable, reference: RecordReference): string | undefined {
  const record = findPlacedRecord(table, reference)
  return record && ((record.name ?? record.title) || 'Journal entry')
}
