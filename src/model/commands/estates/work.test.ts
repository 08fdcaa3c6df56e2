/*
 * Building a barn at the mill is followed from a player's draft through the DM's approval to its
 * correction or completion. Approval sets timber aside, and the project's message tells what is
 * still lacking. Edits and corrections carry the project as it was last seen. The shared tables
 * `start`, `proposed` and `approved` build on one another, and commands give back new tables, so
 * the tests don't disturb each other.
 */
import { describe, expect, test } from 'vitest'
import { Refusal } from '../../base/refusal.ts'
import type { Actor } from '../../records/actor.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import type { PropertyJob } from '../../records/estates/property-job.ts'
import { mostPropertyRecords } from '../../records/estates/property-operations.ts'
import { dm, holding, player } from '../../testing/campaign.ts'
import { barnJob, barnRecipe, estate, inMill, tryAt } from '../../testing/estate.ts'

const ana = player('ana')

function done(table: CampaignTable, actor: Actor, command: object): CampaignTable {
  const after = tryAt(table, actor, command)
  if (typeof after === 'string') throw new Refusal(after)
  return after
}
const jobOf = (table: CampaignTable) => table.journal.propertyOperations?.jobs.at(-1)
/** Somebody saves the project with these changes. */
const planning = (table: CampaignTable, fields: Partial<PropertyJob> = {}, id = 'plan') => {
  // With no project on the table, `before` is null and the plan starts from the standard barn;
  // otherwise the newest project is edited.
  const before = jobOf(table) ?? null
  return { id, kind: 'estate-job', before, job: { ...(before ?? barnJob()), ...fields } }
}
/**
 * By default this sets the first stage, counted from 0, to a progress of 300. `before` is read
 * from the given table, so it must be the table that the command is applied to.
 */
const correcting = (table: CampaignTable, fields: object = {}) => ({
  id: 'fix',
  kind: 'estate-job-resolution',
  jobId: 'barn',
  before: jobOf(table),
  action: 'adjust',
  stage: 0,
  progress: 300,
  reason: 'A storm',
  ...fields,
})

const timber = (id: string, purseId: string, quantity: number, fields: object = {}) =>
  holding({ id, name: 'Timber', purseId, quantity, weight: 5, materialKey: 'timber', custody: inMill, ...fields })
/** Ten pieces are needed; what is Ben's or has no name yet is never taken. */
const goods = [
  timber('a', 'ana', 6),
  timber('b', 'ben', 10),
  timber('c', 'fund', 3),
  timber('d', 'fund', 10, { unidentified: { name: 'Old beams' } }),
]
/**
 * Lists only the lots that are set aside, each with its whole quantity, so it also shows when a
 * lot was split.
 */
const reserved = ({ holdings }: CampaignTable) =>
  holdings.flatMap(({ id, quantity, reservedFor }) => (reservedFor ? [[id, quantity]] : []))

const start = estate({ goods })
const proposed = done(start, ana, planning(start, { assignments: [{ purseId: 'ana', share: 50 }] }))
const approved = done(proposed, dm, planning(proposed, { status: 'active' }, 'yes'))

test('a player plans, the DM agrees, and what there is gets set aside', () => {
  expect(jobOf(proposed)).toMatchObject({ status: 'draft', requestedBy: 'seat' })
  expect(proposed.journal.events.at(-1)).toMatchObject({
    kind: 'request',
    propertyId: 'mill',
    summary: 'Property operation recorded: job.',
  })
  // Ana's 6 and the fund's 3 make 9 of the 10 needed. Ben's timber and the unidentified beams
  // don't count, so one is still lacking.
  expect([reserved(approved), jobOf(approved)?.message]).toEqual([
    [
      ['a', 6],
      ['c', 3],
    ],
    'Waiting for 1 Timber.',
  ])
  // More is there than is needed: the rest stays free.
  const more = estate({ goods: [...goods, timber('e', 'fund', 5)], operations: { jobs: [barnJob()] } })
  // The fund's five extra pieces close the gap, but only one of them is split off and set aside.
  // The old message is sent along on purpose: it must be worked out anew.
  const ready = done(more, dm, planning(more, { status: 'active', message: 'Waiting for 1 Timber.' }))
  expect([reserved(ready).map(([, quantity]) => quantity), jobOf(ready)?.message]).toEqual([
    [6, 3, 1],
    'Ready for Walls.',
  ])
})

// Each row changes one thing in a draft that ana could otherwise submit, as `proposed` shows.
test.each<[string, Partial<PropertyJob>]>([
  ['work that is approved', { status: 'active' }],
  ['work that is half done', { progress: 100 }],
  ['work that is paid for', { paidProgress: 800 }],
  ['checks that nobody made', { approvedChecks: true }],
  ['a cheaper recipe', { recipe: { ...barnRecipe, laborCostCopper: 1 } }],
  ['at another’s cost', { purseId: 'ben' }],
  ['work for others', { assignments: [{ purseId: 'ben', share: 10 }] }],
])('no player plans %s', (_, fields) => {
  expect(tryAt(start, ana, planning(start, fields))).toMatch("Submit a draft using the DM's recipe")
})

test('players leave alone what the DM approved', () => {
  expect(tryAt(approved, ana, planning(approved, { status: 'draft' }))).toMatch('Submit a draft')
})

