/*
 * Writes days that were already worked out into the draft, by running a fixed list of steps over
 * the same context and the same `SettledDays`. The steps take their figures from the quote and the
 * estate outcome: coins are posted as movements, while loans, stock, orders and hours are set to
 * their new state. They share the draft and `finance`, so a later step meets what an earlier one
 * wrote. Ids of movements and events derive from the receipt's id, with a suffix for each kind.
 */
import { derivedId } from '../../../base/derived-id.ts'
import { findById } from '../../../base/index-of-id.ts'
import { formatCopper } from '../../../base/money/money-text.ts'
import { must } from '../../../base/refusal.ts'
import { cutText } from '../../../base/text.ts'
import { emptyDowntimeActivities, parseDowntimeActivities } from '../../../records/finance/downtime-activities.ts'
import type { ShopRestockQuote } from '../../../records/finance/downtime-quote.ts'
import { readServices } from '../../../records/places/services-state.ts'
import { tableAfterTrades } from '../../../rules/estates/days/estate-outcome.ts'
import { daysAsOne, settled } from '../../../rules/ledger/daily-summary.ts'
import type { CommandContext } from '../../command-context.ts'
import { deliverLetter } from '../../services/deliver-letter.ts'
import { applyTradeSeason } from '../../trade/season/apply-season.ts'
import { applyJourneyQuote } from '../../travel/apply-journey-quote.ts'
import { type FinanceMovement, postFinanceMovement } from '../post-finance-movement.ts'
import { settleEstates } from './estates.ts'
import type { SettledDays, SettlementStep } from './settlement-step.ts'

/**
 * All coins that agreements and properties moved on these days. What came in goes first: it may have paid for the rest, in
 * an order that only the days knew.
 */
const moveCoins: SettlementStep = (context, days) => {
  // Both lists are joined before the split by sign, so income from an estate can cover an
  // agreement. With an empty purse, a payment of 50 and estate income of 80, the 80 is posted
  // first and then the -50.
  const movements = [...agreementMovements(days), ...estateMovements(days)]
  for (const movement of movements) if (movement.copper > 0) postFinanceMovement(context, movement)
  // Movements of zero are posted too, in this second pass.
  for (const movement of movements) if (movement.copper <= 0) postFinanceMovement(context, movement)
}

/**
 * A loan with a lender gives two movements: 300 paid is -300 for the borrower and +300 for the
 * lender, both marked as transfer. The lender's share is positive, so `moveCoins` posts it first.
 */
function agreementMovements({ quote: { lines, loans }, receipt }: SettledDays): FinanceMovement[] {
  return lines.flatMap(({ id, name, purseId, kind, paid }) => {
    const lenderId = kind === 'loan' ? loans.find((loan) => loan.id === id)?.lenderId : undefined
    const transfer = Boolean(lenderId)
    const text = `${receipt.name}: ${name}`
    const copper = kind === 'income' ? paid : -paid
    const movement = { id: derivedId(receipt.id, `-${id}`), purseId, copper, text, transfer }
    if (!lenderId) return [movement]
    const repaid = { purseId: lenderId, copper: paid, text: `${text} repayment`, transfer }
    return [movement, { id: derivedId(receipt.id, `-${id}-lender`), ...repaid }]
  })
}

/** What a ship or a project took on each of some days is one line: of a year, nobody could read hundreds. */
function estateMovements({ estates, receipt }: SettledDays): FinanceMovement[] {
  // The prefix `settled` is put on for `daysAsOne` and cut off again by its length below, which
  // relies on it still standing at the front of the merged summary.
  const told = (estates?.movements ?? []).map((line) => ({ ...line, summary: `${settled}${line.summary}` }))
  return daysAsOne(told).map(({ id, purseId, copper, summary, at: _, ...line }) => ({
    id: derivedId(receipt.id, `-${id}`),
    purseId,
    copper,
    text: cutText(summary.slice(settled.length), 450),
    line,
  }))
}

const settleAgreements: SettlementStep = (context, { quote, receipt, finance }) => {
  for (const { id, name, purseId, kind, interest, paid, balance } of quote.lines) {
    // Loans that neither grew nor were paid tell nothing. Interest of 20 with 450 left names both
    // sums; no interest, 50 paid and nothing left reads just 'paid back'.
    if (kind !== 'loan' || interest + paid === 0) continue
    // The ledger tells neither what interest added nor what is left.
    const grown = interest > 0 ? `${formatCopper(interest)} interest; ` : ''
    const left = balance > 0 ? `${formatCopper(balance)} owed` : 'paid back'
    // A loan is called after its reason, which may end like a sentence.
    const told = `${name.replace(/\.$/, '')}: ${grown}${left}.`
    context.writeEvent({
      id: derivedId(derivedId(receipt.id, `-${id}`), '-interest'),
      purseId,
      progressOf: id,
      summary: cutText(told, 500),
    })
  }
  // The quoted lists replace the old ones whole, so a change made to them on `finance` before this
  // step would be lost.
  finance.loans = quote.loans
  finance.rules = quote.rules
}

const restockShops: SettlementStep = (context, { quote, receipt }) => {
  for (const plan of quote.market ?? []) openAndRestock(context, plan, receipt.id)
}

