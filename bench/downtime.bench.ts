/*
 * Times two commands on a campaign full of downtimes directly in the model, then the opening of
 * the downtime page in a browser. The commands build on each other through `current`, while the
 * browser gets the untouched `table`.
 */
import { deepFreeze } from '#model/base/frozen.ts'
import { applyCommand } from '#model/engine/apply-command.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { emptyDowntimeActivities, type TrainingRequest } from '#model/records/finance/downtime-activities.ts'
import { dm, purse } from '#model/testing/campaign.ts'
import { largeCampaign } from '#model/testing/large-campaign.ts'
import { openCampaignPage } from './campaign-page.ts'
import { median, middleTime, reportTime } from './measure.ts'
import type { CommandInput } from '#model/engine/vocabulary.ts'
import { unchecked } from '#model/testing/unchecked.ts'

/** Years of evenings: 300 approved downtimes of a hundred characters, who trained two thousand times. */
const large = largeCampaign()
/**
 * Numbered on from 40, after the characters of the large campaign: the last is `purse-99`.
 */
const more = Array.from({ length: 60 }, (_, index) =>
  purse({ id: `purse-${index + 40}`, name: `Companion ${index}`, control: 'npc', copper: 0 }),
)
const purses = [...large.purses, ...more]
const settings = { hoursPerDay: 16, trainingHoursPerDay: 8 }
/**
 * The windows follow each other without a gap, seven days each. A budget of 6720 minutes is 7 days
 * * 16 hours * 60, and with one per purse in each window there are 30,000 of them.
 */
const windows = Array.from({ length: 300 }, (_, index) => ({
  id: `window-${index}`,
  name: `Rest ${index}`,
  fromDay: index * 7,
  days: 7,
  settings,
  budgets: purses.map(({ id }) => ({ purseId: id, totalMinutes: 6720, committedMinutes: 0 })),
}))
/**
 * Trainers come from the first 40 purses, trainees from the 60 added ones: request 125 has
 * `purse-5` teach `purse-45` in `window-125`. The last ten are still pending.
 */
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
/**
 * Each round buys from the result of the one before, so every command needs an id of its own.
 */
const purchase = await median(50, (round) => {
  const buy = {
    kind: 'buy',
    id: `buy-${round}`,
    stockId: 'stock-7',
    purseId: 'purse-3',
    quantity: 1,
  } satisfies CommandInput
  current = applyCommand(current, dm, buy)
})
reportTime('a purchase after 300 approved downtimes', purchase, 10)

const asked = { windowId: 'window-0', trainerId: 'purse-0', npcId: 'purse-40', category: 'martial', topic: 'Bows' }
/**
 * The list grows by one request a round, and a single minute each takes little of the budget.
 */
const training = await median(50, (round) => {
  const train = { kind: 'downtime-training' as const, id: `train-${round}`, ...asked, description: '', minutes: 1 }
  current = applyCommand(current, dm, unchecked(train))
})
reportTime('a request for training among 2,000', training, 50)

const page = await openCampaignPage(table)
const link = page.getByRole('link', { name: 'Time & downtime', exact: true }).first()
/**
 * The click happens inside the page, so the way from Node to the browser isn't timed.
 */
const open = () =>
  link.evaluate((element: HTMLElement) =>
    window.pressed(
      () => element.click(),
      () => document.querySelector('#hourly-downtime article') !== null,
    ),
  )
/**
 * Without going back, the article would still be there and the next opening would count as shown
 * at once. The heading tells that the Desk is back, link included.
 */
const leave = async () => {
  await page.goBack()
  await page.getByRole('heading', { name: 'Information' }).waitFor()
}
// The first time, its scripts are still on their way.
await open()
/**
 * Leaving isn't part of the time, as only what `open` returns counts.
 */
const opening = await middleTime(7, async () => {
  await leave()
  return open()
})
reportTime('opening the downtime page', opening, 300)
