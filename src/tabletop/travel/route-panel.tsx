/*
 * Shows the side panel in which a party journey is planned, a ship voyage is chosen or a map's
 * scale is set. The planner holds the route and does the changes; the panel picks its parts from
 * the planner's state and sends each action back to it. Setting the scale comes before the rest
 * and hides both kinds of route. A party journey then needs a `frame` to measure by, and its
 * totals and actions wait until there is at least one leg. Typed waypoints go through `parsePoint`
 * and join the same route as tapped ones.
 */
import { Undo2, X } from 'lucide-react'
import { type ReactNode, useState } from 'react'
import { plainFigures } from '#model/base/money/read-number.ts'
import { countOf } from '#model/base/text.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { RoutePoint } from '#model/records/party/journey.ts'
import { readFleet } from '#model/records/fleet/fleet-state.ts'
import type { MapPoint } from '#model/records/world/map-point.ts'
import type { MapRecord } from '#model/records/world/map-record.ts'
import { formatMiles, legDayRange, legDays } from '#model/rules/maps/measure.ts'
import { placeAnchors } from '#model/rules/places/location-anchor.ts'
import { runWithContextGuard } from '#shell/drafts/context-guard.ts'
import { DraftNotice } from '#shell/drafts/draft-notice.tsx'
import { Button } from '#ui/controls/button.tsx'
import { Form } from '#ui/controls/form.tsx'
import { IconButton } from '#ui/controls/icon-button.tsx'
import { SegmentedControl } from '#ui/controls/segmented-control.tsx'
import { Select, SelectField } from '#ui/controls/select.tsx'
import { LinkButton } from '#ui/controls/text-button.tsx'
import { TextField } from '#ui/controls/text-field.tsx'
import { ErrorLine } from '#ui/messages/error-line.tsx'
import { SidePanel } from '../frame/side-panel.tsx'
import { parseTerrainValue, terrainOptions, terrainValue, waypointLabel } from './journey-words.ts'
import { ScaleBarEditor } from './scale-bar-editor.tsx'
import { VoyageChoice, VoyageWay } from './voyage-panel.tsx'
import type { RoutePlanner } from './use-route-planner.ts'
import './travel.css'

/**
 * What the panel needs from around it. `children` appear once a party route has a leg, while
 * `requests` show even on a map without a scale, though not during a voyage or while the scale is
 * set.
 */
interface RoutePanelProps {
  planner: RoutePlanner
  map: MapRecord
  table: CampaignTable
  /**
   * Decides who may set or change the scale. Others are told to ask the DM.
   */
  isDm: boolean
  /**
   * Turns miles into days for the figures shown here; the route itself doesn't depend on it.
   */
  milesPerDay: number
  /** What can be done with the way. */
  children: ReactNode
  /** What waits already. */
  requests: ReactNode
}

/** The route planner: how to draw, how far it is, and what the land is like. */
export function RoutePanel({ planner, map, table, isDm, milesPerDay, children, requests }: RoutePanelProps) {
  // `scale` is the bar being set right now, not the one that the map has already: that one is
  // `map.scale`, which `measureText` reads.
  const { scale, frame, legs, route, voyage } = planner
  // Belongs to the panel and not to the planner, so switching between tapping and typing leaves
  // the route as it is.
  const [entry, setEntry] = useState<'tap' | 'type'>('tap')
  return (
    <SidePanel
      title={scale ? "Set this map's scale" : voyage ? 'Voyage route' : 'Plan a journey'}
      closeLabel="Close route planner"
      onClose={planner.close}
      className="route-panel"
    >
      <p className="small hint">
        {map.name} · {measureText(map)}
        {isDm && frame?.kind === 'scale' && !scale && (
          <>
            {' · '}
            <LinkButton onClick={planner.beginScale}>Change scale</LinkButton>
          </>
        )}
      </p>
      <p role="status" className="read-aloud">
        {planner.told}
      </p>
      <DraftNotice of={planner.edit} />
      {scale && <ScaleBarEditor planner={planner} scale={scale} map={map} table={table} />}
      {!scale && (voyage ?? readFleet(table.journal.fleet).vessels.length > 0) && (
        <SegmentedControl
          label="Route kind"
          value={voyage ? 'ship' : 'party'}
          onChange={(kind) => {
            // Kept as a function because it may have to wait. Either start replaces what is being
            // drawn, so with steps to undo it goes through the context guard first; with none, it
            // runs at once.
            const begin = () => (kind === 'ship' ? planner.startVoyage() : planner.start())
            if (planner.canUndo) runWithContextGuard(begin)
            else begin()
          }}
          options={{ party: 'Party journey', ship: 'Ship voyage' }}
        />
      )}
      {!scale && voyage && <VoyageChoice planner={planner} voyage={voyage} map={map} table={table} />}
      {!frame && !scale && !voyage && (
        <div className="route-part">
          <p>
            <strong>Routes need a scale.</strong> {map.name} has no grid or scale bar yet.
          </p>
          {isDm ? (
            <Button onClick={planner.beginScale}>Set this map&rsquo;s scale</Button>
          ) : (
            <p className="hint">Ask the DM to set this map&rsquo;s scale.</p>
          )}
        </div>
      )}
      {voyage && planner.isDrawing && <VoyageWay planner={planner} voyage={voyage} map={map} table={table} />}
      {frame && !scale && !voyage && (
        <>
          <div className="route-entry">
            <SegmentedControl
              label="Waypoint input"
              value={entry}
              onChange={setEntry}
              options={{ tap: 'Tap to add', type: 'Type instead' }}
            />
            <IconButton
              label="Undo last waypoint"
              title="Undo last waypoint (Backspace)"
              disabled={!planner.canUndo}
              onClick={planner.removeLast}
            >
              <Undo2 className="ico" aria-hidden />
            </IconButton>
          </div>
          {entry === 'tap' ? (
            <p className="small hint">
              Tap the map to add waypoints. Points near a place snap to it (dashed ring). Drag a waypoint to move it;
              tap a leg to insert one; tap a waypoint to remove it.
            </p>
          ) : (
            <WaypointList planner={planner} map={map} label={(point) => waypointLabel(table, point)} />
          )}
          <ErrorLine>{planner.fault}</ErrorLine>
          {legs.length > 0 && <RouteLegs planner={planner} table={table} milesPerDay={milesPerDay} />}
          {legs.length > 0 && children}
          <Button variant="ghost" disabled={route.waypoints.length === 0} onClick={planner.clear}>
            Clear route
          </Button>
        </>
      )}
      {!scale && !voyage && requests}
    </SidePanel>
  )
}

