/*
 * Runs an action on copies and writes them back only after it has returned; if it throws, the
 * write-back is never reached. The copies are shallow: nested objects are still shared with the
 * originals, so an action has to replace them rather than change them.
 */
import { sameParts } from '../../../base/same-parts.ts'
import type { TableDraft } from '../../../records/campaign-table.ts'
import { draftGoods, type EstateWork } from '../estate-work.ts'

interface Trial extends EstateWork {
  readonly draft: TableDraft
}

/**
 * Lets something happen at a property whole or not at all: on copies of its goods and of the named purses, shops, lines
 * and exchanges. Nothing else may change by it.
 */
export function tryOut<T>(
  work: EstateWork,
  propertyId: string,
  concernedIds: readonly string[],
  action: (trial: Trial) => T,
): T {
  const { table, draft, operations, goods } = work
  const { tradeEconomy } = draft.journal
  const isConcerned = ({ id }: { id: string }) => concernedIds.includes(id)
  const property = goods.find(propertyId)
  const holdings = copyAll([...(property ? [property] : []), ...goods.at(propertyId)])
  // The ledger starts empty, so that only the trial's own lines are appended to the real one
  // afterwards.
  const copy: TableDraft = {
    ...(table as TableDraft),
    holdings,
    purses: copyAll(draft.purses.filter(isConcerned)),
    shops: copyAll(draft.shops.filter(isConcerned)),
    stock: copyAll(draft.stock.filter(isConcerned)),
    ledger: [],
    journal: {
      ...draft.journal,
      ...(tradeEconomy && {
        tradeEconomy: {
          ...tradeEconomy,
          exchanges: tradeEconomy.exchanges.map((exchange) =>
            isConcerned(exchange) ? { ...exchange, offers: copyAll(exchange.offers) } : exchange,
          ),
          receipts: [...tradeEconomy.receipts],
        },
      }),
    },
  }
  // A new list with the same shipment records: what the action adds reaches the real operations
  // only when this list replaces theirs below.
  const shipments = [...operations.shipments]
  const trial = { ...work, draft: copy, goods: draftGoods(copy), operations: { ...operations, shipments } }
  const result = action(trial)

  takeOver(draft.purses, copy.purses)
  takeOver(draft.shops, copy.shops)
  takeOver(draft.stock, copy.stock)
  draft.ledger.push(...copy.ledger)
  const traded = copy.journal.tradeEconomy
  // Each trade leaves a receipt: without one, the market stays the very same.
  if (traded && traded.receipts.length !== tradeEconomy?.receipts.length) draft.journal.tradeEconomy = traded
  operations.shipments = shipments
  // Whatever the action took out of this array is gone from the property. The ids are gathered
  // before the removal, because goods.at returns the live list that remove shortens.
  const left = new Set(holdings.map(({ id }) => id))
  goods.remove(goods.at(propertyId).flatMap(({ id }) => (left.has(id) ? [] : id)))
  for (const holding of holdings) {
    // Known goods are updated in place, so whoever already holds the object sees the change.
    const known = goods.find(holding.id)
    if (!known) goods.add(holding)
    else if (!sameParts(known, holding)) Object.assign(known, holding)
  }
  return result
}

export const copyAll = <T extends object>(records: readonly T[]): T[] => records.map((record) => ({ ...record }))

function takeOver<T extends { id: string }>(records: readonly T[], changed: readonly T[]): void {
  for (const copy of changed) {
    const record = records.find(({ id }) => id === copy.id)
    if (record) Object.assign(record, copy)
  }
}
