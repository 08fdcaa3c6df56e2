/*
 * Builds journey records and the commands that carry them, without running any. A drawn route
 * becomes a proposal, either fresh or as a change to an existing journey, whose choices are then
 * brought in line with the present travel settings. Other functions turn a journey back into a
 * proposal, wrap it as a save command, or prepare the downtime in which it moves.
 */
import { cutText } from '#model/base/text.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { Journey, JourneyLeg, RoutePoint } from '#model/records/party/journey.ts'
import { mainGroupId } from '#model/records/party/party-group.ts'
import { travelSettings } from '#model/records/party/travel-settings.ts'
import type { MapRecord } from '#model/records/world/map-record.ts'
import { readWorld } from '#model/records/world/world-state.ts'
import { journeyPlanName } from '#model/rules/travel/journeys.ts'
import { mountCount } from '#model/rules/travel/quote-journey.ts'
import { randomId } from '#contract/cryptography.ts'
import type { DeviceCommand } from '#storage/ops/run-command.ts'
import { campaignNow } from '#storage/state/room-link.ts'

/** A way as it was drawn. */
export interface DrawnRoute {
  points: readonly RoutePoint[]
  /** The land of each leg. */
  terrain: readonly JourneyLeg[]
}

/**
 * With a base, the group, pace, costs and creation time come from it, and groupId here is ignored.
 */
interface Proposal {
  id: string
  requestedBy: string
  message?: string | undefined
  groupId: string
  /** The journey that is being changed. */
  base?: Journey | undefined
}

/**
 * How a journey goes by the travel settings and with the animals of today, if it was planned with others: nobody could save
 * it as it is.
 */
export function newTerms(table: CampaignTable, { pace, forcedMarchHours, costs }: Journey): Partial<Journey> {
  // Returns just the fields that have to change; an empty object means that the old terms still
  // hold.
  const { preset, milesPerDay } = pace
  const { paces, forcedMarch } = travelSettings(readWorld(table.journal.world).travel)
  // Where forced marches aren't allowed the limit is 0, so any extra hours are dropped.
  const mostHours = forcedMarch.allowed ? forcedMarch.maxExtraHours : 0
  // Each holding is counted by itself, to find those that no longer yield a mount.
  const mountHoldingIds = costs.mountHoldingIds.filter((id) => mountCount(table, [id]) > 0)
  // A journey saved at the normal pace of 24 miles, where the setting is now 18, gets 18; a custom
  // pace is kept. Four extra hours under a limit of two become two.
  return {
    ...(mountHoldingIds.length < costs.mountHoldingIds.length && { costs: { ...costs, mountHoldingIds } }),
    ...(preset !== 'custom' && paces[preset] !== milesPerDay && { pace: { preset, milesPerDay: paces[preset] } }),
    ...(forcedMarchHours > mostHours && { forcedMarchHours: mostHours }),
  }
}

export function journeyFromRoute(
  table: CampaignTable,
  { points, terrain }: DrawnRoute,
  map: MapRecord,
  { id, requestedBy, message, base, ...chosen }: Proposal,
): Journey {
  const { paces } = travelSettings(readWorld(table.journal.world).travel)
  // The main group is left out of the record below: a journey without groupId is the main group's.
  const groupId = base ? base.groupId : chosen.groupId
  // The terms from newTerms are spread last so that they override the pace, hours and costs copied
  // from the base. Origin and destination are the places of the first and last point, or null if
  // these are bare points on the map.
  return {
    id,
    status: 'proposed',
    requestedBy,
    ...(groupId !== undefined && groupId !== mainGroupId && { groupId }),
    ...(message !== undefined && { message: cutText(message, 500) }),
    mapId: map.id,
    points: points.map(({ x, y, locationId }) => ({ x, y, ...(locationId !== undefined && { locationId }) })),
    legs: terrain.map(({ environment, biome }) => ({ environment, ...(biome && { biome }) })),
    originLocationId: points[0]?.locationId ?? null,
    destinationLocationId: points.at(-1)?.locationId ?? null,
    pace: base?.pace ?? { preset: 'normal', milesPerDay: paces.normal },
    forcedMarchHours: base?.forcedMarchHours ?? 0,
    costs: base?.costs ?? { rations: false, mounts: false, payerId: null, mountHoldingIds: [] },
    elapsedMinutes: 0,
    downtimeIds: [],
    createdAt: base?.createdAt ?? campaignNow(),
    ...(base && newTerms(table, base)),
  }
}

/** The journey as a proposal again, which another review has to fix anew. */
export function resetJourneyProposal(journey: Journey, changes: Partial<Journey> = {}): Journey {
  // Takes out what the last review fixed. The status, elapsed time and downtimes are set after the
  // changes, so a caller can't carry them over by accident.
  const { frozen: _, decidedAt: _at, ...plan } = journey
  return { ...plan, ...changes, status: 'proposed', elapsedMinutes: 0, downtimeIds: [] }
}

/**
 * The state before is null for a journey that isn't saved yet; otherwise it is the record the
 * change started from.
 */
export function saveJourney(before: Journey | null, journey: Journey): DeviceCommand {
  return { kind: 'party-journey', journeyId: journey.id, before, journey }
}

/** Prepares the days that take a journey along, and other groups' journeys with it. */
export function journeyDowntimePlan(
  table: CampaignTable,
  journey: Journey,
  days: number,
  others: readonly string[] = [],
): Extract<DeviceCommand, { kind: 'downtime-plan' }> {
  // Each call makes a new id, so calling twice gives two different plans. Callers that need a
  // repeatable one overwrite it, as approveJourney does with the batch id.
  return {
    id: randomId(),
    kind: 'downtime-plan',
    name: journeyPlanName(table, journey),
    days,
    journeyId: journey.id,
    ...(others.length > 0 && { journeyIds: [...others] }),
  }
}