function openAndRestock(context: CommandContext, plan: ShopRestockQuote, receiptId: string): void {
  const { shopId, closed, lastRestockDay, stock, purse } = plan
  const shop = context.find('shops', shopId)
  // A shop that is gone or has no schedule is passed over entirely, its stock and purse included.
  if (!shop?.schedule) return
  shop.closed = closed
  shop.schedule.lastRestockDay = lastRestockDay
  // `after` is the final quantity and not an addition: a line of 3 with `after` 10 ends at 10.
  for (const { id, after } of stock) {
    const line = context.find('stock', id)
    if (line) line.quantity = after
  }
  if (!purse) return
  // Compares with the draft, so it has to come before `settleEstates`, which sets merchant purses
  // to figures of its own.
  must(
    shop.merchantPurse === purse.before,
    "A merchant's purse changed after this preview. Recalculate before approving.",
  )
  shop.merchantPurse = purse.after
  const refill = `${formatCopper(purse.before)} → ${formatCopper(purse.after)}`
  context.writeEvent({
    id: derivedId(receiptId, `-purse-${shopId}`),
    dmOnly: true,
    shopId,
    summary: `${shop.name}: merchant purse refilled ${refill} (scheduled restock)`,
  })
}

const finishWork: SettlementStep = (context, { quote: { blacksmith, services }, receipt }) => {
  const { before, draft } = context
  if (blacksmith) draft.journal.blacksmith = blacksmith.state
  const stored = readServices(before.journal.services).orders
  for (const [place, order] of services?.state.orders.entries() ?? []) {
    // An untouched order is recognised by being the very same object, so a quote that copied its
    // orders would have each one written again, and completed letters delivered again.
    if (order === stored[place]) continue
    // Replaces the order at its own place, which needs the draft's orders to stand in the same
    // sequence as the quote's.
    draft.journal.services?.orders.splice(place, 1, order)
    if (order.status === 'completed') deliverLetter(context, order)
  }
  // The kind is part of the id because both lists count from 0: their first notices end in
  // '-smith-0' and '-service-0'.
  for (const [kind, work] of Object.entries({ smith: blacksmith, service: services }))
    for (const [place, { orderId, purseId, summary }] of work?.notices.entries() ?? [])
      context.writeEvent({ id: derivedId(receipt.id, `-${kind}-${place}`), purseId, progressOf: orderId, summary })
}

/**
 * Everybody has hours in each period, the world's people too: with sixty of them, a year of single days would fill a shared
 * campaign. Of the oldest periods, only those stay in which somebody trained.
 */
const mostBudgets = 5000

const recordHours: SettlementStep = ({ before, draft }, { quote: { downtimeActivities }, receipt }) => {
  if (!downtimeActivities) return
  const { windows, requests } = parseDowntimeActivities(before.journal.downtimeActivities)
  // The window takes the receipt's id, so the same receipt can't be recorded twice.
  must(!findById(windows, receipt.id), 'This hourly downtime period is already recorded.')
  draft.journal.downtimeActivities ??= emptyDowntimeActivities()
  const activities = draft.journal.downtimeActivities
  const { id, name } = receipt
  const { window } = downtimeActivities
  activities.windows.push({ ...window, id, name })

  const used = new Set(requests.map(({ windowId }) => windowId))
  // Counting starts with the new window and goes back from the newest earlier one. With 60 budgets
  // in each, the new window and 82 earlier ones make 4980 and stay; the next makes 5040 and goes,
  // unless a request names it.
  let count = window.budgets.length
  const gone = new Set(
    windows.toReversed().flatMap((earlier) => {
      // Windows that stay for their requests count as well, so they leave less room for older
      // ones.
      count += earlier.budgets.length
      return count > mostBudgets && !used.has(earlier.id) ? earlier.id : []
    }),
  )
  // `gone` is drawn from the earlier windows alone, so the new one stays even if it exceeds the
  // limit by itself.
  if (gone.size > 0) activities.windows = activities.windows.filter((earlier) => !gone.has(earlier.id))
}

const travelOn: SettlementStep = (context, { quote: { journey, journeys = [] }, receipt }) => {
  if (journey) applyJourneyQuote(context, journey, receipt)
  // The suffix tells further journeys apart under one receipt; the single `journey` goes without.
  for (const further of journeys) applyJourneyQuote(context, further, receipt, `:${further.journeyId}`)
}

const settleSeason: SettlementStep = (context, { quote: { tradeSeason }, estates, receipt, finance }) => {
  if (!tradeSeason) return
  // Counts from the day before the clock moves: day 40 and 7 days give 47. A receipt without
  // `days` stays on the current day.
  const day = finance.day + (receipt.days ?? 0)
  const approval = { day, source: 'downtime', reason: `Approved downtime: ${receipt.name}` } as const
  applyTradeSeason(context, tradeSeason, approval, tableAfterTrades(context.before, estates))
}

/** In the order in which the days were worked out, or a purse would be short that wasn't. */
const steps: readonly SettlementStep[] = [
  moveCoins,
  settleAgreements,
  restockShops,
  settleEstates,
  finishWork,
  recordHours,
  travelOn,
  settleSeason,
]

/** Lets days happen that were worked out just now. */
export function applyDowntimeQuote(context: CommandContext, days: SettledDays): void {
  // A refusal in one step throws, so the steps after it don't run.
  for (const step of steps) step(context, days)
}
