import { applyCommand } from '#model/engine/apply-command.ts'
import { pendingDowntime } from '#model/rules/finance/pending-downtime.ts'
import { dm } from '#model/testing/campaign.ts'
import { busyEstates, season } from './busy-estates.ts'
import { busyFleet } from './busy-fleet.ts'
import { openDevice } from './device-page.ts'
import { median, middleOf, ms, report } from './measure.ts'
import type { CommandInput } from '#model/engine/vocabulary.ts'

for (const propertyCount of [50, 1]) {
  const table = busyEstates(propertyCount)
  const planning = median(15, () => void applyCommand(table, dm, season))
  report(`a preview of 90 days with 50 projects, properties: ${propertyCount}`, ms(planning), planning < 300)
  const planned = applyCommand(table, dm, season)
  const kept = JSON.stringify(pendingDowntime(planned)).length / 1000
  report('what the campaign keeps of it', `${kept.toFixed(0)} kB`, kept < 50)
  const approval = {
    id: 'yes',
    kind: 'downtime-apply',
    downtimeId: season.id,
    endSession: false,
  } satisfies CommandInput
  report('letting these days pass', ms(median(15, () => void applyCommand(planned, dm, approval))))
}

const fleet = busyFleet(20)
const sailing = median(15, () => void applyCommand(fleet, dm, season))
report('a preview of 90 days with 20 ships', ms(sailing), sailing < 200)

/** Purchases on two devices, on one of which a preview waits: in turns, so that both have the same moments of the machine. */
const devices = await Promise.all([openDevice('estates.ts', 'estates'), openDevice('estates.ts', 'estates')])
const [plain, waiting] = await Promise.all(devices.map(async ({ openWindow }) => openWindow()))
if (!plain || !waiting) throw new Error('A window is missing.')
for (const page of [plain, waiting]) await page.evaluate(() => window.estates.fill())
await waiting.evaluate(() => window.estates.plan())
const times: [number[], number[]] = [[], []]
for (let round = 0; round < 41; round += 1)
  for (const [place, page] of [plain, waiting].entries()) {
    times[place]?.push(await page.evaluate((n) => window.estates.purchase(n), round))
    await page.waitForTimeout(20)
  }
const [without, withOne] = times.map(middleOf)
report('a purchase without a preview', ms(without ?? Number.NaN))
report('a purchase while one waits', ms(withOne ?? Number.NaN), Number(withOne) < Number(without) * 1.2 + 1)
await Promise.all(devices.map(async ({ close }) => close()))