/**
 * A grid comes before a scale bar when a map has both, and the scale is mentioned just for want of
 * a grid.
 */
function measureText({ grid, scale }: MapRecord): string {
  if (!grid) return scale ? `scale bar ${scale.distance} ${scale.unit}` : 'no scale yet'
  const miles = grid.feetPerTile / 5280
  // Whole miles are shown as miles, anything else in feet. With 5280 feet to the mile, 26400 feet
  // read "5 mi", while 7920 would be 1.5 miles and stay "7920 ft".
  const tile = Number.isInteger(miles) ? `${miles} mi` : `${grid.feetPerTile} ft`
  return `${grid.columns} × ${grid.rows} grid · ${tile} tiles`
}

function RouteLegs({ planner, table, milesPerDay }: Pick<RoutePanelProps, 'planner' | 'table' | 'milesPerDay'>) {
  // `legs`, `terrain` and the waypoints are matched by position: leg 0 runs from waypoint 0 to
  // waypoint 1, so there is one leg fewer than waypoints.
  const { legs, terrain, route } = planner
  // The days of the whole way are worked out from this sum. Adding up the legs' own figures, each
  // rounded to two decimals, could give a slightly different total.
  const total = legs.reduce((sum, length) => sum + length, 0)
  const name = (index: number) => {
    // A leg asks for the name at its own index and at the next one. An index without a waypoint
    // gives an empty name instead of an error.
    const point = route.waypoints[index]
    return point ? waypointLabel(table, point) : ''
  }
  return (
    <>
      <p className="route-total">
        <strong className="figure">{formatMiles(total)}</strong> total
        <span className="small hint">
          {legDays(total, milesPerDay).toFixed(2)} days travel · {countOf(legs.length, 'leg')} · {milesPerDay} mi/day
        </span>
      </p>
      <ol className="route-legs">
        {legs.map((length, leg) => {
          // Takes the whole list and not just this length, because the day on which a leg begins
          // depends on the legs before it.
          const { startDay, endDay } = legDayRange(legs, leg, milesPerDay)
          return (
            // oxlint-disable-next-line react/no-array-index-key -- a leg is known by its place
            <li key={leg}>
              <p>
                <strong>
                  {name(leg)} → {name(leg + 1)}
                </strong>
                <span className="figure">
                  {formatMiles(length)} · {legDays(length, milesPerDay).toFixed(2)} d
                </span>
              </p>
              <Select
                aria-label={`Leg ${leg + 1} terrain`}
                options={terrainOptions}
                value={terrainValue(terrain[leg] ?? { environment: 'Roads' })}
                onChange={(value) => planner.setTerrain(leg, parseTerrainValue(value))}
              />
              <span className="small hint">
                {startDay === endDay ? `Day ${startDay}` : `Days ${startDay}–${endDay}`} of the journey
              </span>
            </li>
          )
        })}
      </ol>
      <p className="small hint">
        You choose each leg&rsquo;s terrain; Coinreckoner doesn&rsquo;t read the artwork. Terrain is recorded as the
        party&rsquo;s travel environment while they&rsquo;re on that leg.
      </p>
    </>
  )
}

