/*
 * Draws the lower edge of the map: a stack of status lines, a dock for what the DM has selected,
 * and the lens that works the camera. MapFoot keeps no state of its own. It derives a handful of
 * flags from the seat, the map, the fight and the ledger, and these flags switch the lines on and
 * off. The last line tells what a press on the map does now, and ToolLine settles that by
 * precedence. PlayerViewBadge keeps a clock, because its notice depends on time that passes as
 * well as on stored status.
 */
import { Suspense, useEffect, useState, useSyncExternalStore } from 'react'
import { useLedgerState, useRoomLink } from '#ledger/use-ledger.ts'
import { noticeDelay, playerViewStatus, renderNotice } from '#maps/sight/player-view-status.ts'
import { usePlayersSee } from '#maps/sight/use-players-see.ts'
import type { MapPoint } from '#model/records/world/map-point.ts'
import { mapTabletopSettings } from '#model/records/world/tabletop-settings.ts'
import { characterToPlace } from '#model/rules/maps/character-to-place.ts'
import { mapMovementMode } from '#model/rules/maps/movement.ts'
import { seesNothing } from '#model/rules/maps/sight.ts'
import { useStored } from '#platform/store.ts'
import type { Seat } from '#storage/device/seat.ts'
import { LinkButton } from '#ui/controls/text-button.tsx'
import { lazyPart } from '#ui/lazy-part.tsx'
import { ErrorLine } from '#ui/messages/error-line.tsx'
import type { MapCameraControl } from '../camera/map-camera.ts'
import { MapLens } from '../frame/map-lens.tsx'
import { setupTools } from '../frame/setup-tools.ts'
import { PlacingHint } from '../groups/placing-hint.tsx'
import { MoveRequestChips } from '../requests/move-request-chips.tsx'
import { waitingMoves } from '../requests/waiting-moves.ts'
import type { PersonalSketches } from '../sketches/use-personal-sketches.tsx'
import type { Toolbox } from '../tools/toolbox.ts'
import type { MapPings } from '../pings/map-pings.ts'
import { PingLines } from '../pings/ping-layer.tsx'
import { pingName } from '../pings/ping-shapes.ts'
import { MovementChips } from '../turns/movement-chips.tsx'
import type { MapFight } from '../turns/use-map-fight.ts'
import { AwayTokenLine, CoveredTokenLine, OwnTokenLine } from './own-token-line.tsx'
import type { Travel } from './use-travel.ts'
import type { ViewActions } from './use-view-actions.ts'
import type { MapViewportProps } from './viewport-props.ts'

/** Loads with the first tokens that are selected. */
const GroupDock = lazyPart(async () => (await import('../groups/group-dock.tsx')).GroupDock)

interface MapFootProps {
  props: MapViewportProps
  seat: Seat
  camera: MapCameraControl
  tools: Toolbox
  sketches: PersonalSketches
  pings: MapPings
  fight: MapFight
  travel: Travel
  actions: ViewActions
  /** What "Center" goes to. */
  centre: MapPoint | undefined
}

/** What goes on, and what can be done next, along the lower edge of the map. */
export function MapFoot({ props, seat, camera, tools, sketches, travel, actions, centre, ...rest }: MapFootProps) {
  const { pings, fight } = rest
  const { movement } = fight
  const { map, table, setup, point, tileMode } = props
  // Both serve one question further down: with fog on, or vision anything but off, the movement
  // chips are told that the map is covered.
  const { fog, vision } = mapTabletopSettings(map)
  const isDm = seat.role === 'dm'
  // Requests that still wait keep the chips on screen even when the map's mode is no longer
  // approval, so a player doesn't lose sight of them after a change of mode.
  const asked = waitingMoves(table, map.id)
  const mustAsk = mapMovementMode(map) === 'approval'
  // False for the DM whatever the map hides. For a player it swaps the line on covered tokens for
  // one general notice, and takes the movement chips away.
  const isDark = !isDm && seesNothing(map)
  const { isStale } = useLedgerState()
  // Compared with true, so a link that says nothing about viewOnly counts as not paused. Here a
  // pause takes away just the move requests.
  const isPaused = useRoomLink().viewOnly === true
  // Without a room, players aren't told how a fight goes.
  const isUntold = fight.isOn && !fight.order
  // The dock has a Suspense boundary to itself, without a fallback: while its code loads, the
  // lines and the lens stay where they are.
  return (
    <div className="map-foot">
      <div className="map-foot-lines">
        {props.notice && (
          <p role="status" className="map-notice">
            {props.notice}
            <LinkButton onClick={props.dismissNotice}>Dismiss</LinkButton>
          </p>
        )}
        {isStale && <ErrorLine>Handouts could not be refreshed. Showing the last loaded handouts.</ErrorLine>}
        {tools.feedback}
        {isDm && <PlayerViewBadge mapId={map.id} />}
        <AwayTokenLine {...props} seat={seat} />
        {props.tileMode && (
          <OwnTokenLine
            character={movement.myTurn ? characterToPlace(table, map, seat) : undefined}
            claim={tools.claim}
          />
        )}
        {!isDm && !isPaused && tileMode && map.grid && (mustAsk || asked.length > 0) && (
          <MoveRequestChips map={map} mustAsk={mustAsk} requests={asked} />
        )}
        {isDark ? (
          <p role="status" className="map-notice">
            Everything here is hidden for now.
          </p>
        ) : (
          <CoveredTokenLine map={map} table={props.table} />
        )}
        {!isDm && !isDark && tileMode && map.grid && !movement.combat && !isUntold && (
          <MovementChips movement={movement} isCovered={fog.enabled || vision !== 'off'} />
        )}
        <PingLines pings={pings} isPinging={tools.tool === 'ping'} />
        {tools.tool === 'place' ? (
          <PlacingHint group={tools.group} />
        ) : (
          <ToolLine {...{ setup, point, tools, pings, sketches }} isPlanning={travel.planner.isOpen} />
        )}
      </div>
      <Suspense>
        {isDm && (tools.selection.ids.length > 0 || tools.selection.isAdding) && (
          <GroupDock {...props} tools={tools} place={actions.placeGroup} />
        )}
      </Suspense>
      <MapLens camera={camera} canCentre={centre !== undefined} onCentre={() => centre && camera.centreOn(centre)} />
    </div>
  )
}

