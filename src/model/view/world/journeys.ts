/*
 * Reduces the campaign's journeys to the copy that one viewer gets. shownJourneys picks the
 * journeys by asker, status and secret group, takes the sensitive fields out of each record and
 * puts them back one by one where their condition holds. The way comes from shownRoute, which
 * hands a covered map's points to visibleRuns and gets back the whole line or only its seen
 * pieces. Points, runs and the frozen frame go out only together with a map that is in
 * shownMapIds, so that check has to come first.
 */
import { findById } from '../../base/index-of-id.ts'
import { remembered } from '../../base/remembered.ts'
import { type Journey, openJourneyStatuses } from '../../records/party/journey.ts'
import type { MapPoint } from '../../records/world/map-point.ts'
import type { MapRecord } from '../../records/world/map-record.ts'
import { mapTabletopSettings } from '../../records/world/tabletop-settings.ts'
import { readWorld } from '../../records/world/world-state.ts'
import { playerSightTest } from '../../rules/maps/sight.ts'
import { isRefused, journeyGroupId, journeysOf } from '../../rules/travel/journeys.ts'
import { anyOf } from '../any-of.ts'
import { shownLocationIds } from '../places.ts'
import { visiblePurses } from '../people/purses.ts'
import { ownPurses, seat, secretGroups, setting } from '../setting.ts'
import { viewPart } from '../viewing.ts'
import { shownMapIds } from './maps.ts'
import { needsProtectedPlayerView } from './player-map-view.ts'

/** The rules of travel, without what the DM's food costs. */
export const shownTravel = viewPart(
  (viewing) => [readWorld(viewing.table.journal.world).travel],
  (travel) => travel && { paces: travel.paces, forcedMarch: travel.forcedMarch },
)

/** Everybody hears of a journey once the DM has reviewed it. */
const toldToAll: readonly Journey['status'][] = ['planned', 'active', 'stopped', 'arrived', 'completed']

/**
 * Gathers the mounts named in any journey's costs and keeps those whose holding lies with a purse
 * of the viewer. shownJourneys filters mountHoldingIds by this set, while the `mounts` value
 * itself goes to everybody who sees the journey.
 */
const ownMounts = viewPart(
  (viewing) => [journeysOf(viewing.table), viewing.table.holdings, ownPurses(viewing)],
  (journeys, holdings, own): ReadonlySet<string> => {
    const ids = journeys.flatMap(({ costs }) => costs.mountHoldingIds)
    return new Set(ids.filter((id) => own.has(findById(holdings, id)?.purseId ?? '')))
  },
)

/** What the viewer sees of a journey's way: the whole of it, or the pieces that lie open. */
const shownRoute = viewPart(
  (viewing) => [setting(viewing), seat(viewing), viewing.options],
  (table, actor, { tabletopProjected = false }) =>
    remembered((map: MapRecord) => {
      const isCovered = map.tabletop && needsProtectedPlayerView(mapTabletopSettings(map))
      const isSeen = playerSightTest(table, map, actor)
      return remembered((journey: Journey): Pick<Journey, 'points' | 'runs'> => {
        const { points, runs } = journey
        // Stored points and runs pass unchanged if there is nothing to test, if the map isn't
        // covered, or if the options say that the projection is done already. Otherwise stored
        // runs are dropped and worked out anew from the points.
        if (!points || !isCovered || tabletopProjected) return { ...(points && { points }), ...(runs && { runs }) }
        const seen = visibleRuns(points, isSeen)
        return seen === 'all' ? { points } : { runs: seen }
      })
    }),
)

/** So many steps of each leg are looked at. */
const steps = 24
const mostRuns = 200

/**
 * Walks the line in 24ths of each leg and collects neighbouring seen points into runs. From (0,0)
 * to (24,0) it visits x = 0, 1, 2 and so on to 24; if 10 to 14 are covered, the runs are 0–9 and
 * 15–24.
 */
