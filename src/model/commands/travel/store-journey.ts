import { type Journey, openJourneyStatuses } from '../../records/party/journey.ts'
import { journeysOf } from '../../rules/travel/journeys.ts'
import type { CommandContext } from '../command-context.ts'
import { draftWorld } from '../groups/draft-group.ts'

const mostKept = 1000

/** Stores a journey, in place of the one that it was; the oldest that is over goes when there is no room for another. */
export function storeJourney(context: CommandContext, journey: Journey): void {
  const others = journeysOf(context.before).filter(({ id }) => id !== journey.id)
  const oldest = others.findIndex(({ status }) => !openJourneyStatuses.includes(status))
  const kept = others.length < mostKept ? others : others.toSpliced(oldest, 1)
  draftWorld(context).journeys = [...kept, journey]
}