interface ToolLineProps extends Pick<MapViewportProps, 'setup' | 'point'> {
  tools: Pick<Toolbox, 'tool' | 'toolLabel' | 'measurement'>
  pings: Pick<MapPings, 'color'>
  sketches: Pick<PersonalSketches, 'active'>
  /** A journey's way is being drawn. */
  isPlanning: boolean
}

/** What a press on the map does now. */
function ToolLine({ setup, point, tools, pings, sketches, isPlanning }: ToolLineProps) {
  const { measurement, toolLabel } = tools
  const color = useStored(pings.color)
  // The ping tool names its colour, in lower case after the dot, as in "Ping · red" for a colour
  // called Red. Other tools go by their own label.
  const inHand = tools.tool === 'ping' ? `Ping · ${pingName(color).toLowerCase()}` : toolLabel
  // Both functions are handed over detached from measurement, so neither may rely on `this`. React
  // also compares what read returns, so it has to give the same value until something has changed.
  const length = useSyncExternalStore(measurement.subscribe, measurement.read)
  // Sketching outranks a journey being planned, and that outranks the tool in hand. This matches
  // the surface, where active sketches take the press first.
  const own = sketches.active ? 'Personal annotations' : isPlanning ? 'Plan journey' : inHand
  // A setup tool that is armed outranks all of the above, since the next press then belongs to its
  // form.
  const armed = setupTools.find(({ tool }) => tool === setup?.tool)
  const text = armed ? armedText(armed, point) : own
  return (
    // A phone has room for it only while nothing else says what to do.
    <p role="status" className="map-tool-line" data-waiting={(armed && !armed.opensPanel && !point) || undefined}>
      {length ? `${text} · ${length}` : text}
    </p>
  )
}

/**
 * Without a name of its own a tool goes by its label. One named "Pin" that opens no panel reads
 * "Pin: press the map to place it", and once a point is set, the longer text about its panel.
 */
function armedText({ label, name = label, opensPanel }: (typeof setupTools)[number], point: ToolLineProps['point']) {
  if (opensPanel) return name
  return point ? `${name}: fill in its panel, or press the map to move the pin` : `${name}: press the map to place it`
}

/** Tells the DM when players wait for their picture of a map longer than usual. What went wrong is told on every screen. */
function PlayerViewBadge({ mapId }: { mapId: string }) {
  // Joined is checked after the last hook and not here, because the hooks below have to run in the
  // same order in each render.
  const { joined } = useRoomLink()
  const status = useStored(playerViewStatus)
  // A snapshot, not a running clock: it moves on when the timer below fires. It has to come from
  // performance.now(), as it is weighed against firstChangeAt on that same scale.
  const [now, setNow] = useState(() => performance.now())
  const { firstChangeAt } = status
  useEffect(() => {
    // Nothing waits, so there is no moment to wake up for.
    if (firstChangeAt === undefined) return
    // Wakes the badge just after the delay is over. With a noticeDelay of 500, a change at 1000
    // and the time now 1200, the timer runs 1000 + 500 + 20 - 1200 = 320 ms. The extra 20 keep the
    // new snapshot past the threshold. A negative result fires at once.
    const timer = setTimeout(() => setNow(performance.now()), firstChangeAt + noticeDelay + 20 - performance.now())
    // Another first change, or leaving the map, cancels the old timer, so it can't set the clock
    // for a wait that is over.
    return () => clearTimeout(timer)
  }, [firstChangeAt])
  const seen = usePlayersSee(mapId)
  const notice = seen && renderNotice(status, seen, now)
  if (!joined || !notice) return null
  return (
    <p role="status" className="map-notice">
      {notice}
    </p>
  )
}
