/*
 * Checks three rules about days that pass: which journeys a plan takes along, when a market season
 * is due, and which applied days count as later than the last session. The tables are built from
 * empty records with only the fields that matter to the case, and casts cover the rest.
 */
import { expect, test } from 'vitest'
import type { Journal } from '#model/records/journal/journal.ts'
import type { Journey } from '#model/records/party/journey.ts'
import { emptyFinance } from '#model/records/finance/finance-state.ts'
import { emptyTradeEconomy } from '#model/records/trade/trade-economy.ts'
import { emptyWorld } from '#model/records/world/world-state.ts'
import { daysSinceLastEvening } from '#model/rules/finance/passed-days.ts'
import { bringsSeason } from '#model/rules/trade/season/season-due.ts'
import { campaign } from '#model/testing/campaign.ts'
import { planDays } from './plan-days.ts'

test('whoever is on the road goes on with the days, and nobody else sets out', () => {
  // Each journey has its status as its id, so the expected "active" below shows at once which one
  // was picked.
  const journeys = ['planned', 'active', 'arrived'].map((status) => ({ id: status, status }) as Journey)
  const blank = campaign()
  const table = { ...blank, journal: { ...blank.journal, world: { ...emptyWorld(), journeys } } }
  const plan = { name: 'Days', days: 3, advanceSeason: false }
  // The first journey goes into journeyId and further ones into journeyIds, so a single one under
  // way leaves the list empty.
  const goesOn = { kind: 'downtime-plan', ...plan, journeyId: 'active', journeyIds: [] }
  expect(planDays(table, plan)).toEqual(goesOn)
  // One that was to set out on days that wait, and was stopped since.
  const quote = { journey: { journeyId: 'arrived' }, journeys: [{ journeyId: 'gone' }] }
  // Neither "arrived" nor "gone" is a planned journey, so nothing is left to set out and no trial
  // plan is worked out. The bare quote is enough for that reason.
  const finance = { ...emptyFinance(), downtime: [{ status: 'pending', quote }] as never }
  expect(planDays({ ...table, journal: { ...table.journal, finance } }, plan)).toEqual(goesOn)
})

test('days bring a new season once the last one is over, or as the DM chose', () => {
  const onDay = (day: number, chosen: Partial<Journal['downtimePrompt']> = {}) => {
    const economy = emptyTradeEconomy()
    const tradeEconomy = { ...economy, settings: { ...economy.settings, enabled: true } }
    const downtimePrompt = { enabled: true, days: 7, ...chosen }
    return campaign({ journal: { finance: { ...emptyFinance(), day }, tradeEconomy, downtimePrompt } })
  }
  // The first and third tables share day 10 and differ only in advanceSeason, so the DM's choice
  // alone turns the answer.
  expect([onDay(10), onDay(84), onDay(10, { advanceSeason: true })].map((table) => bringsSeason(table, 7))).toEqual([
    false,
    true,
    true,
  ])
})

test('what passed while an evening was played says nothing of the time since', () => {
  const days = (id: string, appliedAt: number) => ({ id, appliedAt, status: 'applied' })
  const downtime = [days('at the start', 10), days('within', 15), days('at its end', 20), days('after', 30)]
  const since = (endedAt?: number) =>
    daysSinceLastEvening({
      finance: { ...emptyFinance(), downtime: downtime as never },
      sessions: [{ id: 's', name: 'S', startedAt: 10, startLedgerIds: [], ...(endedAt && { endedAt }) }],
    }).map(({ id }) => id)
  // With a session from 10 to 20, days applied at exactly 20 count as after it, those at 10 and 15
  // don't. While the session has no end, nothing counts.
  expect([since(20), since()]).toEqual([['at its end', 'after'], []])
})
