import { deepFreeze } from '#model/base/frozen.ts'
import { applyCommand } from '#model/engine/apply-command.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { emptyDowntimeActivities, type TrainingRequest } from '#model/records/finance/downtime-activities.ts'
import { dm, purse } from '#model/testing/campaign.ts'
import { largeCampaign } from '#model/testing/large-campaign.ts'
import { openCampaignPage } from './campaign-page.ts'
import { median, middleOf, ms, report } from './measure.ts'
import type { CommandInput } from '#model/engine/vocabulary.ts'
import { unchecked } from '#model/testing/unchecked.ts'

/** Years of evenings: 300 approved downtimes of a hundred characters, who trained two thousand times. */
const large = largeCampaign()
const more = Array.from({ length: 60 }, (_, index) =>
  purse({ id: `purse-${index + 40}`, name: `Companion ${index}`, control: 'npc', copper: 0 }),
)
const purses = [...large.purses, ...more]
const settings = { hoursPerDay: 16, trainingHoursPerDay: 8 }
const windows = Array.from({ length: 300 }, (_, index) => ({
  id: `window-${index}`,
  name: `Rest ${index}`,
  fromDay: index * 7,
  days: 7,
  settings,
  budgets: purses.map(({ id }) => ({ purseId: id, totalMinutes: 6720, committedMinutes: 0 })),
}))
const requests = Array.from({ length: 2000 }, (_, index): TrainingRequest => ({
  id: `request-${index}`,
  windowId: `window-${index % 300}`,
  trainerId: `purse-${index % 40}`,
  npcId: `purse-${40 + (index % 60)}`,
  trainerName: `Character ${index % 40}`,
  npcName: `Companion ${index % 60}`,
  category: 'martial',
  topic: `Topic ${index % 7}`,
  description: 'Every morning',
  className: '',
  minutes: 60,
  trainingHoursPerDay: 8,
  status: index < 1990 ? 'approved' : 'pending',
  at: index,
  reviewNote: '',
}))
const downtimeActivities = { ...emptyDowntimeActivities(), windows, requests }
const table: CampaignTable = deepFreeze({ ...large, purses, journal: { ...large.journal, downtimeActivities } })

let current = table
const purchase = median(50, (round) => {
  const buy = {
    kind: 'buy',
    id: `buy-${round}`,
    stockId: 'stock-7',
    purseId: 'purse-3',
    quantity: 1,
  } satisfies CommandInput
  current = applyCommand(current, dm, buy)
})
report('a purchase after 300 approved downtimes', ms(purchase), purchase < 10)

const asked = { windowId: 'window-0', trainerId: 'purse-0', npcId: 'purse-40', category: 'martial', topic: 'Bows' }
const training = median(50, (round) => {
  const train = { kind: 'downtime-training' as const, id: `train-${round}`, ...asked, description: '', minutes: 1 }
  current = applyCommand(current, dm, unchecked(train))
})
report('a request for training among 2,000', ms(training), training < 50)

const { page, close } = await openCampaignPage(table)
try {
  const times: number[] = []
  for (let round = 0; round < 8; round += 1) {
    const time = await page.evaluate(async () => {
      const links = Array.from(document.querySelectorAll('a'))
      const start = performance.now()
      links.find(({ textContent }) => textContent === 'Time & downtime')?.click()
      while (!document.querySelector('#hourly-downtime article'))
        await new Promise((done) => requestAnimationFrame(done))
      await new Promise((done) => requestAnimationFrame(() => setTimeout(done)))
      return performance.now() - start
    })
    // The first time, its scripts are still on their way.
    if (round > 0) times.push(time)
    await page.goBack()
    await page.getByRole('heading', { name: 'Information' }).waitFor()
  }
  report('opening the downtime page', ms(middleOf(times)), middleOf(times) < 300)
} finally {
  await close()
}
