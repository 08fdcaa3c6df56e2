/*
 * These tests run the charge for one training session straight on a draft, without the command
 * that normally surrounds it. Ana agrees on two days of lessons for Ben through a real service
 * order. Then `approve` charges sessions against that order and hands back a finished table, which
 * the next call starts from. So the checks can follow the money, the ledger, the progress message
 * and the end of the lessons from one session to the next.
 */
import { expect, test } from 'vitest'
import { createDraft, finishDraft } from '../../base/draft.ts'
import type { CampaignTable, TableDraft } from '../../records/campaign-table.ts'
import type { TrainingRequest } from '../../records/finance/downtime-activities.ts'
import { applyCommand } from '../../engine/apply-command.ts'
import { quoteServiceOrder } from '../../rules/services/quote-service-order.ts'
import { dm, money, player } from '../../testing/campaign.ts'
import { orderRequest, serviceProvider, serviceTown } from '../../testing/services.ts'
import { CommandContext } from '../command-context.ts'
import { chargeLessonSession } from './charge-lesson-session.ts'
import type { CommandInput } from '../../engine/vocabulary.ts'

const table = serviceTown({ providers: [serviceProvider('trainer')] })
const request = orderRequest({ beneficiaryPurseIds: ['ben'], units: 2 })
const { before } = quoteServiceOrder(table, 'trainer', 'sword', 'ana', request)
const lessons = {
  kind: 'service-order',
  id: 'o',
  providerId: 'trainer',
  offerKey: 'sword',
  purseId: 'ana',
  request,
  before,
} satisfies CommandInput
const agreed = applyCommand(table, player('ana'), lessons)

/** What the approval of a session does, as a part of its own command. */
function approve(current: CampaignTable, id: string, fields: Partial<TrainingRequest> = {}): CampaignTable {
  const draft = createDraft(current) as TableDraft
  // The charge needs a whole command context, so the run is built by hand. `before` and the draft
  // start from the same table.
  const run = {
    command: { id: `${id}-ok`, kind: 'training' },
    actor: dm,
    options: {},
    now: 5,
    arrivedAt: 5,
    before: current,
    written: new Map(),
  }
  // By default a session is 240 minutes at 8 training hours a day, so 240 / 480 = 0.5 training
  // days.
  const session = { id, minutes: 240, trainingHoursPerDay: 8, feeCopper: 500, ...fields } as TrainingRequest
  chargeLessonSession(new CommandContext(run, draft), 'o', session)
  return finishDraft(draft) as CampaignTable
}
const order = ({ journal }: CampaignTable) => journal.services?.orders[0]

test('each lesson is charged once, and the last day ends them', () => {
  const once = approve(agreed, 'a')
  expect(money(once, 'ana')).toBe(9500)
  expect(once.journal.news).toMatchObject([
    { purseId: 'ben', text: 'Ana ordered for Ben: Swordplay · The Full Sack' },
    { purseId: 'ana', text: '5 gp paid for Ben’s lesson: Swordplay' },
  ])
  expect(once.ledger).toMatchObject([{ id: 'a-fee', summary: 'Finance: Lesson · Swordplay · Mira', shopId: 'shop' }])
  expect(order(once)?.message).toBe('0.5/2 training days taken. Each session is charged once, when the DM approves it.')
  // The refusal goes by the session's id: `a` was charged in `once`, so it can't be charged again.
  expect(() => approve(once, 'a')).toThrow('This session has already been charged.')
  // After the first fee 9500 copper are left, so 9501 is refused for a single copper.
  expect(() => approve(once, 'b', { feeCopper: 9501 })).toThrow("Ana can't afford 95 gp, 1 cp for this session.")
  // 720 minutes are 1.5 days. With the 0.5 taken before, that makes the 2 days ordered, so even a
  // free session completes the order.
  const done = approve(once, 'b', { minutes: 720, feeCopper: 0 })
  expect(order(done)).toMatchObject({ status: 'completed', completedDay: 12 })
  expect(order(done)?.message).toMatch(/^Lessons completed: 2 training days\./)
  expect(done.journal.events.at(-1)?.summary).toBe('Lesson approved: Swordplay with Mira · 0 cp.')
})
