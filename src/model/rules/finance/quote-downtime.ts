import { must } from '../../base/refusal.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import type { DowntimeQuote } from '../../records/finance/downtime-quote.ts'
import { parseFinance } from '../../records/finance/finance-state.ts'
import { assertDaysCanPass } from './assert-days-can-pass.ts'
import { Balances } from './balances.ts'
import { settleAgreements } from './downtime/agreements.ts'
import type { DowntimeStep, QuotedDays } from './downtime/downtime-step.ts'
import { workAtForges } from './downtime/forges.ts'
import { grantHours } from './downtime/hours.ts'
import { travel } from './downtime/journeys.ts'
import { turnSeason } from './downtime/season.ts'
import { workOnServices } from './downtime/services.ts'
import { openAndRestockShops } from './downtime/shops.ts'

/** In this order money comes and goes: what an earlier step spends, a later one no longer finds. */
const steps: readonly DowntimeStep[] = [
  settleAgreements,
  openAndRestockShops,
  workAtForges,
  workOnServices,
  grantHours,
  travel,
  turnSeason,
]

/** All that advancing the campaign by some days would do to money and goods. Nothing changes by it. */
export function quoteDowntimeFinances(
  table: CampaignTable,
  days: number,
  {
    journeyIds = [],
    isEvening = false,
    seasonId,
  }: Partial<Pick<QuotedDays, 'journeyIds' | 'isEvening' | 'seasonId'>> = {},
): DowntimeQuote {
  must(Number.isInteger(days) && days >= 1 && days <= 3650, 'Choose 1 to 3,650 days.')
  assertDaysCanPass(table, days)
  const finance = parseFinance(table.journal.finance)
  const balances = new Balances(table.purses)
  const quote: DowntimeQuote = { loans: [], rules: [], lines: [], balances: [] }
  const quoted = { table, finance, days, isEvening, journeyIds, seasonId, balances }
  for (const step of steps) Object.assign(quote, step(quoted))
  return { ...quote, balances: balances.list() }
}
