/*
 * Builds random commands for downtime training: settings, requests, reviews, cancellations and
 * resets of the training counted so far. Requests come from free choices or from a lessons order.
 * Reviews and cancellations share `pendingRequest`, and resets start from counters computed out of
 * the same activities. A command is still returned when nothing suitable exists, with undefined
 * ids.
 */
import type { CampaignTable } from '../../records/campaign-table.ts'
import { parseDowntimeActivities } from '../../records/finance/downtime-activities.ts'
import { readServices } from '../../records/places/services-state.ts'
import { isNpcCharacter } from '../../rules/party/character-placement.ts'
import { isLessonsOrder } from '../../rules/training/lesson-sessions.ts'
import { trainingCounters, trainingCountersByCategory } from '../../rules/training/training-counters.ts'
import type { Chance } from './chance.ts'
import type { CommandMaker } from './command-maker.ts'

const activities = ({ journal }: CampaignTable) => parseDowntimeActivities(journal.downtimeActivities)

/**
 * The caller sends the whole request back as `before`, so id and content must come from one pick.
 */
const pendingRequest = (table: CampaignTable, chance: Chance) =>
  chance.pick(activities(table).requests.filter(({ status }) => status === 'pending'))

/** What characters do with their hours between the evenings. */
export const randomTrainingCommands = [
  (table, chance) => ({
    kind: 'downtime-settings',
    before: activities(table).settings,
    settings: { hoursPerDay: 12 + chance.below(12), trainingHoursPerDay: 6 + chance.below(3) },
  }),
  (table, chance) => {
    // The trainer may be any purse, but the NPC has to be a character of that kind, or "mira" if
    // none is found. Two of the topics differ only in case and outer spaces, and are passed on
    // exactly so.
    const npcs = table.purses.filter((purse) => isNpcCharacter(table, purse))
    return {
      kind: 'downtime-training',
      windowId: chance.pick(activities(table).windows)?.id,
      trainerId: chance.pick(table.purses)?.id,
      npcId: chance.pick(npcs)?.id ?? 'mira',
      category: 'martial',
      topic: chance.pick(['Bows', ' bows ', 'Riding']),
      description: 'Every morning',
      minutes: 1 + chance.below(900),
      ...(chance.below(2) && { historicalContext: 'Last winter' }),
    }
  },
  (table, chance) => {
    const lessons = readServices(table.journal.services).orders.filter(isLessonsOrder)
    // An active order is preferred; failing that, any lessons order will do, whatever its status.
    // The pupil goes in as `trainerId`, and the time is a multiple of 15 minutes: a draw of 3
    // gives 60, the largest 600.
    const order = chance.pick(lessons.filter(({ status }) => status === 'active')) ?? chance.pick(lessons)
    return {
      kind: 'downtime-training',
      windowId: activities(table).windows.at(-1)?.id,
      trainerId: order?.terms.lessons.pupilId,
      npcId: order?.terms.npcId,
      category: order?.terms.lessons.category,
      topic: order?.terms.lessons.topic,
      description: '',
      minutes: 15 * (1 + chance.below(40)),
      lessonOrderId: order?.id,
    }
  },
  (table, chance) => {
    const request = pendingRequest(table, chance)
    // False also when there is no request. The confirmation is sent only for a request with
    // historical context, and the key is absent otherwise.
    const isHistorical = request?.historicalContext !== undefined
    return {
      kind: 'downtime-training-review',
      requestId: request?.id,
      before: request,
      approve: chance.below(4) > 0,
      note: 'As it goes',
      ...(isHistorical && { historicalConfirmed: true }),
    }
  },
  (table, chance) => {
    const request = pendingRequest(table, chance)
    return { kind: 'downtime-training-cancel', requestId: request?.id, before: request }
  },
  (table, chance) => {
    // Now and then it leaves the lessons to the next one, which starts all of a kind anew.
    const counters = chance.below(2) ? trainingCounters(activities(table)) : []
    // Counters without requests have nothing to reset and are passed over. If none remains, the
    // spread below turns the missing record into undefined fields.
    const counter = chance.pick(counters.filter(({ requestIds }) => requestIds.length > 0))
    const { trainerId, npcId, category, topic } = { ...counter?.record }
    // The reset names the exact requests it was based on, so a training added in between makes
    // this list differ from the current one.
    const before = counter?.requestIds
    return { kind: 'downtime-training-reset', trainerId, npcId, category, topic, before, note: 'A feat' }
  },
  (table, chance) => {
    // Here the count spans a whole category, so neither trainer nor topic is named.
    const counter = chance.pick(
      trainingCountersByCategory(activities(table)).filter(({ requestIds }) => requestIds.length > 0),
    )
    const { npcId, category } = { ...counter?.record }
    return { kind: 'downtime-training-reset-category', npcId, category, before: counter?.requestIds, note: 'A level' }
  },
] as const satisfies readonly CommandMaker[]
