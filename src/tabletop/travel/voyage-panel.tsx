/*
 * Offers the ships and ports a voyage can be planned between, shows the way drawn between them,
 * and hands it to the voyage request. The planner holds the choice and the route; these components
 * read them from it and send changes back through its methods, so map and panel show the same way.
 * The one state kept here is the text somebody is typing. A ship and a destination come first,
 * because choosing either begins an empty route. Handing on follows a fixed order: store the
 * route, finish the plan, then change the page.
 */
import { useRouter } from '@tanstack/react-router'
import { Undo2 } from 'lucide-react'
import { useState } from 'react'
import { findById } from '#model/base/index-of-id.ts'
import { attempt } from '#model/base/refusal.ts'
import { countOf } from '#model/base/text.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { readMarket } from '#model/records/places/market-state.ts'
import type { MapRecord } from '#model/records/world/map-record.ts'
import { formatMiles, formatWaypointText, gridSquareCentre, legDays } from '#model/rules/maps/measure.ts'
import { placeAnchors } from '#model/rules/places/location-anchor.ts'
import { voyagesAnchorId } from '#shell/links/anchors.ts'
import { navigateTo } from '#shell/links/navigate-to.ts'
import { Button } from '#ui/controls/button.tsx'
import { IconButton } from '#ui/controls/icon-button.tsx'
import { SelectField } from '#ui/controls/select.tsx'
import { TextField } from '#ui/controls/text-field.tsx'
import { ErrorLine } from '#ui/messages/error-line.tsx'
import type { RoutePlanner } from './use-route-planner.ts'
import { legTiles, parseVoyageWaypoints, setPendingVoyageRoute, voyagePointLabel } from './voyage-route.ts'

interface VoyageProps {
  planner: RoutePlanner
  voyage: NonNullable<RoutePlanner['voyage']>
  map: MapRecord
  table: CampaignTable
}

/** Which ship shall sail, and to which port of the map. */
export function VoyageChoice({ planner, voyage, map, table }: VoyageProps) {
  const { ships, ship, destinationId, hasEnds } = voyage
  // This has to be asked before the ships are counted: without a grid the list of ships is empty
  // too, and the next message would blame the harbour instead of the map.
  if (!map.grid) return <p>Ship voyages route on gridded maps only. Choose a map with a grid.</p>
  if (ships.length === 0)
    return (
      <p>
        No ship you can command is docked at a place anchored on this map. Docked ships with no voyage under way appear
        here.
      </p>
    )
  const { locations } = readMarket(table.journal.market)
  // A port whose place isn't in the market's list still gets an entry under this stand-by name, so
  // it can be chosen all the same.
  const nameOf = (placeId: string) => findById(locations, placeId)?.name ?? 'Unknown place'
  // A place may be anchored more than once, and the set keeps one option for each: anchors at p1,
  // p2 and p1 give p1 and p2. The port where the ship lies is taken out further down.
  const ports = new Set(placeAnchors(map).map(({ locationId }) => locationId))
  return (
    <div className="route-part">
      <div className="route-ports">
        <SelectField
          label="Ship"
          none="Choose a ship"
          options={ships.map(({ id, name, milesPerDay }) => ({
            value: id,
            label: `${name} · ${milesPerDay} mi/day`,
          }))}
          value={ship?.id}
          onChange={(shipId) => planner.chooseVoyage({ shipId })}
        />
        {ship && (
          <SelectField
            label="To"
            none="Choose a destination"
            options={[...ports]
              .filter((placeId) => placeId !== ship.locationId)
              .map((placeId) => ({ value: placeId, label: nameOf(placeId) }))}
            value={destinationId}
            onChange={(destinationId) => planner.chooseVoyage({ destinationId })}
          />
        )}
      </div>
      {ship && <p className="small hint">From {nameOf(ship.locationId)}</p>}
      {ship && destinationId && !hasEnds && (
        <ErrorLine>Both ports must have reviewed anchors inside the grid.</ErrorLine>
      )}
    </div>
  )
}