describe('the DM', () => {
  const denied = done(proposed, dm, planning(proposed, { status: 'denied' }, 'no'))
  // A resting project with 500 done, of which 400 is paid for. The gap between the two lets a
  // correction show what happens to the payment.
  const begun = estate({
    goods,
    operations: { jobs: [barnJob({ status: 'paused', progress: 500, paidProgress: 400 })] },
  })

  test.each<[string, CampaignTable, Partial<PropertyJob>, string]>([
    ['begins with work done', start, { progress: 5 }, 'New projects start with zero progress.'],
    ['opens again what is over', denied, { status: 'active' }, 'This project is closed.'],
    ['lets work be done', begun, { progress: 600 }, 'Progress is applied through reviewed downtime.'],
    ['changes what is half built', begun, { recipe: { ...barnRecipe, name: 'A shed' } }, 'Do not rewrite a partially'],
    ['has another pay', proposed, { purseId: 'fund' }, 'Project property and payer cannot change.'],
    ['plans again what is set aside for work', approved, { status: 'draft' }, 'Reserved materials need an active'],
    ['asks more of Ana than a day', begun, busy(60, 50), 'A character cannot be booked for more than one full'],
  ])('never %s', (_, table, fields, sentence) => {
    expect(tryAt(table, dm, planning(table, fields))).toMatch(sentence)
  })

  // Books ana once for each share. Shares are added up across the entries, so 60 and 50 make 110,
  // more than the 100 of a full day.
  function busy(...shares: number[]): Partial<PropertyJob> {
    return { status: 'active', assignments: shares.map((share) => ({ purseId: 'ana', share })) }
  }

  test('keeps what is set aside while work rests, and frees it when it ends or changes', () => {
    const after = (fields: Partial<PropertyJob>) => reserved(done(approved, dm, planning(approved, fields)))
    // The two lots are ana's 6 and the fund's 3.
    expect(after({ status: 'paused' })).toHaveLength(2)
    expect(after({ status: 'cancelled' })).toEqual([])
    // The status is the same as in the first case, so it is the changed recipe alone that frees
    // the timber.
    expect(after({ status: 'paused', recipe: { ...barnRecipe, laborDays: 3 } })).toEqual([])
  })

  test('corrects how far it has come, without paying twice for a stage', () => {
    const corrected = done(begun, dm, correcting(begun))
    // Going back from 500 to 300 lowers the paid part from 400 to 300, as no more can be paid than
    // is done. In another stage, what was paid for the first doesn't count, so it starts at 0.
    expect(jobOf(corrected)).toMatchObject({ progress: 300, paidProgress: 300, message: 'DM correction: A storm' })
    expect(jobOf(done(begun, dm, correcting(begun, { stage: 1, progress: 200 })))).toMatchObject({ paidProgress: 0 })
    // Even a correction that leaves the project open gives back what was set aside.
    expect(reserved(done(approved, dm, correcting(approved)))).toEqual([])
    expect(corrected.journal.events.map(({ summary }) => summary)).toEqual([
      'A barn: DM correction: A storm',
      'Property operation recorded: job resolution.',
    ])
  })

  test('lets it be done: the barn stands, the boards lie there, and the timber is gone', () => {
    // The DM can complete the barn although one timber is still lacking. The nine pieces set aside
    // are used up, while ben's lot and the unidentified beams stay whole.
    const built = done(approved, dm, correcting(approved, { action: 'complete' }))
    expect(built.journal.propertyOperations?.sites[0]?.completedTemplates).toEqual(['stone-barn'])
    expect(built.holdings.map(({ id, quantity }) => [id, quantity])).toEqual([
      ['b', 10],
      ['barn-output', 4],
      ['d', 10],
      ['mill', 1],
    ])
    expect(tryAt(built, dm, correcting(built))).toMatch('Review an ongoing project')
  })

  // Progress of 200 in stage 1 is accepted above, so 201 is the first value beyond it. The reason
  // may have 985 characters because `DM correction: ` adds 15, which makes 1000. In the last row,
  // 29 timbers at 5 already take 145 of the 150.
  test.each([
    ['beyond the stage', { stage: 1, progress: 201 }, 'Choose progress within the selected stage.'],
    ['to no stage', { stage: 2, progress: 0 }, 'Choose progress within the selected stage.'],
    ['with a tale', { reason: 'a'.repeat(986) }, 'Shorten the reason to 985 characters'],
    ['into a full store', { action: 'complete' }, 'This storage has insufficient remaining capacity.'],
  ])('corrects nothing %s', (_, fields, sentence) => {
    const full = estate({ goods, operations: { jobs: [barnJob()] }, site: { capacityWeight: 150 } })
    expect(tryAt(full, dm, correcting(full, fields))).toMatch(sentence)
  })
})

test('in a full list, the oldest project that is over makes room', () => {
  const jobs = Array.from({ length: mostPropertyRecords.jobs }, (_, index) =>
    barnJob({ id: `old-${index}`, status: index === 0 ? 'draft' : 'completed' }),
  )
  const full = estate({ operations: { jobs } })
  // The plan is made on `start`, where there is no project, so that `before` is null and a new one
  // is added. Made on `full`, it would edit the last old project. `old-1` gives way, and the draft
  // `old-0` stays.
  const after = done(full, dm, { ...planning(start), id: 'new' }).journal.propertyOperations?.jobs ?? []
  expect([after.length, after[0]?.id, after[1]?.id, after.at(-1)?.id]).toEqual([1000, 'old-0', 'old-2', 'barn'])
})
