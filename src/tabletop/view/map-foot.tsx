import { Suspense } from 'react'
import { useLedgerState, useRoomLink } from '#ledger/use-ledger.ts'
import type { MapPoint } from '#model/records/world/map-point.ts'
import { mapTabletopSettings } from '#model/records/world/tabletop-settings.ts'
import { characterToPlace } from '#model/rules/maps/character-to-place.ts'
import { mapMovementMode } from '#model/rules/maps/movement.ts'
import { seesNothing } from '#model/rules/maps/sight.ts'
import type { Seat } from '#storage/device/seat.ts'
import { lazyPart } from '#ui/lazy-part.tsx'
import { ErrorLine } from '#ui/messages/error-line.tsx'
import type { MapCameraControl } from '../camera/map-camera.ts'
import { MapLens } from '../frame/map-lens.tsx'
import { PlacingHint } from '../groups/placing-hint.tsx'
import { MoveRequestChips } from '../requests/move-request-chips.tsx'
import { waitingMoves } from '../requests/waiting-moves.ts'
import type { PersonalSketches } from '../sketches/use-personal-sketches.tsx'
import type { Toolbox } from '../tools/toolbox.ts'
import type { MapPings } from '../pings/map-pings.ts'
import { PingLines } from '../pings/ping-layer.tsx'
import { MovementChips } from '../turns/movement-chips.tsx'
import type { MapFight } from '../turns/use-map-fight.ts'
import { AwayTokenLine, CoveredTokenLine, OwnTokenLine } from './own-token-line.tsx'
import { PlayerViewBadge } from './player-view-badge.tsx'
import { ToolLine } from './tool-line.tsx'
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
  const { fog, vision } = mapTabletopSettings(map)
  const isDm = seat.role === 'dm'
  const asked = waitingMoves(table, map.id)
  const mustAsk = mapMovementMode(map) === 'approval'
  const isDark = !isDm && seesNothing(map)
  const { isStale } = useLedgerState()
  const isPaused = useRoomLink().viewOnly === true
  // Without a room, players aren't told how a fight goes.
  const isUntold = fight.isOn && !fight.order
  return (
    <div className="map-foot">
      <div className="map-foot-lines">
        {props.notice && (
          <p role="status" className="map-notice">
            {props.notice}
            <button type="button" className="link" onClick={props.dismissNotice}>
              Dismiss
            </button>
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
