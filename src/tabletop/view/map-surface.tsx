/*
 * Draws one map in two layers that go by the camera: the picture with fog, squares and lines, and
 * above it the icons, doors and tokens. Pointer presses run through a taker, which hands them to
 * the personal sketches while these are active and otherwise to the tools. Clicks on icons, doors
 * and tokens come by a second way, and are checked with isClick or isFreePress before they count.
 * State lives with the caller, which hears of taps, presses and keys through callbacks.
 */
import { type KeyboardEvent, type MouseEvent, type ReactNode, useMemo } from 'react'
import { MapArtwork } from '#maps/map-artwork.tsx'
import { findById } from '#model/base/index-of-id.ts'
import type { MapPoint } from '#model/records/world/map-point.ts'
import type { MapToken } from '#model/records/world/map-token.ts'
import type { MapPlaceRecord } from '#model/rules/maps/map-record-entries.ts'
import type { ScreenPoint } from '../camera/camera.ts'
import type { MapCameraControl } from '../camera/map-camera.ts'
import { PictureLayer, Standing, StandingLayer } from '../camera/map-layers.tsx'
import type { ShownKinds } from '../frame/layers-panel.tsx'
import type { PersonalSketches } from '../sketches/use-personal-sketches.tsx'
import type { MapPings } from '../pings/map-pings.ts'
import { PingLayer } from '../pings/ping-layer.tsx'
import { waitingMoves } from '../requests/waiting-moves.ts'
import { TokenLayer } from '../tokens/token-layer.tsx'
import type { TurnStatus } from '../tools/scene-tool.ts'
import type { Toolbox } from '../tools/toolbox.ts'
import { DoorHandles } from './door-handles.tsx'
import { FogShade } from './fog-shade.tsx'
import { GridSquares } from './grid-squares.tsx'
import { isSeen } from './map-records.ts'
import { groupRecordsByPoint, type RecordGroup, type RecordIcon, RecordIcons, shipTokenId } from './record-icons.tsx'
import { type HoldTaker, type PressTaker, useMapPointer, useMapWheel } from './use-map-pointer.ts'
import type { MapViewportProps } from './viewport-props.ts'

interface MapSurfaceProps extends Pick<MapViewportProps, 'map' | 'table' | 'groupPins' | 'tileMode' | 'point'> {
  isDm: boolean
  camera: MapCameraControl
  /** The map lies where it belongs. */
  isPlaced: boolean
  /**
   * Undefined until the picture's proportions are known; the fog shade waits for it.
   */
  ratio: number | undefined
  onRatio: (ratio: number) => void
  tools: Toolbox
  /** Whose turn it is in the fight here, and how far the player's character goes. */
  turn: TurnStatus | undefined
  speedFeet: number | undefined
  pings: MapPings
  sketches: PersonalSketches
  /**
   * The full list, combatants included; those are taken out below, where the icons are grouped.
   */
  records: readonly MapPlaceRecord[]
  /**
   * When empty, the ships among the selected tokens are marked in its place.
   */
  selected: readonly MapPlaceRecord[]
  shown: ShownKinds
  gridShown: boolean
  /** What the next press is for, if not for the tools. Whoever is placing tokens moves those that stand there as ever. */
  placing: MapViewportProps['placementKind'] | 'route'
  /** Further lines over the picture, and what stands on it. */
  lines: ReactNode
  /**
   * A function and not a node, because isClick and the groups come into being inside the surface,
   * and what stands on the map needs both.
   */
  standing: (
    isClick: (event: Pick<globalThis.MouseEvent, 'detail'>) => boolean,
    groups: readonly RecordGroup[],
  ) => ReactNode
  onTap: (point: MapPoint) => void
  onPressIcon: (icon: RecordIcon, event: MouseEvent) => void
  onPressToken: (token: MapToken, event: MouseEvent) => void
  /** The DM looks at a move that a player asks for. */
  onPressRequest: (requestId: string) => void
  onKeyDown: (event: KeyboardEvent<HTMLElement>) => void
  /** What a resting finger opens, and a right click. */
  hold: HoldTaker
  onMenu: (at: ScreenPoint, tokenId: string | undefined) => void
}

