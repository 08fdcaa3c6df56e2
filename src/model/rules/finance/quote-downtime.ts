import { must } from '../../base/refusal.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import type { DowntimeQuote } from '../../records/finance/downtime-quote.ts'
import { parseFinance } from '../../records/finance/finance-state.ts'
import { Balances } from './balances.ts'
import { passDays } from './downtime/days.ts'
import type { DaysOutcome, DowntimeStep, QuotedDays } from './downtime/downtime-step.ts'
import { workAtForges } from './downtime/forges.ts'
import { grantHours } from './downtime/hours.ts'
import { travel } from './downtime/journeys.ts'
import { turnSeason } from './downtime/season.ts'
import { workOnServices } from './downtime/services.ts'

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
