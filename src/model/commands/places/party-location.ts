/*
 * Moves the main party, or a group that split off, to a location or to none. The terms compare
 * where the group is now with what the sender saw; a split-off group is then handed on to
 * `moveGroup`, and the rest of the run is about the main party. Pending downtime, a journey under
 * way and a missing location are checked before the draft is first written to. Only then is the
 * journey completed, the free map position dropped and the new location set.
 */
import { findById } from '../../base/index-of-id.ts'
import { must, refuse } from '../../base/refusal.ts'
import { z } from '../../base/schema.ts'
import { id } from '../../records/fields.ts'
import type { Journey } from '../../records/party/journey.ts'
import { mainGroupId } from '../../records/party/party-group.ts'
import { emptyMarket, readMarket } from '../../records/places/market-state.ts'
import { hasPendingDowntime } from '../../rules/finance/pending-downtime.ts'
import { activeGroups, groupPlace } from '../../rules/party/party-groups.ts'
import { journeyUnderWay } from '../../rules/travel/journeys.ts'
import { defineCommand, nothingChanged } from '../define-command.ts'
import { moveGroup } from '../groups/move-group.ts'
import { withdrawJourneyTo } from '../travel/end-journeys.ts'

/** The DM moves the party to a place, or to none in particular. */
export const partyLocation = defineCommand({
  kind: 'party-location',
  batchable: true,
  schema: z.object({
    before: id.nullable(),
    locationId: id.nullable(),
    /** Where on a map the party stood, as canonical JSON. */
    beforePosition: z.string().optional(),
    /** The journey that ends there. */
    journeyId: id.optional(),
    groupId: id.optional(),
  }),
  describe: () => 'Move the party',
  // Each sentence stands for a pair: what is so now and what the sender saw. Without a position
  // now, the second pair holds the same empty value twice, so a `beforePosition` that was sent
  // doesn't matter then.
  terms(table, { before, beforePosition, groupId = mainGroupId }) {
    const { locationId: place, position } = groupPlace(table, groupId)
    const group = findById(activeGroups(table), groupId)
    const whose = group ? `${group.name}'s` : 'The party'
    return {
      [`${group?.name ?? 'The party'} moved elsewhere. Refresh before changing location.`]: [place, before],
      [`${whose} travel position changed. Refresh before choosing a location.`]: [position, position && beforePosition],
    }
  },
  run(context, { before: seen, locationId, journeyId, groupId = mainGroupId }) {
    const { locationId: current, position } = groupPlace(context.before, groupId)
    // A command whose own time lies before its arrival was held up on the way. It may end quietly
    // only if the party is already at the wanted place and has no free map position left, as that
    // would still have to be cleared.
    const hasWaited = context.now < context.arrivedAt
    // The DM took them there on another device meanwhile.
    if (hasWaited && current !== seen && current === locationId && !position) return nothingChanged
    // Everything below writes the main party's fields in the journal, so another group has to
    // leave the run here.
    if (groupId !== mainGroupId) return moveGroup(context, { groupId, locationId, journeyId })
    const market = readMarket(context.before.journal.market)
    must(!hasPendingDowntime(context.before), 'Approve or cancel pending downtime before moving the party.')
    const journey = journeyUnderWay(context.before, mainGroupId)
    assertMayArrive(journey, journeyId, locationId)
    const place = market.locations.find((location) => location.id === locationId)
    must(locationId === null || place, 'The party location no longer exists.')

    const { journal } = context.draft
    // The journey found above comes from `context.before`; the change has to go to the draft's own
    // record with the same id. Without a journey the id is undefined and nothing is found.
    const ended = journal.world?.journeys?.find((candidate) => candidate.id === journey?.id)
    if (ended) Object.assign(ended, { status: 'completed', decidedAt: context.now } satisfies Partial<Journey>)
    withdrawJourneyTo(context, mainGroupId, locationId)
    // A free position on a map and a chosen location exclude each other. It goes also when the
    // location is cleared, which leaves the party with neither.
    if (journal.world) delete journal.world.partyPosition
    journal.market ??= emptyMarket()
    journal.market.currentLocationId = locationId
    // The check above lets a journey through only once it has arrived, so having one at all is
    // enough here to call it an arrival.
    return context.writeEvent({
      summary: place
        ? `Party location: ${place.name}${journey ? ' (journey arrived)' : ''}`
        : 'Party location cleared; all shops available',
      forParty: true,
      ...(place && { locationId: place.id }),
    })
  },
})

/** A party on a journey moves only to where the journey has taken it. */
function assertMayArrive(journey: Journey | undefined, journeyId: string | undefined, locationId: string | null): void {
  const hasArrived = journey?.status === 'arrived'
  // Without a journey named by the sender, the move is a plain one, allowed only if no journey is
  // under way. The two refusals differ because an arrived party can still confirm its arrival.
  if (journeyId === undefined) {
    if (!journey) return
    refuse(
      hasArrived
        ? 'The party has arrived on a journey. Confirm Move party here, or stop the journey first.'
        : 'The party is on a journey. Stop it on the road before moving the party.',
    )
  }
  must(hasArrived && journey.id === journeyId, "This journey hasn't arrived. Refresh before moving the party.")
  // A journey with the destination "coast" admits only "coast". One that has no destination
  // location is compared with the wanted place itself, so any location will do, but never none.
  const destination = journey.destinationLocationId ?? locationId
  must(
    locationId !== null && locationId === destination,
    "Move the party to the journey's destination, or stop the journey first.",
  )
}
