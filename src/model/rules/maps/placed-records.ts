import { findById } from '../../base/index-of-id.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import { readFleet } from '../../records/fleet/fleet-state.ts'
import { readMarket } from '../../records/places/market-state.ts'
import { readTradeEconomy } from '../../records/trade/trade-economy.ts'
import { type RecordReference, recordReferenceKey } from '../../records/world/record-reference.ts'
import { readWorld } from '../../records/world/world-state.ts'

type PinKind = RecordReference['kind']

/** What the records that can be pinned to a map have in common. */
interface PlacedRecord {
  readonly id: string
  readonly kind?: string
  readonly name?: string
  readonly title?: string
  readonly quantity?: number | null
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

/** The keys of records that are pinned to maps although the campaign lacks them. */
export function lostRecordKeys(table: CampaignTable): ReadonlySet<string> {
  const { maps } = readWorld(table.journal.world)
  const pinned = maps.flatMap(({ connected }) => connected?.placements.map(({ record }) => record) ?? [])
  const lost = new Set(pinned.map(recordReferenceKey))
  // However many are pinned, each list is read once.
  for (const kind of new Set(pinned.map((reference) => reference.kind)))
    for (const record of lists[kind](table)) if (isOfKind(record, kind)) lost.delete(`${kind}:${record.id}`)
  return lost
}

export function mapRecordName(table: CampaignTable, reference: RecordReference): string | undefined {
  const record = findPlacedRecord(table, reference)
  return record && nameOf(record)
}

function nameOf({ name, title }: PlacedRecord): string {
  return (name ?? title) || 'Journal entry'
}

/** The records of a kind that the DM can pin to a map. Property that somebody no longer has can't be. */
export function pinnableRecords(table: CampaignTable, kind: PinKind): { id: string; name: string }[] {
  return lists[kind](table)
    .filter((record) => isOfKind(record, kind) && (kind !== 'property' || record.quantity !== 0))
    .map((record) => ({ id: record.id, name: nameOf(record) }))
}
