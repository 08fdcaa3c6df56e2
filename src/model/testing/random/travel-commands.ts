/*
 * Builds random travel commands: proposing a journey, changing or deciding one, moving a group to
 * a place, and altering the travel rules. `someJourney` reads the current rules for pace and
 * forced march, so a settings command affects journeys drawn after it. The other makers look up
 * stored journeys and send what they found as `before`.
 */
import { canonicalJson } from '../../base/canonical-json.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import type { Journey } from '../../records/party/journey.ts'
import { defaultTravelSettings, travelSettings } from '../../records/party/travel-settings.ts'
import { readWorld } from '../../records/world/world-state.ts'
import { currentGroupId, groupPlace, partyGroupIds } from '../../rules/party/party-groups.ts'
import { journeyGroupId, journeysOf } from '../../rules/travel/journeys.ts'
import type { Chance } from './chance.ts'
import type { CommandMaker } from './command-maker.ts'

const somePoint = (chance: Chance) => ({ x: chance.below(100) / 100, y: chance.below(100) / 100 })

/** A way over the land, as the DM draws it or Ana's player. */
const someJourney = (table: CampaignTable, chance: Chance): Journey => {
  // One draw settles requester, group, rations and payer together, so a player's journey is for
  // Ana's own group and is paid from the fund.
  const byPlayer = chance.below(2) === 0
  const { paces, forcedMarch } = travelSettings(readWorld(table.journal.world).travel)
  const preset = chance.pick(['slow', 'normal', 'fast'] as const) ?? 'normal'
  // Two to five points; each leg joins two neighbours, so four points need three legs. The forced
  // march bound has 1 added to include the maximum: 0 allows only 0, and 3 allows 0 to 3.
  const points = Array.from({ length: 2 + chance.below(4) }, () => somePoint(chance))
  return {
    id: `way-${chance.below(1_000_000)}`,
    status: 'proposed',
    requestedBy: byPlayer ? 'ana' : 'dm',
    groupId: byPlayer ? currentGroupId(table, 'ana') : chance.pick(partyGroupIds(table)),
    mapId: 'land',
    points,
    legs: points.slice(1).map(() => ({ environment: 'Roads' })),
    pace: { preset, milesPerDay: paces[preset] },
    forcedMarchHours: chance.below(1 + forcedMarch.maxExtraHours),
    costs: { rations: !byPlayer, mounts: false, payerId: byPlayer ? null : 'fund', mountHoldingIds: [] },
    elapsedMinutes: 0,
    downtimeIds: [],
    createdAt: 5,
  }
}

/** The party plans its ways and arrives; the days that take it there are among the finances. */
export const randomTravelCommands = [
  (table, chance) => {
    const journey = someJourney(table, chance)
    return { kind: 'party-journey', journeyId: journey.id, before: null, journey }
  },
  (table, chance) => {
    // Proposed journeys always stay in the choice, without using a draw. Each other one stays only
    // on a draw of 0 out of four.
    const before = chance.pick(journeysOf(table).filter(({ status }) => status === 'proposed' || chance.below(4) === 0))
    // Takes out what belongs to an earlier decision, so the journey can be proposed afresh with no
    // time elapsed. The decided variant below keeps these fields and changes only the status.
    const { frozen: _, decidedAt: _at, ...plan } = { ...before }
    const proposed = {
      ...plan,
      status: 'proposed' as const,
      elapsedMinutes: 0,
      downtimeIds: [],
      message: 'Along the river',
    }
    const decided = { ...before, status: chance.pick(['denied', 'cancelled', 'stopped']) }
    const journey = chance.below(2) ? proposed : decided
    return { kind: 'party-journey', journeyId: before?.id, before, journey }
  },
  (table) => {
    // Without an arrived journey the group id is undefined, and the command still goes out, with
    // no journey id. The destination is the market's first location, not one taken from the
    // journey.
    const arrived = journeysOf(table).find(({ status }) => status === 'arrived')
    const groupId = arrived && journeyGroupId(arrived)
    const { locationId: before, position } = groupPlace(table, groupId)
    const locationId = table.journal.market?.locations[0]?.id ?? null
    const beforePosition = position && canonicalJson(position)
    return { kind: 'party-location', groupId, before, beforePosition, locationId, journeyId: arrived?.id }
  },
  ({ journal }, chance) => {
    const forcedMarch = { allowed: true, maxExtraHours: chance.below(4) }
    const after = chance.below(3) ? { ...defaultTravelSettings(), forcedMarch } : null
    return { kind: 'travel-settings', before: readWorld(journal.world).travel ?? null, after }
  },
] as const satisfies readonly CommandMaker[]
