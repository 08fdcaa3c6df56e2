/*
 * Lets a voyage be measured on a gridded map and turns the typed tiles into a route. Each change
 * of map or text goes through choose, which has readRoute build the points from port to port,
 * keeps the raw input here and hands the route, or undefined, to the parent. Text that cannot be
 * read thus stays in the field with its fault, while the parent has no route and shows the manual
 * duration. A route set from outside replaces what was typed.
 */
import { type ReactNode, useState } from 'react'
import { findById } from '#model/base/index-of-id.ts'
import { attempt, refuse } from '#model/base/refusal.ts'
import type { Voyage } from '#model/records/fleet/voyage.ts'
import type { MapRecord } from '#model/records/world/map-record.ts'
import { portSquare } from '#model/rules/fleet/port-square.ts'
import { formatWaypointText, gridPathFeet } from '#model/rules/maps/measure.ts'
import { parseVoyageWaypoints } from '#tabletop/travel/voyage-route.ts'
import { SelectField } from '#ui/controls/select.tsx'
import { TextField } from '#ui/controls/text-field.tsx'
import { ErrorLine } from '#ui/messages/error-line.tsx'

type MapRoute = NonNullable<Voyage['mapRoute']>

interface VoyageRouteMapProps {
  /** Those that show both ports. */
  maps: readonly MapRecord[]
  originId: string
  destinationId: string
  route: MapRoute | undefined
  set: (route: MapRoute | undefined) => void
  /** How long the voyage takes: with a route what comes of it, else a field. */
  children: ReactNode
}

/** On which map a voyage is measured, and by which squares it leads. */
export function VoyageRouteMap({ maps, originId, destinationId, route, set, children }: VoyageRouteMapProps) {
  // What was typed holds until the way comes from elsewhere.
  const [typed, setTyped] = useState<{ route: MapRoute | undefined; mapId: string; text: string; fault: string }>()
  // Typed input counts only while its route is the very object that the parent holds. Otherwise
  // the text is made from the route itself, without its first and last points, since those are the
  // ports: of four points the middle two are shown.
  const { mapId, text, fault } =
    typed && typed.route === route
      ? typed
      : { mapId: route?.mapId ?? '', text: formatWaypointText(route?.points.slice(1, -1) ?? []), fault: '' }
  const choose = (chosenId: string, squares: string) => {
    // No map chosen means nothing to read, which is a valid choice and not a fault. A refusal
    // inside readRoute is caught by attempt and comes back as its message.
    const read = chosenId
      ? attempt(() => readRoute(findById(maps, chosenId), originId, destinationId, squares))
      : undefined
    const isRead = typeof read === 'object'
    const next = isRead ? read : undefined
    // Stores the same object that goes to set below, which is what makes the identity check above
    // hold. After a failed reading both sides are undefined, so text and fault remain visible.
    setTyped({
      route: next,
      mapId: chosenId,
      text: squares,
      fault: isRead || !chosenId ? '' : read || 'Invalid route.',
    })
    set(next)
  }
  return (
    <>
      <SelectField
        label="Voyage route map"
        none="Manual duration / no mapped route"
        options={maps.map(({ id, name, grid }) => ({ value: id, label: `${name} · ${grid?.feetPerTile} ft tiles` }))}
        value={mapId}
        onChange={(value) => choose(value, '')}
      />
      {mapId && (
        <div className="grid gap-1">
          <TextField
            label="Intermediate route tiles"
            placeholder="Column,row; column,row (optional)"
            value={text}
            onChange={(text) => choose(mapId, text)}
          />
          <ErrorLine>{fault}</ErrorLine>
        </div>
      )}
      {route ? (
        <p className="work-quote work-wide">
          Route distance: <strong>{Number(gridPathFeet(route.grid, route.points).toFixed(2))} ft</strong>. Duration uses
          the ship’s reviewed miles per day. Route position follows approved downtime; blocked voyages stop on the map.{' '}
          {children}
        </p>
      ) : (
        children
      )}
      <p className="small hint work-wide">
        Optional: choose a gridded map with anchors for both ports. Enter intermediate tiles to follow a river,
        coastline or sea route. Columns and rows start at 1.
      </p>
    </>
  )
}

/**
 * Runs inside attempt, so a refusal here ends as an error line under the field.
 */
function readRoute(map: MapRecord | undefined, originId: string, destinationId: string, text: string): MapRoute {
  if (!map?.grid) return refuse('Choose a map with reviewed origin and destination anchors.')
  const outside = () => refuse('Both port anchors must be inside the grid.')
  const from = portSquare(map, originId) ?? outside()
  const to = portSquare(map, destinationId) ?? outside()
  // The ports are always the ends and the typed tiles lie between them in the order given. The
  // grid is stored with the points, so the distance can be measured from the route alone.
  return { mapId: map.id, grid: map.grid, points: [from, ...parseVoyageWaypoints(text, map.grid), to] }
}
