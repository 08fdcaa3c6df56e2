import { clamp } from '../../base/clamp.ts'
import { cutText } from '../../base/text.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import type { Journey } from '../../records/party/journey.ts'
import type { PartyPosition } from '../../records/party/party-position.ts'
import { legIndexAt, minutesToDays, pointAlongLegs } from '../maps/measure.ts'
import { journeyPlaceName } from './journeys.ts'

/** The length of each leg as the review fixed it; where it isn't known, all count alike. */
export function journeyLegWeights({ frozen, legs }: Pick<Journey, 'frozen' | 'legs'>): readonly number[] {
  return frozen?.legDeciMiles ?? legs.map(() => 1)
}

/** How much of the way lies behind after some minutes. */
export function travelledShare({ frozen }: Pick<Journey, 'frozen'>, minutes: number): number {
  return frozen ? Math.min(1, minutes / frozen.durationMinutes) : 0
}

const travelling = 'On the road'

/** What is said of those who are still out there, but not bound for anywhere any more. */
export function haltedText(description: string): string {
  return description.startsWith(`${travelling} to `) ? travelling : description
}

/** Where the travellers are after some minutes on the road. */
export function journeyPosition(table: CampaignTable, journey: Journey, minutes: number): PartyPosition {
  const { points = [], mapId, legs, destinationLocationId } = journey
  const share = travelledShare(journey, minutes)
  const weights = journeyLegWeights(journey)
  const { environment = 'Other', biome } = legs[legIndexAt(weights, share)] ?? {}
  const destination = journeyPlaceName(table, destinationLocationId)
  const onTheRoad = destination ? `${travelling} to ${destination}` : travelling
  const description = cutText(share === 1 && destination ? `Arrived near ${destination}` : onTheRoad, 200)
  const { x, y } = (share === 1 && points.at(-1)) || pointAlongLegs(points, weights, share)
  return { x: clamp(x, 0, 1), y: clamp(y, 0, 1), mapId, environment, ...(biome && { biome }), description }
}

/** The leg that the travellers are on, counted from 0. */
export function currentJourneyLeg(journey: Journey): number {
  return journey.frozen ? legIndexAt(journeyLegWeights(journey), travelledShare(journey, journey.elapsedMinutes)) : 0
}

/** From 0 to 1. */
export function journeyProgress(journey: Journey): number {
  const isOver = journey.status === 'arrived' || journey.status === 'completed'
  return isOver ? 1 : travelledShare(journey, journey.elapsedMinutes)
}

/** Where one leg ends and the next begins, as shares of the whole way. */
export function journeyProgressTicks(weights: readonly number[]): number[] {
  const total = weights.reduce((sum, weight) => sum + weight, 0)
  if (total === 0) return []
  let run = 0
  return weights.slice(0, -1).map((weight) => (run += weight) / total)
}

/** The length of the whole way, once a review fixed it. */
export function journeyDeciMiles({ frozen }: Pick<Journey, 'frozen'>): number {
  return frozen?.legDeciMiles?.reduce((sum, length) => sum + length, 0) ?? 0
}

/** The next place on the way of somebody who travels. */
export function nextJourneyPlace(table: CampaignTable, journey: Journey): string | undefined {
  if (journey.status !== 'active') return undefined
  const ahead = journey.points?.slice(currentJourneyLeg(journey) + 1)
  const next = ahead?.find(({ locationId }) => locationId !== undefined)
  return next && journeyPlaceName(table, next.locationId)
}

/** The days of downtime that the rest of a journey takes. */
export const journeyDaysLeft = ({ frozen, elapsedMinutes }: Journey): number =>
  minutesToDays((frozen?.durationMinutes ?? 1440) - elapsedMinutes)
