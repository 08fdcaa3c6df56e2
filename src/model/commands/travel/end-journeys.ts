import { type Journey, openJourneyStatuses } from '../../records/party/journey.ts'
import { isUnderWay, journeyGroupId, journeysOf } from '../../rules/travel/journeys.ts'
import type { CommandContext } from '../command-context.ts'
import { draftWorld } from '../groups/draft-group.ts'
import { cancelCoachOrder } from './coach-order.ts'

/** A group that is no more doesn't set out, and goes no further. */
export function endJourneysOf(context: CommandContext, groupId: string, isOver = (_: Journey) => true): void {
  for (const [index, journey] of journeysOf(context.before).entries()) {
    if (journeyGroupId(journey) !== groupId || !openJourneyStatuses.includes(journey.status)) continue
    if (!isOver(journey)) continue
    const status = isUnderWay(journey) ? 'stopped' : 'cancelled'
    const ended: Journey = { ...journey, status, decidedAt: context.now }
    draftWorld(context).journeys?.splice(index, 1, ended)
    cancelCoachOrder(context, ended)
  }
}

/** Whom the DM takes there at once needs no journey there any more: as long as one waits, nobody could propose the next. */
export function withdrawJourneyTo(context: CommandContext, groupId: string, locationId: string | null): void {
  const isThere = ({ status, destinationLocationId }: Journey) =>
    status === 'proposed' && locationId !== null && destinationLocationId === locationId
  endJourneysOf(context, groupId, isThere)
}
