/*
 * Lays the ways of a map's voyages over its picture. Each voyage becomes two polylines through the
 * same points, one beneath the other, and its status decides the look of the upper one: proposed
 * is shown as ahead, everything else as behind.
 */
import { clsx } from 'clsx'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { MapRecord } from '#model/records/world/map-record.ts'
import { voyagesOnMap } from '#model/rules/maps/map-record-entries.ts'
import { gridSquareCentre } from '#model/rules/maps/measure.ts'
import type { MapCameraControl } from '../camera/map-camera.ts'
import { linePoints, PictureDrawing } from '../camera/picture-drawing.tsx'
import './travel.css'

interface VoyageTrailsProps {
  table: CampaignTable
  map: MapRecord
  camera: MapCameraControl
}

/** The ways of ships over a map; one that waits for the DM's yes is dashed. */
export function VoyageTrails({ table, map, camera }: VoyageTrailsProps) {
  const voyages = voyagesOnMap(table, map)
  if (voyages.length === 0) return null
  return (
    <PictureDrawing camera={camera}>
      {(picture) =>
        voyages.map(({ id, route, status }) => {
          // The squares are turned into points with the grid stored in the route itself, not with
          // the map's present one, since their columns and rows were counted on that grid.
          const centres = route.points.map((square) => gridSquareCentre(route.grid, square))
          const points = linePoints(centres, picture)
          return (
            <g key={id} className="journey-trail">
              <polyline className="map-line map-line--under" points={points} />
              <polyline
                className={clsx('map-line', status === 'proposed' ? 'is-ahead' : 'is-behind')}
                points={points}
              />
            </g>
          )
        })
      }
    </PictureDrawing>
  )
}
