/*
 * Writes travel settings and journeys into the campaign's world, putting the secret text where
 * Ana's player must not read it; the route's mapId is that of the cellar which coveredMaps adds.
 */
import type { Secret } from './secret.ts'

/** What Ben's player wrote about a journey and the DM thinks of it, and one that came to nothing. */
export const plannedWays: Secret = ({ journal: { world } }, { text, extra }) => {
  const journey = {
    requestedBy: 'ben',
    message: text,
    reason: { text, showToPlayer: false },
    mapId: 'm3',
    points: [
      { x: 0.1, y: 0.2 },
      { x: 0.9, y: 0.2 },
    ],
    legs: [{ environment: 'Underground' as const }],
    pace: { preset: 'normal' as const, milesPerDay: 24 },
    forcedMarchHours: 0,
    costs: { rations: true, mounts: false, payerId: 'ben', mountHoldingIds: [] },
    elapsedMinutes: 0,
    downtimeIds: [],
    createdAt: 5,
  }
  // Goes into the planned journey alone; the denied one below is stored without it.
  const frozen = { durationMinutes: 900, travellerIds: ['ana', 'shade'], unitCopper: { rations: 5, mounts: 8 } }
  if (!world) return
  const forcedMarch = { allowed: true, maxExtraHours: 2 }
  world.travel = { paces: { slow: 18, normal: 24, fast: 30 }, forcedMarch, rations: { name: text, unitCopper: 5 } }
  world.journeys = [{ ...journey, id: 'way', status: 'planned', frozen }]
  // One campaign has a single journey here, the other two.
  if (extra) world.journeys.push({ ...journey, id: 'other-way', status: 'denied' })
}
