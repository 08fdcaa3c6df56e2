/*
 * Changes the place of one active group, either directly or as the end of a journey that has
 * arrived. The checks run first, against the state before the command; then the journey is
 * completed, the location set and an event written. The main group isn't among the active groups,
 * so its id is refused.
 */
import { findById } from '../../base/index-of-id.ts'
import { must, refuse } from '../../base/refusal.ts'
import type { Journey } from '../../records/party/journey.ts'
import { hasPendingDowntime } from '../../rules/finance/pending-downtime.ts'
import { activeGroups } from '../../rules/party/party-groups.ts'
import { journeyUnderWay } from '../../rules/travel/journeys.ts'
import type { CommandContext } from '../command-context.ts'
import { placeText } from './group-checks.ts'
import { setGroupLocation } from './set-group-location.ts'

interface GroupMove {
  groupId: string
  locationId: string | null
  /** The journey that ends there. */
  journeyId: string | undefined
}

/** Moves a group that split off to a place at once, or to none in particular. */
export function moveGroup(context: CommandContext, move: GroupMove): void {
  const { before, draft, now } = context
  const { groupId, locationId, journeyId } = move
  const { name, hidden } =
    findById(activeGroups(before), groupId) ?? refuse('This group no longer exists. Refresh before moving it.')
  must(!hasPendingDowntime(before), 'Approve or cancel pending downtime before moving a group.')
  const journey = journeyUnderWay(before, groupId)
  if (journeyId !== undefined) {
    must(
      journey?.status === 'arrived' && journey.id === journeyId,
      "This journey hasn't arrived. Refresh before moving the group.",
    )
    // A journey to the mine accepts only the mine. One without a destination accepts whatever
    // location is given, but not null.
    must(
      locationId !== null && locationId === (journey.destinationLocationId ?? locationId),
      "Move the group to the journey's destination, or stop the journey first.",
    )
    const ended = draft.journal.world?.journeys?.find(({ id }) => id === journeyId)
    if (ended) Object.assign(ended, { status: 'completed', decidedAt: now } satisfies Partial<Journey>)
  } else if (journey) {
    // Without a journeyId, a journey under way blocks the move, even one that has arrived: its end
    // has to be confirmed by naming it.
    refuse(
      journey.status === 'arrived'
        ? `${name} has arrived on a journey. Confirm Move group here, or stop the journey first.`
        : `${name} is on a journey. Stop it on the road before moving the group.`,
    )
  }
  setGroupLocation(context, groupId, locationId)
  // The move of a hidden group is told to the DM only.
  context.writeEvent({
    summary: `${name}: ${locationId === null ? 'location cleared' : `moved to ${placeText(before, locationId)}`}`,
    ...(locationId !== null && { locationId }),
    ...(hidden ? { dmOnly: true } : { forParty: true }),
  })
}
