/*
 * Draws a journey over the map and sums it up in a button for the map's corner. The trail is split
 * into the way travelled and the way still to go, and PictureDrawing supplies the picture by which
 * map points become polyline points. Trail and chip both call travelledShare with the elapsed
 * minutes, so the place where the line changes and the percentage in the chip follow the same
 * measure.
 */
import { clsx } from 'clsx'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { Journey } from '#model/records/party/journey.ts'
import type { MapPoint } from '#model/records/world/map-point.ts'
import type { MapRecord } from '#model/records/world/map-record.ts'
import { pointAlongLegs } from '#model/rules/maps/measure.ts'
import { groupBadge } from '#model/rules/party/group-badge.ts'
import { isPartySplit } from '#model/rules/party/party-groups.ts'
import {
  currentJourneyLeg,
  journeyLegWeights,
  nextJourneyPlace,
  travelledShare,
} from '#model/rules/travel/journey-progress.ts'
import { journeyPlaceName } from '#model/rules/travel/journeys.ts'
import type { MapCameraControl } from '../camera/map-camera.ts'
import { linePoints, PictureDrawing } from '../camera/picture-drawing.tsx'
import { campaignDay, JourneyProgressBar } from './journey-progress.tsx'
import { legTerrainLabel, travelDays } from './journey-words.ts'
import '#party/groups/groups.css'
import './travel.css'

interface TrailProps {
  table: CampaignTable
  journey: Journey
  map: MapRecord
  camera: MapCameraControl
}

/** The way of a journey on its map: what lies behind, and what lies ahead. */
export function JourneyTrail({ table, journey, map, camera }: TrailProps) {
  // A journey that belongs to another map leaves no trail on this one.
  if (journey.mapId !== map.id) return null
  const { behind, ahead } = trailOf(journey)
  // While the party is together this is false, which clsx drops, so the group's colour appears
  // only once the party is split.
  const colour = isPartySplit(table) && `g-${groupBadge(table, journey.groupId).colour}`
  return (
    <PictureDrawing camera={camera}>
      {(picture) => (
        <g className={clsx('journey-trail', colour)}>
          {[...ahead, behind].map((line, index) => {
            // The travelled line is last in the list, so SVG paints it over the lines ahead; the
            // under stroke comes first for the same reason. The class is picked by comparing with
            // behind by identity, so trailOf must not hand out one array for both roles.
            const points = linePoints(line, picture)
            return (
              // oxlint-disable-next-line react/no-array-index-key -- lines have no name
              <g key={index}>
                <polyline className="map-line map-line--under" points={points} />
                <polyline className={clsx('map-line', line === behind ? 'is-behind' : 'is-ahead')} points={points} />
              </g>
            )
          })}
        </g>
      )}
    </PictureDrawing>
  )
}

function trailOf(journey: Journey): { behind: readonly MapPoint[]; ahead: readonly (readonly MapPoint[])[] } {
  const { points, runs = [], frozen, status, elapsedMinutes } = journey
  // Without points there is nothing to measure progress along, so the separate runs are drawn as
  // way ahead.
  if (!points) return { behind: [], ahead: runs }
  // Before departure the whole line lies ahead, whatever the elapsed minutes say.
  if (status === 'planned' || !frozen) return { behind: [], ahead: [points] }
  const here = pointAlongLegs(points, journeyLegWeights(journey), travelledShare(journey, elapsedMinutes))
  const leg = currentJourneyLeg(journey)
  // The point reached ends one line and starts the other, so they meet without a gap. With points
  // A, B, C, D and current leg 1, behind is A, B, here and ahead is here, C, D.
  return { behind: [...points.slice(0, leg + 1), here], ahead: [[here, ...points.slice(leg + 1)]] }
}

interface ChipProps {
  table: CampaignTable
  journey: Journey
  isDm: boolean
  onOpen: () => void
}

/** A journey that is under way, in a corner of the map. */
export function JourneyChip({ table, journey, isDm, onOpen }: ChipProps) {
  const { status, elapsedMinutes, frozen, legs, groupId, destinationLocationId } = journey
  const hasArrived = status === 'arrived'
  const destination = journeyPlaceName(table, destinationLocationId)
  const group = isPartySplit(table) ? `${groupBadge(table, groupId).name} · ` : ''
  const percent = Math.round(travelledShare(journey, elapsedMinutes) * 100)
  const where = hasArrived
    ? `Arrived near ${destination || 'the end of the route'}`
    : `On the road · Day ${campaignDay(table)}`
  // The index may hit no leg, for instance when the list is empty, hence the check before the
  // terrain is named.
  const leg = legs[currentJourneyLeg(journey)]
  // Stays undefined for a player, whose chip then names the destination instead of the next place.
  const next = isDm ? nextJourneyPlace(table, journey) : undefined
  const waiting = isDm ? 'waiting for you to move the party in' : 'waiting for the DM'
  const bound = destination && `bound for ${destination}`
  // Parts that don't apply are falsy and are filtered out before joining, so no stray separator is
  // left.
  const details = [
    frozen && `${travelDays(elapsedMinutes)} of ${travelDays(frozen.durationMinutes)} days`,
    leg && legTerrainLabel(leg),
    hasArrived ? waiting : next ? `next: ${next}` : bound,
  ]
  return (
    <button type="button" className="journey-chip" onClick={onOpen}>
      <strong>
        <span>
          {group}
          {where}
        </span>{' '}
        <span>{percent}%</span>
      </strong>
      <JourneyProgressBar journey={journey} />
      <span className="small hint">{details.filter(Boolean).join(' · ')}</span>
    </button>
  )
}