function visibleRuns(points: readonly MapPoint[], isSeen: (point: MapPoint) => boolean): MapPoint[][] | 'all' {
  const runs: MapPoint[][] = [[]]
  let isWhole = true
  const visit = ({ x, y }: MapPoint) => {
    if (isSeen({ x, y })) return void runs.at(-1)?.push({ x, y })
    isWhole = false
    // A new run starts only after one that has points, so a long covered stretch makes one gap
    // instead of an empty run per step.
    if (runs.at(-1)?.length) runs.push([])
  }
  for (const [index, to] of points.entries()) {
    const from = points[index - 1]
    // The first point has no leg before it, and the loop ends at step 23 because `to` is visited
    // on its own; otherwise corners would stand twice in a run.
    for (let step = 1; from && step < steps; step += 1) {
      const share = step / steps
      visit({ x: from.x + (to.x - from.x) * share, y: from.y + (to.y - from.y) * share })
    }
    visit(to)
  }
  // A single seen point draws no line and is dropped, as is an empty last run. A way that is
  // covered throughout gives an empty list, not 'all'.
  return isWhole ? 'all' : runs.filter((run) => run.length > 1).slice(0, mostRuns)
}

/** The journeys that concern everybody, and the viewer's own requests. */
export const shownJourneys = viewPart(
  (viewing) => [
    journeysOf(viewing.table),
    readWorld(viewing.table.journal.world).maps,
    ownPurses(viewing),
    ownMounts(viewing),
    secretGroups(viewing),
    visiblePurses(viewing),
    shownMapIds(viewing),
    shownLocationIds(viewing),
    shownRoute(viewing),
  ],
  (journeys, maps, own, mounts, secret, people, mapIds, places, routeOn) => {
    const placeOf = (locationId: string | null | undefined) => (places.has(locationId ?? '') ? locationId : undefined)
    // The viewer's own requests stay in whatever their status, even for a secret group; both other
    // conditions bind only the journeys of others.
    const shown = journeys.filter(
      (journey) =>
        own.has(journey.requestedBy) || (toldToAll.includes(journey.status) && !secret.has(journeyGroupId(journey))),
    )
    return anyOf(shown)?.map((journey): Journey => {
      // Whatever isn't taken out here reaches every viewer of the journey through `told`. A new
      // field that is not for everybody must be named here and put back below under its condition.
      const { message, reason, mapId = '', points: _, runs: _runs, frozen, costs, ...rest } = journey
      const { originLocationId, destinationLocationId, ...told } = rest
      const isOwn = own.has(journey.requestedBy)
      // Nobody looks at the ways of journeys that are over, and every step of a token would uncover them anew. But who was
      // denied may ask for another way.
      const isLookedAt = openJourneyStatuses.includes(journey.status) || (isOwn && isRefused(journey))
      const map = isLookedAt && mapIds.has(mapId) ? findById(maps, mapId) : undefined
      const { points, runs } = map ? routeOn(map)(journey) : {}
      const { fare, payerId } = costs
      return {
        ...told,
        ...(isOwn && message !== undefined && { message }),
        ...(isOwn && reason?.showToPlayer && { reason }),
        ...(map && { mapId }),
        ...(points && {
          points: points.map(({ x, y, locationId }) => ({ x, y, ...(placeOf(locationId) && { locationId }) })),
        }),
        ...(runs && { runs }),
        ...(placeOf(originLocationId) && { originLocationId }),
        ...(placeOf(destinationLocationId) && { destinationLocationId }),
        costs: {
          rations: costs.rations,
          mounts: costs.mounts,
          payerId: payerId !== null && own.has(payerId) ? payerId : null,
          mountHoldingIds: costs.mountHoldingIds.filter((id) => mounts.has(id)),
          ...(fare && own.has(fare.payerId) && { fare }),
        },
        ...(frozen && { frozen: shownFrozen(frozen, people, map !== undefined) }),
      }
    })
  },
)

/**
 * The duration is told to all who see the journey. Travellers whom the viewer can't see are left
 * out, so the list may be shorter than the real company.
 */
function shownFrozen(
  { frame, fingerprint, legDeciMiles, durationMinutes, travellerIds }: NonNullable<Journey['frozen']>,
  people: ReadonlySet<string>,
  isOnShownMap: boolean,
): Journey['frozen'] {
  return {
    ...(isOnShownMap && { frame, fingerprint, legDeciMiles }),
    durationMinutes,
    travellerIds: travellerIds.filter((id) => people.has(id)),
  }
}
