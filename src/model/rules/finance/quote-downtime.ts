import { canonicalJson } from '../../base/canonical-json.ts'
import { must } from '../../base/refusal.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import type { DowntimeQuote } from '../../records/finance/downtime-quote.ts'
import { parseFinance } from '../../records/finance/finance-state.ts'
import type { ServiceOrder } from '../../records/places/service-order.ts'
import { readServices } from '../../records/places/services-state.ts'
import { readBlacksmith } from '../../records/smithing/blacksmith-state.ts'
import type { SmithOrder } from '../../records/smithing/smith-order.ts'
import { readTradeEconomy } from '../../records/trade/trade-economy.ts'
import { tableAfterTrades } from '../estates/days/estate-outcome.ts'
import { propertyOperationsQuote } from '../estates/days/property-operations-quote.ts'
import { simulatePropertyDays } from '../estates/days/simulate-property-days.ts'
import { scheduleGrounds } from '../estates/operating-readiness.ts'
import { planShopSchedules } from '../market/plan-shop-schedules.ts'
import { advanceWork } from '../services/advance-work.ts'
import { letterHoldReason } from '../services/letters.ts'
import { planTradeSeason } from '../trade/season/plan-season.ts'
import { previewDowntimeWindow } from '../training/preview-downtime-window.ts'
import { quoteJourney } from '../travel/quote-journey.ts'
import { Agreements } from './agreements.ts'
import { Balances } from './balances.ts'
import type { DaysOutcome, DowntimeStep, QuotedDays } from './downtime/downtime-step.ts'

/**
 * Day after day, agreements are settled, then shops open and restock, and with what is left, projects, deliveries, letters
 * and standing orders go on: so a month at once brings what its single days would.
 */
const passDays: DowntimeStep = ({ table, finance, days, evening, journeyIds, balances }) => {
  const agreements = new Agreements(finance, balances)
  const market = days > 0 ? planShopSchedules(table.shops, table.stock, finance.day + days) : []
  const estates = simulatePropertyDays({ table, finance, days, evening, balances, agreements, journeyIds, market })
  if (!estates) {
    const grounds = scheduleGrounds(table)
    for (let passed = 0; passed < days; passed += 1) agreements.passDay(grounds)
  }
  return {
    ...agreements.outcome(),
    ...(market.length > 0 && { market }),
    ...(estates && { estates, propertyOperations: propertyOperationsQuote(table, estates) }),
  }
}

/** Smiths work on what was commissioned. */
const workAtForges: DowntimeStep = ({ table, ...quoted }) => {
  const blacksmith = readBlacksmith(table.journal.blacksmith)
  const nameOf = ({ terms }: SmithOrder) => terms.design.name
  const work = advanceWork(blacksmith.orders, quoted, nameOf, 'Completed; collect at the original forge.')
  if (!work) return {}
  const { orders, notices } = work
  return { blacksmith: { before: canonicalJson(blacksmith), state: { ...blacksmith, orders }, notices } }
}

/** What was ordered is worked on, and letters travel. */
const workOnServices: DowntimeStep = ({ table, ...quoted }) => {
  const services = readServices(table.journal.services)
  const work = advanceWork(services.orders, quoted, workName, 'Finished; collect it where it was ordered.')
  if (!work) return {}
  const { orders, notices } = work
  for (const notice of notices) {
    const order = orders.find(({ id }) => id === notice.orderId)
    if (order?.status !== 'ready' || !order.terms.letter) continue
    handOver(table, order)
    // Nobody fetches a letter, and one that is held hasn't arrived.
    notice.summary = `${workName(order)}: ${order.message}`
  }
  return { services: { before: canonicalJson(services), state: { ...services, orders }, notices } }
}

function workName({ terms }: ServiceOrder): string {
  const { letter, specialty = 'Workshop', offer, units } = terms
  if (letter) return `Courier · Letter to ${letter.recipientName}`
  const made = offer.output.kind === 'holding' ? offer.output.name : offer.name
  return `${specialty || 'Workshop'} · ${made}${units > 1 ? ` ×${units}` : ''}`
}

/** A letter that has arrived is read, or kept for the DM where its recipient can't be found. */
function handOver(table: CampaignTable, order: ServiceOrder): void {
  const held = letterHoldReason(table, order)
  order.status = held ? 'paused' : 'completed'
  order.message =
    held || `Delivered campaign day ${order.completedDay}. In your thread with ${order.terms.letter?.recipientName}.`
}

/** Everybody gets hours for activities of their own. */
const grantHours: DowntimeStep = ({ table, days, evening }, { estates }) =>
  evening ? {} : { downtimeActivities: previewDowntimeWindow(table, days, estates?.workDays) }

/** Groups travel on. */
const travel: DowntimeStep = ({ table, finance, days, journeyIds, balances }) => {
  const [journey, ...journeys] = journeyIds.map((id) => quoteJourney(table, { day: finance.day, days }, id, balances))
  return { ...(journey && { journey }), ...(journeys.length > 0 && { journeys }) }
}

/** Prices turn with the season, as the market stands after all the rest. */
const turnSeason: DowntimeStep = ({ table, seasonId }, { estates }) =>
  seasonId !== undefined && readTradeEconomy(table.journal.tradeEconomy).settings.enabled
    ? { tradeSeason: planTradeSeason(tableAfterTrades(table, estates), seasonId) }
    : {}

/**
 * In this order money comes and goes: what an earlier step spends, a later one no longer finds. `commands/finance/settlement/`
 * lets each of them happen, in the same order.
 */
const steps: readonly DowntimeStep[] = [passDays, workAtForges, workOnServices, grantHours, travel, turnSeason]

type Choices = Partial<Pick<QuotedDays, 'journeyIds' | 'evening' | 'seasonId'>>

/** All that advancing the campaign by some days would do to money and goods. Nothing changes by it. */
export function workOutDays(table: CampaignTable, days: number, choices: Choices = {}): DaysOutcome {
  must(Number.isInteger(days) && days >= 1 && days <= 3650, 'Choose 1 to 3,650 days.')
  return outcomeOf(steps, table, days, choices)
}

/** The same for hours of an evening, which may well end on the same day: then only properties go on. */
export function workOutHours(table: CampaignTable, days: number, evening: QuotedDays['evening']): DaysOutcome {
  return outcomeOf(days > 0 ? steps : [passDays], table, days, { evening })
}

function outcomeOf(taken: readonly DowntimeStep[], table: CampaignTable, days: number, choices: Choices): DaysOutcome {
  const finance = parseFinance(table.journal.finance)
  const balances = new Balances(table.purses)
  const quoted = { journeyIds: [], ...choices, table, finance, days, balances }
  const soFar: Parameters<DowntimeStep>[1] = { loans: finance.loans, rules: finance.rules, lines: [], balances: [] }
  for (const step of taken) Object.assign(soFar, step(quoted, soFar))
  const { estates, ...quote } = soFar
  return { quote: { ...quote, balances: balances.list() }, estates }
}

export function quoteDowntimeFinances(...asked: Parameters<typeof workOutDays>): DowntimeQuote {
  return workOutDays(...asked).quote
}
