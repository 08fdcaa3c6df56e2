/*
 * Cancels one group's journeys that are still proposed or planned: the list before the command is
 * read, the draft is changed, and the coach order goes along.
 */
import type { Journey } from '../../records/party/journey.ts'
import { journeysOf } from '../../rules/travel/journeys.ts'
import type { CommandContext } from '../command-context.ts'
import { draftWorld } from '../groups/draft-group.ts'
import { cancelCoachOrder } from './coach-order.ts'

/** A group that is no more doesn't set out. */
export function withdrawJourneysOf(context: CommandContext, groupId: string): void {
  for (const [index, journey] of journeysOf(context.before).entries()) {
    if (journey.groupId !== groupId || (journey.status !== 'proposed' && journey.status !== 'planned')) continue
    const withdrawn: Journey = { ...journey, status: 'cancelled', decidedAt: context.now }
    // One entry replaces one, so the indexes taken before the loop still fit later entries.
    draftWorld(context).journeys?.splice(index, 1, withdrawn)
    cancelCoachOrder(context, withdrawn)
  }
}
