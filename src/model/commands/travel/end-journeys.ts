import { type Journey, openJourneyStatuses } from '../../records/party/journey.ts'
import { isUnderWay, journeysOf } from '../../rules/travel/journeys.ts'
import type { CommandContext } from '../command-context.ts'
import { draftWorld } from '../groups/draft-group.ts'
import { cancelCoachOrder } from './coach-order.ts'

/** A group that is no more doesn't set out, and goes no further. */
export function endJourneysOf(context: CommandContext, groupId: string): void {
  for (const [index, journey] of journeysOf(context.before).entries()) {
    if (journey.groupId !== groupId || !openJourneyStatuses.includes(journey.status)) continue
    const status = isUnderWay(journey) ? 'stopped' : 'cancelled'
    const ended: Journey = { ...journey, status, decidedAt: context.now }
    draftWorld(context).journeys?.splice(index, 1, ended)
    cancelCoachOrder(context, ended)
  }
}
