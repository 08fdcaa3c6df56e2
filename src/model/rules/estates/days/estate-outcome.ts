import { coinsToCopper } from '../../../base/money/coins.ts'
import { sameParts } from '../../../base/same-parts.ts'
import { cutText } from '../../../base/text.ts'
import type { CampaignTable } from '../../../records/campaign-table.ts'
import type { PropertyOperationsState } from '../../../records/estates/property-operations.ts'
import type { FinanceRule } from '../../../records/finance/finance-rule.ts'
import { type FleetState, readFleet } from '../../../records/fleet/fleet-state.ts'
import type { LedgerLine } from '../../../records/ledger/ledger-line.ts'
import type { TradeEconomy } from '../../../records/trade/trade-economy.ts'
import type { Balances } from '../../finance/balances.ts'
import type { EstateDay, EstateNotice } from './estate-day.ts'
import type { GoodsChanges, StoredGoods } from './stored-goods.ts'

/**
 * All that some days make of properties. It is worked out anew when they pass: a preview that kept it would be megabytes,
 * written again with every change of the campaign's finances.
 */
export interface EstateOutcome {
  /** What the days left alone in it is the very same. */
  operations: PropertyOperationsState
  goods: GoodsChanges
  /** How many units shops have less of each line. */
  sold: readonly { id: string; quantity: number }[]
  /** Absent in a campaign without ships. Whoever is aboard is left to moving those that came to port. */
  fleet: FleetState | undefined
  /** Only where exchanges took part; its new receipts don't know yet when they were written. */
  tradeEconomy: TradeEconomy | undefined
  rules: FinanceRule[]
  /** As the ledger tells them. */
  movements: readonly LedgerLine[]
  notices: readonly EstateNotice[]
  workDays: readonly { purseId: string; days: number }[]
}

interface Run extends Pick<EstateDay, 'draft' | 'operations' | 'notices' | 'workDays'> {
  goods: StoredGoods
}

export function estateOutcome(
  table: CampaignTable,
  stored: PropertyOperationsState,
  { draft, operations, goods, notices, workDays }: Run,
  balances: Balances,
): EstateOutcome {
  for (const { id, coins } of draft.purses) balances.add(id, coinsToCopper(coins) - balances.of(id))
  const { finance, tradeEconomy, fleet } = draft.journal
  return {
    operations: keepUntouched(stored, operations),
    fleet: fleet && keepFleet(readFleet(table.journal.fleet), fleet),
    goods: goods.changes(),
    sold: draft.stock.flatMap(({ id, quantity }, place) => {
      const before = table.stock[place]?.quantity ?? 0
      return quantity === null || quantity === before ? [] : { id, quantity: before - quantity }
    }),
    tradeEconomy: tradeEconomy === table.journal.tradeEconomy ? undefined : tradeEconomy,
    rules: finance?.rules ?? [],
    movements: draft.ledger,
    notices: notices.map((notice) => ({ ...notice, summary: cutText(notice.summary, 1000) })),
    // Shares of a day add up to a little more than their sum.
    workDays: [...workDays].flatMap(([purseId, days]) =>
      days > 0 ? { purseId, days: Math.round(days * 10_000) / 10_000 } : [],
    ),
  }
}

/** The campaign with the market as managers' trades leave it. */
export function tableAfterTrades(table: CampaignTable, outcome: EstateOutcome | undefined): CampaignTable {
  const tradeEconomy = outcome?.tradeEconomy
  return tradeEconomy ? { ...table, journal: { ...table.journal, tradeEconomy } } : table
}

/** The section with the very records that the days only copied. */
function keepUntouched(before: PropertyOperationsState, after: PropertyOperationsState): PropertyOperationsState {
  return {
    ...after,
    sites: keep(before.sites, after.sites, 'propertyId'),
    jobs: keep(before.jobs, after.jobs, 'id'),
    staff: keep(before.staff, after.staff, 'id'),
    rentals: keep(before.rentals, after.rentals, 'propertyId'),
    letters: keep(before.letters, after.letters, 'id'),
    shipments: keep(before.shipments, after.shipments, 'id'),
    standingOrders: keep(before.standingOrders, after.standingOrders, 'id'),
  }
}

function keepFleet(before: FleetState, after: FleetState): FleetState {
  return {
    ...after,
    vessels: keep(before.vessels, after.vessels, 'propertyId'),
    voyages: keep(before.voyages, after.voyages, 'id'),
    work: keep(before.work, after.work, 'jobId'),
  }
}

function keep<T extends object>(old: readonly T[], list: T[], key: keyof T): T[] {
  const known = new Map(old.map((record) => [record[key], record]))
  const kept = list.map((record) => {
    const original = known.get(record[key])
    return original && sameParts(original, record) ? original : record
  })
  return kept.length === old.length && kept.every((record, place) => record === old[place]) ? (old as T[]) : kept
}
