/*
 * Times the planning of a season and its approval on campaigns in memory, then compares purchases
 * in two browser windows. The previews share one `season`, whose id the approval has to name. Both
 * windows are filled alike and `waiting` alone gets a plan, so that the plan is what sets their
 * middle times apart.
 */
import type { Page } from 'playwright-core'
import { applyCommand } from '#model/engine/apply-command.ts'
import { pendingDowntime } from '#model/rules/finance/pending-downtime.ts'
import { dm } from '#model/testing/campaign.ts'
import { busyEstates, season } from './busy-estates.ts'
import { busyFleet } from './busy-fleet.ts'
import { openDevice } from './device-page.ts'
import { median, middleOf, report, reportTime, type Time, timesOf } from './measure.ts'
import type { CommandInput } from '#model/engine/vocabulary.ts'

for (const propertyCount of [50, 1]) {
  const table = busyEstates(propertyCount)
  const planning = await median(15, () => applyCommand(table, dm, season))
  reportTime(`a preview of 90 days with 50 projects, properties: ${propertyCount}`, planning, 300)
  // Planned once more for its result, as the timed runs keep none. The approvals below all start
  // from this campaign, where the plan still waits.
  const planned = applyCommand(table, dm, season)
  // Thousands of characters of JSON. The limit looks at the unrounded figure, so 49.8 is printed
  // as 50 kB and still passes.
  const kept = JSON.stringify(pendingDowntime(planned)).length / 1000
  report('what the campaign keeps of it', `${kept.toFixed(0)} kB`, kept < 50)
  const approval = {
    id: 'yes',
    kind: 'downtime-apply',
    downtimeId: season.id,
    endSession: false,
  } satisfies CommandInput
  reportTime('letting these days pass', await median(15, () => applyCommand(planned, dm, approval)))
}

const fleet = busyFleet(20)
const sailing = await median(15, () => applyCommand(fleet, dm, season))
reportTime('a preview of 90 days with 20 ships', sailing, 200)

/** Purchases on two devices, on one of which a preview waits: in turns, so that both have the same moments of the machine. */
const devices = await Promise.all([openDevice('estates.ts', 'estates'), openDevice('estates.ts', 'estates')])
const [plain, waiting] = await Promise.all(devices.map(async (openWindow) => openWindow()))
if (!plain || !waiting) throw new Error('A window is missing.')
for (const page of [plain, waiting]) await page.evaluate(() => window.estates.fill())
await waiting.evaluate(() => window.estates.plan())
const [without, withOne]: [Time[], Time[]] = [[], []]
/**
 * Shared by both windows, so that no purchase number is used twice.
 */
let bought = 0
const purchase = async (page: Page) => {
  bought += 1
  await page.waitForTimeout(20)
  return page.evaluate((nth) => window.estates.purchase(nth), bought)
}
for (let round = 0; round < 41; round += 1) {
  without.push(...(await timesOf(1, () => purchase(plain))))
  withOne.push(...(await timesOf(1, () => purchase(waiting))))
}
const usual = middleOf(without)
reportTime('a purchase without a preview', usual)
// A fifth more, and 1 ms of slack for very short times: beside a usual 10 ms the limit is 13 ms.
reportTime('a purchase while one waits', middleOf(withOne), Math.round(usual * 1.2 + 1))