/** The map itself: its picture with all that is drawn on it, and what stands on it. */
export function MapSurface(props: MapSurfaceProps) {
  const { map, table, groupPins, isDm, camera, isPlaced, ratio, tools, sketches, shown, selected, placing } = props
  const { fog } = tools.scene
  // The brush shows the shade even while fog is off, so that the DM sees what is being painted.
  // Players don't get this shade.
  const showsFog = isDm && (fog.enabled || tools.tool === 'fog-brush')
  // One stroke must stay with one owner from down to up or drop, so each phase asks the same
  // question: are sketches active?
  const taker: PressTaker = {
    down(point, tokenId, additive) {
      // While something is being placed, the tools are left out of it, except that a press on a
      // token during token placement still moves that token. With "route" they get nothing, not
      // even a press on a token.
      const isTools = placing === undefined || (placing === 'token' && tokenId !== undefined)
      // False tells the pointer code that the press was not taken. Sketches take any press,
      // whatever is being placed.
      if (!sketches.active) return isTools && tools.press.down(point, tokenId, additive)
      sketches.down(point)
      return true
    },
    move(point) {
      if (sketches.active) sketches.move(point)
      else tools.press.move(point)
    },
    // Tools follow a pointer that isn't pressed through the same move as a drag. Sketches are
    // spared it, as no stroke has begun.
    hover(point) {
      if (!sketches.active) tools.press.move(point)
    },
    up(point) {
      if (sketches.active) sketches.up(point)
      else tools.press.up(point)
    },
    drop() {
      if (sketches.active) sketches.drop()
      else tools.press.drop()
    },
    // Says whether the current press may be given up. A sketch agrees when asked early, and its
    // stroke is dropped; asked later it refuses, and the stroke goes on.
    makeWay(isEarly) {
      if (!sketches.active) return tools.press.makeWay(isEarly)
      if (isEarly) sketches.drop()
      return isEarly
    },
  }
  const { hold, onTap, onMenu } = props
  // A claim that names a purse counts as placing a token, whatever else is asked for. The taker
  // above still goes by the plain `placing`, so the tools may take a press first.
  const placed = tools.claim.purseId === '' ? placing : 'token'
  const { handlers, isClick } = useMapPointer({ isPlacing: placed === 'token', camera, taker, hold, onTap, onMenu })
  useMapWheel(camera)

  // With a tool that draws, a pointer's press was the tool's.
  const isFreePress = (event: MouseEvent) =>
    isClick(event) && (event.detail === 0 || tools.tool === 'pan' || tools.tool === 'select')

  // Ships are missing here because they are drawn as icons among the records; otherwise they would
  // stand on the map twice.
  const tokens = useMemo(
    () => (map.tokens ?? []).filter((token) => token.kind !== 'ship' && isSeen(isDm)(token)),
    [map.tokens, isDm],
  )
  // Needs squares to stand on, tile mode, and the layer for combatants switched on.
  const hasTokens = map.grid !== undefined && props.tileMode && shown.has('Combatant')
  // The counterpart to the tokens above: combatants are drawn by the token layer, so they are kept
  // from becoming icons as well.
  const groups = useMemo(
    () =>
      groupRecordsByPoint(
        props.records.filter(({ kind }) => kind !== 'Combatant'),
        shown,
        table,
      ),
    [props.records, shown, table],
  )
  const { ids } = tools.selection
  // Works because a ship's record carries the id of its token, so ids from the token selection can
  // be looked up among the records.
  const ships = useMemo(
    () => props.records.filter(({ kind, id }) => kind === 'Ship' && ids.includes(id)),
    [props.records, ids],
  )
  // The layers are mounted before the map is placed, since the artwork inside them is what reports
  // the ratio through onRatio. Until then, data-placed is absent and a notice says that the map
  // opens.
  return (
    // oxlint-disable-next-line jsx-a11y/no-noninteractive-element-interactions -- a map is moved, with the arrow keys, too
    <div
      ref={camera.attach}
      className="map-viewport"
      role="application"
      // oxlint-disable-next-line jsx-a11y/no-noninteractive-tabindex -- the keys go by where the focus is
      tabIndex={0}
      aria-label="Interactive campaign map"
      data-placing={placed}
      data-tool={sketches.active ? 'sketch' : tools.tool}
      onKeyDown={props.onKeyDown}
      // What a finger presses is in sight, and stays under it.
      onFocus={({ target }) => target.matches(':focus-visible') && camera.reveal(target)}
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
          {showsFog && ratio !== undefined && (
            <FogShade fog={fog} stroke={tools.fog.stroke} ratio={ratio} camera={camera} />
          )}
          {props.gridShown && map.grid && <GridSquares grid={map.grid} camera={camera} />}
          {props.lines}
          {sketches.overlay}
          {tools.overlay}
        </PictureLayer>
        <StandingLayer camera={camera}>
          {groups.map((group) => (
            <RecordIcons
              key={group.key}
              group={group}
              groups={groups}
              table={table}
              groupPins={groupPins}
              selected={selected.length > 0 ? selected : ships}
              onPress={(icon, _, event) => {
                // A ship's icon stands for a token, so its press goes the way of tokens; other
                // icons go to onPressIcon.
                const ship = findById(map.tokens ?? [], shipTokenId(icon) ?? '')
                if (!isClick(event)) return
                if (ship) props.onPressToken(ship, event)
                else props.onPressIcon(icon, event)
              }}
            />
          ))}
          {/* A pin on a door doesn't lie over its handle. */}
          {isDm && (
            <DoorHandles
              walls={tools.scene.walls}
              onPress={(door, event) => {
                // With a drawing tool in hand, a stroke that begins on a handle must not also open
                // the door. From the keyboard, where detail is 0, the door answers with any tool.
                if (isFreePress(event)) tools.toggleDoor(door)
              }}
            />
          )}
          {hasTokens && (
            <TokenLayer
              map={map}
              tokens={tokens}
              requests={waitingMoves(table, map.id)}
              onPressRequest={(id, event) => {
                // The same rule as for doors: a drawn stroke across a request doesn't open it.
                if (isFreePress(event)) props.onPressRequest(id)
              }}
              tools={tools}
              turn={props.turn}
              speedFeet={props.speedFeet}
              camera={camera}
              onActivate={(token, event) => {
                // The looser check is enough here, since the caller itself decides what a click on
                // a token means for the tool in hand.
                if (isClick(event)) props.onPressToken(token, event)
              }}
            />
          )}
          {props.standing(isClick, groups)}
          <PingLayer pings={props.pings} />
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