/** The way between the ports: how to draw it, how far it is, and where it is needed. */
export function VoyageWay({ planner, voyage, map, table }: VoyageProps) {
  // The hook stands before the early return below, since React needs the same hooks in the same
  // order at each render.
  const router = useRouter()
  const { legs, points } = planner
  // These squares include both ports, first and last. Whatever wants just the waypoints between
  // them has to cut off the two ends.
  const { ship, destinationId, squares } = voyage
  const { grid } = map
  if (!ship || !grid) return null
  // Matched to the legs by place: tiles[0] belongs to legs[0]. Each count is the leg's feet
  // divided by the feet of a tile and rounded, so 30 feet on tiles of 10 make 3.
  const tiles = legTiles(map, squares)
  const pace = ship.milesPerDay
  // Lengths are tenths of a mile: legs of 125 and 80 add up to 205, which is 20.5 miles. Days are
  // worked out from this only where the pace is above 0.
  const total = legs.reduce((sum, length) => sum + length, 0)
  // Leg number n runs from point n to point n + 1, so there is one more point than there are legs.
  // The empty text only covers an index beyond the points.
  const name = (index: number) => {
    const point = points[index]
    return point ? voyagePointLabel(table, map, point, index) : ''
  }
  // No React hook in spite of its name: it runs when the button is pressed, and may therefore be
  // defined after the early return.
  const useRoute = () => {
    // The ports go along with the waypoints: two waypoints make four squares. When the planner
    // opens this route again it drops the first and the last, so leaving the ports out here would
    // lose real waypoints. The grid is kept beside the squares, which mean nothing without it.
    setPendingVoyageRoute({
      propertyId: ship.id,
      destinationId,
      mapRoute: { mapId: map.id, grid, points: [...squares] },
    })
    // Empties the plan, yet the ship and squares of this render stay as they were, so the address
    // below can still be built from them.
    planner.finish()
    // The way is handed on: nobody has to be asked whether it may be lost.
    navigateTo(router, `/features/properties#${voyagesAnchorId(ship.id)}`, { ignoreBlocker: true })
  }
  // The sum, the legs and the button that hands the way on appear only once there are measured
  // legs. A fault leaves the legs empty, so a way that can't be measured can't be sent. No
  // waypoint is needed: two ports alone make one leg.
  return (
    <>
      <div className="route-entry">
        <p className="small hint">
          Tap the map to add waypoints; they snap to tile centres using the map&rsquo;s diagonal rule. Tap a waypoint to
          remove it; drag to move it.
        </p>
        <IconButton
          label="Undo last waypoint"
          title="Undo last waypoint (Backspace)"
          disabled={!planner.canUndo}
          onClick={planner.removeLast}
        >
          <Undo2 className="ico" aria-hidden />
        </IconButton>
      </div>
      <TilesField planner={planner} squares={squares.slice(1, -1)} grid={grid} />
      <ErrorLine>{planner.fault}</ErrorLine>
      {legs.length > 0 && (
        <>
          <p className="route-total">
            <strong className="figure">{formatMiles(total)}</strong> total
            <span className="small hint">
              {countOf(
                tiles.reduce((sum, count) => sum + count, 0),
                'tile',
              )}
              {pace > 0 && ` · ${legDays(total, pace).toFixed(2)} days travel`} · {countOf(legs.length, 'leg')}
            </span>
          </p>
          <ol className="route-legs">
            {legs.map((length, leg) => (
              // oxlint-disable-next-line react/no-array-index-key -- a leg is known by its place
              <li key={leg}>
                <p>
                  <strong>
                    {name(leg)} → {name(leg + 1)}
                  </strong>
                  <span className="figure">
                    {countOf(tiles[leg] ?? 0, 'tile')} · {formatMiles(length)}
                  </span>
                </p>
                <span className="small hint">
                  {pace > 0
                    ? `Sea · ${legDays(length, pace).toFixed(2)} days at ${pace} mi/day`
                    : 'Sea · ship speed not set'}
                </span>
              </li>
            ))}
          </ol>
          <Button variant="ghost" disabled={!planner.canUndo} onClick={planner.clear}>
            Clear route
          </Button>
          <p className="small hint">
            Returns to the existing voyage form. Payer, budget, crew, cargo and berth checks there are unchanged.
          </p>
          <div className="route-send">
            <Button onClick={useRoute}>Use in voyage request</Button>
          </div>
        </>
      )}
    </>
  )
}

type Squares = VoyageProps['voyage']['squares']

/** The squares between the ports, for whoever types them. */
function TilesField({
  planner,
  squares,
  grid,
}: Pick<VoyageProps, 'planner'> & { squares: Squares; grid: NonNullable<MapRecord['grid']> }) {
  // The drawn way as text. It is both what the field shows by default and the mark by which typed
  // text is known to be still current.
  const drawn = formatWaypointText(squares)
  // Typed text is kept with the drawn text it belongs to. As soon as a waypoint is moved on the
  // map the two differ, and the field falls back to the drawing without any effect having to reset
  // it.
  const [typed, setTyped] = useState<{ text: string; drawn: string; fault: string }>()
  // What was typed stays as it is until something else is drawn.
  const { text, fault } = typed?.drawn === drawn ? typed : { text: drawn, fault: '' }
  // Runs at each keystroke. Text that can be read replaces all waypoints at once; text that can't
  // leaves the route alone and is kept with its fault, so that half-written input isn't wiped
  // away.
  const type = (next: string) => {
    // A refusal comes back as a string, squares as an array. More than 98 squares are refused,
    // which with the two ports makes 100 points. A refusal without words gets a text of its own,
    // or no error would show.
    const read = attempt(() => parseVoyageWaypoints(next, grid))
    if (typeof read === 'string') return setTyped({ text: next, drawn, fault: read || 'Invalid route.' })
    planner.draw(read.map((square) => gridSquareCentre(grid, square)))
    // Stores the text the drawing will have after the next render, not the present one. With the
    // old text the field would take the typing for outdated and rewrite it under the cursor.
    return setTyped({ text: next, drawn: formatWaypointText(read), fault: '' })
  }
  return (
    <div className="route-part">
      <TextField
        label="Intermediate route tiles"
        placeholder="Column,row; column,row (optional)"
        value={text}
        onChange={type}
      />
      <ErrorLine>{fault}</ErrorLine>
      <p className="small hint">
        The existing typed field, kept in sync with the drawing. Columns and rows start at 1.
      </p>
    </div>
  )
}
