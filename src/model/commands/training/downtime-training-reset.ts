/*
 * Lets the DM start training counters anew, for one topic or for a whole category. No session is
 * deleted: a reset entry lists the request ids that it uses up. Both commands work out the
 * counters from the campaign as it was before the command, add their entries to the draft, and
 * return the ids that count now, as the counterpart of the `before` that was sent.
 */
import { derivedId } from '../../base/derived-id.ts'
import { must } from '../../base/refusal.ts'
import { z } from '../../base/schema.ts'
import { id, trimmed } from '../../records/fields.ts'
import { parseDowntimeActivities, trainingRequestSchema } from '../../records/finance/downtime-activities.ts'
import { trainingCounters, trainingTopicKey } from '../../rules/training/training-counters.ts'
import type { CommandContext } from '../command-context.ts'
import { defineCommand } from '../define-command.ts'
import { draftActivities, onlyDm, writeTrainingEvent } from './training.ts'

const { category } = trainingRequestSchema.shape
const note = trimmed(1, 4000)
/** The sessions that counted when the DM looked. */
const before = z.array(id).max(10_000)

const countersOf = ({ before: { journal } }: CommandContext) =>
  trainingCounters(parseDowntimeActivities(journal.downtimeActivities))

function writeResetEvent(context: CommandContext, told: string): void {
  writeTrainingEvent(context, `Training counter reset; DM manually applies milestone changes. ${told}`)
}

const counterChanged = 'Training progress changed. Review the counter before resetting.'
const totalChanged = 'Training progress changed. Review the category total before resetting.'

/** The DM rewards training, and counts it anew from here. What was ever trained stays. */
export const downtimeTrainingReset = defineCommand({
  kind: 'downtime-training-reset',
  onlyDm,
  schema: z.strictObject({ trainerId: id, npcId: id, category, topic: z.string().max(160), before, note }),
  describe: () => 'Reset a training counter',
  terms: counterChanged,
  run(context, { id: resetId, kind: _, before: requestIds, note: told, ...training }) {
    const activities = draftActivities(context)
    // What is left in `training` is the trainer, NPC, category and topic, which together pick out
    // one counter.
    const key = trainingTopicKey(training)
    const counter = countersOf(context).find(({ record }) => trainingTopicKey(record) === key)
    // An empty `before` is refused as well, so no reset is written that uses up nothing.
    must(counter && requestIds.length > 0, counterChanged)
    activities.resets.push({ ...training, id: resetId, requestIds, at: context.now, note: told })
    writeResetEvent(context, told)
    return counter.requestIds
  },
})

/** The same for all that an NPC learned in a category, from whomever. */
export const downtimeTrainingResetCategory = defineCommand({
  kind: 'downtime-training-reset-category',
  onlyDm,
  schema: z.strictObject({ npcId: id, category, before, note }),
  describe: () => 'Reset the training counters of a category',
  terms: totalChanged,
  run(context, { id: commandId, npcId, category: asked, note: told }) {
    const activities = draftActivities(context)
    const counters = countersOf(context).filter(({ record }) => record.npcId === npcId && record.category === asked)
    const current = counters.flatMap((counter) => counter.requestIds)
    must(current.length > 0, totalChanged)
    // A command may write several resets, so each derives its id from its counter's place. With 2,
    // 0 and 1 sessions, places 0 and 2 get a reset, place 1 is passed over, and three ids are
    // returned.
    for (const [place, { record, requestIds: spent }] of counters.entries()) {
      if (spent.length === 0) continue
      const { trainerId, topic } = record
      const resetId = derivedId(commandId, `-${place}`)
      const training = { trainerId, npcId, category: asked, topic, requestIds: spent }
      activities.resets.push({ id: resetId, ...training, at: context.now, note: told })
    }
    // One event stands for the whole category, however many resets were written.
    writeResetEvent(context, told)
    return current
  },
})
