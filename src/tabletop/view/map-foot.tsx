import type { MapPoint } from '#model/records/world/map-point.ts'
import { characterToPlace, mapMovementMode } from '#model/rules/maps/movement.ts'
import type { Seat } from '#storage/device/seat.ts'
import type { TokenActions } from '../actions/token-actions.ts'
import type { MapCameraControl } from '../camera/map-camera.ts'
import { MapLens } from '../frame/map-lens.tsx'
import { GroupDock } from '../groups/group-dock.tsx'
import { PlacingHint } from '../groups/placing-hint.tsx'
import { MoveRequestChips } from '../requests/move-request-chips.tsx'
import { waitingMoves } from '../requests/waiting-moves.ts'
import type { PersonalSketches } from '../sketches/use-personal-sketches.tsx'
import type { SceneTools } from '../tools/scene-tools.ts'
import { OwnTokenLine } from './own-token-line.tsx'
import { PlayerViewBadge } from './player-view-badge.tsx'
import { ToolLine } from './tool-line.tsx'
import type { Travel } from './use-travel.ts'
import type { ViewActions } from './use-view-actions.ts'
import type { MapViewportProps } from './viewport-props.ts'

interface MapFootProps {
  props: MapViewportProps
  seat: Seat
  camera: MapCameraControl
  tools: SceneTools
  sketches: PersonalSketches
  travel: Travel
  actions: ViewActions
  tokenActions: TokenActions
  /** What "Center" goes to. */
  centre: MapPoint | undefined
}

/** What goes on, and what can be done next, along the lower edge of the map. */
export function MapFoot({ props, seat, camera, tools, sketches, travel, actions, tokenActions, centre }: MapFootProps) {
  const { map, table, setup, point, tileMode } = props
  const isDm = seat.role === 'dm'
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
        {tools.feedback}
        {isDm && <PlayerViewBadge />}
        {props.tileMode && <OwnTokenLine character={characterToPlace(table, map, seat)} claim={tools.claim} />}
        {!isDm && tileMode && map.grid && mapMovementMode(map) === 'approval' && (
          <MoveRequestChips map={map} requests={waitingMoves(table, map.id)} />
        )}
        {tools.tool === 'place' ? (
          <PlacingHint group={tools.group} />
        ) : (
          <ToolLine {...{ setup, point, tools, sketches }} isPlanning={travel.planner.isOpen} />
        )}
      </div>
      {isDm && (
        <GroupDock map={map} maps={props.maps} tools={tools} tokenActions={tokenActions} place={actions.placeGroup} />
      )}
      <MapLens camera={camera} canCentre={centre !== undefined} onCentre={() => centre && camera.centreOn(centre)} />
    </div>
  )
}