interface WaypointListProps {
  planner: RoutePlanner
  map: MapRecord
  label: (point: RoutePoint) => string
}

/** The waypoints as a list, for whoever types them. */
function WaypointList({ planner, map, label }: WaypointListProps) {
  // The chosen place and the typed text are kept apart, so adding by one way doesn't empty the
  // other.
  const [placeId, setPlaceId] = useState('')
  const [text, setText] = useState('')
  const [fault, setFault] = useState('')
  const places = placeAnchors(map)
  // Looked up on each render instead of being stored. It is undefined while nothing is chosen, and
  // also if the chosen place loses its anchor on this map; either way the button is off.
  const place = places.find(({ locationId }) => locationId === placeId)
  const addTyped = () => {
    const point = parsePoint(text)
    // Sets and clears in one go: a point that can be read also removes the message left by an
    // earlier attempt.
    setFault(point ? '' : 'Enter a point as x%, y% (0–100).')
    // Leaves the text in the field, so that it can be corrected instead of typed anew.
    if (!point) return
    // A typed point carries no `locationId` from here, unlike one from the list of places.
    planner.addAt(point)
    setText('')
  }
  return (
    <div className="route-part">
      <ol aria-label="Waypoints in order" className="lines">
        {planner.route.waypoints.map((point, index) => (
          // oxlint-disable-next-line react/no-array-index-key -- a waypoint is known by its place
          <li key={index}>
            <span>
              {index === 0 ? 'Start' : `${index + 1} ·`} {label(point)}
            </span>
            <IconButton label={`Remove waypoint ${index + 1}`} onClick={() => planner.remove(index)}>
              <X className="ico" aria-hidden />
            </IconButton>
          </li>
        ))}
      </ol>
      <div className="route-add">
        <SelectField
          label="Add a place"
          none="Choose an anchored place…"
          options={places.map((anchor) => ({ value: anchor.locationId, label: label(anchor) }))}
          value={placeId}
          onChange={setPlaceId}
        />
        <Button
          variant="secondary"
          disabled={!place}
          onClick={({ currentTarget }) => {
            // The whole anchor is handed over, with its `locationId` and not just its coordinates,
            // so the planner can tell a place from a bare point.
            if (place) planner.addAt(place)
            setPlaceId('')
            // The button is off now: whoever uses the keyboard chooses the next place.
            currentTarget.parentElement?.querySelector('select')?.focus()
          }}
        >
          Add place
        </Button>
      </div>
      <Form
        className="route-add"
        onSend={(form) => {
          addTyped()
          // Back to the field, whether or not the point was accepted, so that several can be typed
          // in a row.
          form.querySelector('input')?.focus()
        }}
      >
        <TextField label="Or a point (x%, y%)" placeholder="76.3, 54" value={text} onChange={setText} />
        <Button type="submit" variant="secondary" disabled={text.trim() === ''}>
          Add point
        </Button>
      </Form>
      <ErrorLine>{fault}</ErrorLine>
      <p className="for-keys small hint">
        Keyboard: arrow keys pan under the crosshair, Enter adds a waypoint there, Backspace removes the last one.
      </p>
    </div>
  )
}

/** "76.3, 54", and "76,3; 54" for half of Europe. */
function parsePoint(text: string): MapPoint | undefined {
  // Digits, with at most one decimal part after a point or a comma, then perhaps a percent sign.
  // There is no room for a minus, so negative figures fail here and need no check later.
  // `String.raw` keeps the backslashes for the pattern.
  const figure = String.raw`(\d+(?:[.,]\d+)?)\s*%?`
  // A comma can be a decimal sign or the separator, and the pattern sorts it out by backtracking.
  // In "76,54" the first figure takes everything, finds no second one, and gives the comma back:
  // 76 and 54. In "76,3 54" the space separates, so the comma stays decimal. Without a match, the
  // empty list leaves both figures undefined.
  const [, ...found] = new RegExp(`^${figure}(?:\\s*[,;]\\s*|\\s+)${figure}$`).exec(plainFigures(text)) ?? []
  // Map points are shares of the picture, so 54 becomes 0.54. The comma has to become a point
  // first, since `Number('76,3')` is NaN.
  const [x, y] = found.map((share) => Number(share.replace(',', '.')) / 100)
  // Compared with undefined because 0 is a valid share, at the left or top edge. 100 gives exactly
  // 1 and is let in; 100.5 is refused.
  return x !== undefined && y !== undefined && x <= 1 && y <= 1 ? { x, y } : undefined
}
