import { derivedId } from '../../base/derived-id.ts'
import { must } from '../../base/refusal.ts'
import { type DowntimeActivities, emptyDowntimeActivities } from '../../records/finance/downtime-activities.ts'
import type { CommandContext } from '../command-context.ts'

/** A player's own device reports money and goods: the DM would never hear of a request there. */
export const playerLinkRefusal = "Training is recorded on the DM's device or in a shared room. Ask the DM to record it."

/** The activities under change; not while prepared days build on them. */
export function draftActivities(context: CommandContext): DowntimeActivities {
  context.assertNoDaysPrepared('Approve or cancel the campaign downtime preview before changing hourly allocations.')
  const { draft } = context
  return (draft.journal.downtimeActivities ??= emptyDowntimeActivities())
}

export const onlyDm = 'Only the DM can review training, configure time or reset counters.'

/** Players spend the hours of their own characters only. */
export function assertOwnTrainer(context: CommandContext, trainerId: string): void {
  must(context.owns(trainerId), "Use your assigned character's downtime.")
}

export function writeTrainingEvent(context: CommandContext, summary?: string): void {
  const { id, kind } = context.run.command
  const usual = `Hourly downtime: ${kind.replaceAll('-', ' ')}. Training tracks time only; character sheets are unchanged.`
  context.writeEvent({ id: derivedId(id, '-activity'), dmOnly: true, summary: summary ?? usual })
}
