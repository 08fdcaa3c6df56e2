/*
 * Fixes the route, the travellers and the prices of a journey when it is reviewed, and can put
 * several reviewed journeys into a copy of the campaign. quoteJourney depends on the frozen part
 * made here and refuses a journey without it. The table passed in stays as it was.
 */
import { findById } from '../../base/index-of-id.ts'
import { must, refuse } from '../../base/refusal.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import type { Journey } from '../../records/party/journey.ts'
import { travelSettings } from '../../records/party/travel-settings.ts'
import { measureJourneyRoute } from '../maps/measure.ts'
import { journeyGroupId, journeysOf } from './journeys.ts'
import { groupTravellers } from './travellers.ts'

/**
 * A journey as the DM reviews it: its way, its travellers and its prices hold from then on, whatever becomes of the map.
 * Until it departs, each review fixes them anew.
 */
export function freezeJourneyForReview(table: CampaignTable, journeyId: string): Journey {
  const journey = findById(journeysOf(table), journeyId) ?? refuse('This journey no longer exists.')
  const { status, frozen, elapsedMinutes, mapId = '' } = journey
  // On the road nothing is measured or priced again: the same journey comes back. One without a
  // frozen part counts as 0 minutes long and is refused as arrived.
  if (status === 'active') {
    must(elapsedMinutes < (frozen?.durationMinutes ?? 0), 'This journey has arrived.')
    return journey
  }
  must(status !== 'arrived', 'This journey has arrived. Confirm Move party here')
  must(status === 'proposed' || status === 'planned', 'Only a proposed, planned or ongoing journey can be reviewed.')
  const { world } = table.journal
  const map = findById(world?.maps ?? [], mapId) ?? refuse("The journey's map no longer exists.")
  const { rations, mounts } = travelSettings(world?.travel)
  // A proposed journey becomes planned here. The new frozen part replaces an earlier one as a
  // whole, so nothing of the last review lingers.
  return {
    ...journey,
    status: 'planned',
    frozen: {
      ...measureJourneyRoute(map, journey),
      travellerIds: groupTravellers(table, journeyGroupId(journey)).map(({ id }) => id),
      unitCopper: { rations: rations.unitCopper, mounts: mounts.unitCopper },
    },
  }
}

/** The campaign with these journeys as they are reviewed. */
export function withReviewedJourneys(table: CampaignTable, journeyIds: readonly string[]): CampaignTable {
  const { world } = table.journal
  // Each journey is frozen against the same unchanged table before any is put in place, so a
  // refusal for one id leaves no half-reviewed campaign.
  const reviewed = new Map(journeyIds.map((id) => [id, freezeJourneyForReview(table, id)]))
  if (!world || reviewed.size === 0) return table
  const journeys = journeysOf(table).map((journey) => reviewed.get(journey.id) ?? journey)
  return { ...table, journal: { ...table.journal, world: { ...world, journeys } } }
}
