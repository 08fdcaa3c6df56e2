import type { UnreadSession } from '../../journal/learned-of-sessions.ts'
import { type Faucet, faucetLabels, isFaucet, isSink, type Sink, sinkLabels } from './buckets.ts'
import type { ClassifiedEntry } from './classify-ledger.ts'
import type { NetWorth } from './party-worth.ts'

/** What moved in some time, by its kind. */
export interface Flows {
  faucets: Record<Faucet, number>
  /** What went out counts positive. */
  sinks: Record<Sink, number>
  /** Lines, and the copper that changed hands within the party. */
  transfers: { count: number; moved: number }
  unclassified: { count: number; net: number }
}

/** One row of money in and out. */
export interface FlowSummary extends Flows {
  key: string
  label: string
  kind: 'session' | 'between' | 'week'
  /** Of the session or the week; the first one is 1. */
  number: number | null
  inProgress: boolean
  faucetTotal: number
  sinkTotal: number
  net: number
  /** What the party owned at the end. */
  worth: NetWorth | null
  /** Why an ended session tells nothing. */
  unavailable?: UnreadSession
}

const noughts = <Key extends string>(labels: Record<Key, string>) =>
  Object.fromEntries(Object.keys(labels).map((key) => [key, 0])) as Record<Key, number>

export function noFlows(): Flows {
  return {
    faucets: noughts(faucetLabels),
    sinks: noughts(sinkLabels),
    transfers: { count: 0, moved: 0 },
    unclassified: { count: 0, net: 0 },
  }
}

export function addEntry(flows: Flows, { bucket, copper, moved, lineIds }: ClassifiedEntry): void {
  if (isFaucet(bucket)) flows.faucets[bucket] += copper
  else if (isSink(bucket)) flows.sinks[bucket] -= copper
  else if (bucket === 'transfer') {
    flows.transfers.count += lineIds.length
    flows.transfers.moved += moved
  } else {
    flows.unclassified.count += lineIds.length
    flows.unclassified.net += copper
  }
}

export function sumFlows(all: readonly Flows[]): Flows {
  const sum = noFlows()
  for (const { faucets, sinks, transfers, unclassified } of all) {
    for (const [key, copper] of Object.entries(faucets)) sum.faucets[key as Faucet] += copper
    for (const [key, copper] of Object.entries(sinks)) sum.sinks[key as Sink] += copper
    sum.transfers.count += transfers.count
    sum.transfers.moved += transfers.moved
    sum.unclassified.count += unclassified.count
    sum.unclassified.net += unclassified.net
  }
  return sum
}

type Row = Pick<FlowSummary, 'key' | 'label' | 'kind'> &
  Partial<Pick<FlowSummary, 'number' | 'inProgress' | 'worth' | 'unavailable'>>

export function flowSummary(flows: Flows, row: Row): FlowSummary {
  const total = (parts: Record<string, number>) => Object.values(parts).reduce((sum, copper) => sum + copper, 0)
  const [faucetTotal, sinkTotal] = [total(flows.faucets), total(flows.sinks)]
  const net = faucetTotal - sinkTotal
  return { number: null, inProgress: false, worth: null, ...row, ...flows, faucetTotal, sinkTotal, net }
}
