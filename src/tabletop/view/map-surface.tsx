import { type KeyboardEvent, type MouseEvent, useMemo } from 'react'
import { MapArtwork } from '#maps/map-artwork.tsx'
import type { MapPoint } from '#model/records/world/map-point.ts'
import type { MapToken } from '#model/records/world/map-token.ts'
import { mapTabletopSettings } from '#model/records/world/tabletop-settings.ts'
import type { MapPlaceRecord } from '#model/rules/maps/map-record-entries.ts'
import type { MapCameraControl } from '../camera/map-camera.ts'
import { PictureLayer, Standing, StandingLayer } from '../camera/map-layers.tsx'
import type { ShownKinds } from '../frame/layers-panel.tsx'
import type { PersonalSketches } from '../sketches/use-personal-sketches.tsx'
import { waitingMoves } from '../requests/waiting-moves.ts'
import { TokenLayer } from '../tokens/token-layer.tsx'
import type { SceneTools } from '../tools/scene-tools.ts'
import { FogShade } from './fog-shade.tsx'
import { GridSquares } from './grid-squares.tsx'
import { isSeen } from './map-records.ts'
import { groupRecordsByPoint, type RecordIcon, RecordIcons } from './record-icons.tsx'
import { type PressTaker, useMapPointer, useMapWheel } from './use-map-pointer.ts'
import type { MapViewportProps } from './viewport-props.ts'

interface MapSurfaceProps extends Pick<MapViewportProps, 'map' | 'table' | 'groupPins' | 'tileMode' | 'point'> {
  isDm: boolean
  camera: MapCameraControl
  /** The map lies where it belongs. */
  isPlaced: boolean
  ratio: number | undefined
  onRatio: (ratio: number) => void
  tools: SceneTools
  sketches: PersonalSketches
  records: readonly MapPlaceRecord[]
  selected: readonly MapPlaceRecord[]
  shown: ShownKinds
  gridShown: boolean
  isPlacing: boolean
  onTap: (point: MapPoint) => void
  onPressIcon: (icon: RecordIcon) => void
  onPressToken: (token: MapToken, event: MouseEvent) => void
  onKeyDown: (event: KeyboardEvent<HTMLElement>) => void
}

/** The map itself: its picture with all that is drawn on it, and what stands on it. */
export function MapSurface(props: MapSurfaceProps) {
  const { map, table, groupPins, isDm, camera, isPlaced, ratio, tools, sketches, shown, selected } = props
  const { fog } = mapTabletopSettings(map)
  const taker: PressTaker = {
    down(point, tokenId, additive) {
      if (!sketches.active) return !props.isPlacing && tools.pointerDown(point, tokenId, additive)
      sketches.down(point)
      return true
    },
    move(point) {
      if (sketches.active) sketches.move(point)
      else tools.pointerMove(point)
    },
    hover(point) {
      if (!sketches.active) tools.pointerMove(point)
    },
    up(point) {
      if (sketches.active) sketches.up(point)
      else tools.pointerUp(point)
    },
    cancel() {
      if (sketches.active) sketches.cancel()
      else tools.cancel()
    },
  }
  const { handlers, hasMoved } = useMapPointer({ camera, taker, onTap: props.onTap })
  useMapWheel(camera)

  const tokens = useMemo(
    () => (map.tokens ?? []).filter((token) => token.kind !== 'ship' && isSeen(isDm)(token)),
    [map.tokens, isDm],
  )
  const hasTokens = map.grid !== undefined && props.tileMode && shown.has('Combatant')
  const groups = useMemo(
    () =>
      groupRecordsByPoint(
        props.records.filter(({ kind }) => kind !== 'Combatant'),
        shown,
      ),
    [props.records, shown],
  )
  return (
    // oxlint-disable-next-line jsx-a11y/no-noninteractive-element-interactions -- a map is moved, with the arrow keys, too
    <div
      ref={camera.attach}
      className="map-viewport"
      role="application"
      // oxlint-disable-next-line jsx-a11y/no-noninteractive-tabindex -- the keys go by where the focus is
      tabIndex={0}
      aria-label="Interactive campaign map"
      data-placing={props.isPlacing || undefined}
      data-tool={sketches.active ? 'sketch' : tools.tool}
      onKeyDown={props.onKeyDown}
      onFocus={({ target }) => camera.reveal(target)}
      onContextMenu={(event) => event.preventDefault()}
      {...handlers}
    >
      {!isPlaced && (
        <p role="status" className="map-opening">
          Opening map…
        </p>
      )}
      <div className="map-layers" data-placed={isPlaced || undefined}>
        <PictureLayer camera={camera}>
          <MapArtwork map={map} onRatio={props.onRatio} controlsInWorkspace />
          {isDm && fog.enabled && ratio !== undefined && <FogShade fog={fog} ratio={ratio} camera={camera} />}
          {props.gridShown && map.grid && <GridSquares grid={map.grid} camera={camera} />}
          {sketches.overlay}
          {tools.overlay}
        </PictureLayer>
        <StandingLayer camera={camera}>
          {groups.map((group) => (
            <RecordIcons
              key={group.key}
              group={group}
              table={table}
              groupPins={groupPins}
              selected={selected}
              onPress={(icon) => {
                if (!hasMoved()) props.onPressIcon(icon)
              }}
            />
          ))}
          {hasTokens && (
            <TokenLayer
              map={map}
              tokens={tokens}
              requests={waitingMoves(table, map.id)}
              tools={tools}
              onActivate={(token, event) => {
                if (!hasMoved()) props.onPressToken(token, event)
              }}
            />
          )}
          {props.point && (
            <Standing at={props.point} className="map-picked" role="img" aria-label="Selected placement">
              ✚
            </Standing>
          )}
        </StandingLayer>
      </div>
    </div>
  )
}
