import { sameParts } from '../../../base/same-parts.ts'
import { settledWhole } from '../../../base/settled.ts'
import { cutText } from '../../../base/text.ts'
import type { CampaignTable } from '../../../records/campaign-table.ts'
import type { PropertyOperationsState } from '../../../records/estates/property-operations.ts'
import type { ShopRestockQuote } from '../../../records/finance/downtime-quote.ts'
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
  /** What shops have in the end, where that isn't what their schedules alone would leave. */
  shelves: readonly { id: string; quantity: number }[]
  merchantPurses: readonly { id: string; copper: number }[]
  /** Absent in a campaign without ships. Whoever is aboard is left to moving those that came to port. */
  fleet: FleetState | undefined
  /** Only where exchanges took part; its new receipts don't know yet when they were written. */
  tradeEconomy: TradeEconomy | undefined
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
  { balances, market }: { balances: Balances; market: readonly ShopRestockQuote[] },
): EstateOutcome {
  balances.takeFrom(draft.purses)
  const { tradeEconomy, fleet } = draft.journal
  const restocked = new Map(market.flatMap(({ stock }) => stock.map(({ id, after }) => [id, after])))
  const refilled = new Map(market.map(({ shopId, purse }) => [shopId, purse?.after]))
  return {
    operations: keepUntouched(stored, operations),
    fleet: fleet && keepFleet(readFleet(table.journal.fleet), fleet),
    goods: goods.changes(),
    shelves: draft.stock.flatMap(({ id, quantity }, place) =>
      quantity === null || quantity === (restocked.get(id) ?? table.stock[place]?.quantity) ? [] : { id, quantity },
    ),
    merchantPurses: draft.shops.flatMap(({ id, merchantPurse: copper }, place) =>
      typeof copper !== 'number' || copper === (refilled.get(id) ?? table.shops[place]?.merchantPurse)
        ? []
        : { id, copper },
    ),
    tradeEconomy: tradeEconomy === table.journal.tradeEconomy ? undefined : tradeEconomy,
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
  return settledWhole(kept, old as T[])
}
