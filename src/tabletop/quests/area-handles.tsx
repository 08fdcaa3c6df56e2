/*
 * Renders two buttons on the map for one quest area: one at its centre that moves it, one at its
 * right edge that resizes it, both by drag or arrow keys. Each step goes into the shared `moves`
 * store as a pending circle under the area's key, and positions are read from there, with the
 * stored area as fallback. The pending circle is saved to the quest when a drag ends, after a
 * pause in the keys, on blur or on unmount, and is then taken out of the store. Centres are shares
 * of the picture's width and height; the radius is a share of its width.
 */
import { Move, MoveHorizontal } from 'lucide-react'
import { type KeyboardEvent, type PointerEvent, type ReactNode, useEffect, useEffectEvent, useRef } from 'react'
import { clamp } from '#model/base/clamp.ts'
import type { QuestOnMap } from '#model/rules/quests/quest-map.ts'
import { type MapViewState, type Room, shownSize, type Size, tapReach } from '../camera/camera.ts'
import type { MapCameraControl } from '../camera/map-camera.ts'
import { usePlace } from '../camera/map-layers.tsx'
import { useMapToolLayout } from '../frame/tool-layout.ts'
import { widestArea } from './area-radius.ts'
import { useQuestSaves } from './use-quest-saves.ts'
import type { Circle, QuestsOnMap } from './use-quests-on-map.ts'

interface AreaHandlesProps extends Pick<QuestsOnMap, 'moves'> {
  area: QuestOnMap['areas'][number]
  /** What the area is called. */
  name: string
  camera: MapCameraControl
}

/**
 * The lower bound keeps a circle from shrinking to nothing, where its two handles would lie on one
 * spot.
 */
const clampRadius = (r: number) => clamp(r, 0.005, widestArea)

/** From the last key until its step is saved. */
const restMs = 600

/** What the DM moves an area by, and makes it larger. */
export function AreaHandles({ area, name, moves, camera }: AreaHandlesProps) {
  const { move, rest, settle, drop } = useAreaMoves(area, moves)
  // A function and not a value, so that quick steps between two renders each build on the one
  // before.
  const now = () => moves.read().get(area.key) ?? area
  const shared = { now, moves, camera, onMove: move, onRest: rest, onSettle: settle, onDrop: drop }
  return (
    <>
      <Handle
        {...shared}
        label={`Move area: ${name} (arrow keys)`}
        spot={({ x, y }, { width, height }) => [x * width, y * height]}
        dragged={(circle, point) => ({ ...circle, ...point })}
        stepped={({ x, y, r }, dx, dy) => ({ x: clamp(x + dx, 0, 1), y: clamp(y + dy, 0, 1), r })}
      >
        <Move className="ico" aria-hidden />
      </Handle>
      <Handle
        {...shared}
        label={`Resize area: ${name} (arrow keys)`}
        spot={({ x, y, r }, { width, height }) => [(x + r) * width, y * height]}
        dragged={(circle, { x, y }) => {
          // Both offsets become pixels before the distance is taken, since x and y are shares of
          // different lengths. On a picture of 1000 by 500, offsets of 0.03 and 0.08 are 30 and 40
          // pixels, so the radius is 50 / 1000 = 0.05.
          const { width, height } = camera.read().fitted
          const r = Math.hypot((x - circle.x) * width, (y - circle.y) * height) / width
          return { ...circle, r: clampRadius(r) }
        }}
        stepped={(circle, dx, dy) => ({ ...circle, r: clampRadius(circle.r + (dx - dy) / 2) })}
      >
        <MoveHorizontal className="ico" aria-hidden />
      </Handle>
    </>
  )
}

/** Shows each step at once, and saves the last one when the hands rest: fifty steps are one change of the quest. */
function useAreaMoves(area: AreaHandlesProps['area'], moves: QuestsOnMap['moves']) {
  const { save } = useQuestSaves()
  const wait = useRef<ReturnType<typeof setTimeout>>(undefined)
  // The circle last handed to `save`, compared by identity. `move` stores a new object each time,
  // so a later step never counts as sent, even with equal numbers.
  const sent = useRef<Circle>(undefined)
  const drop = () => {
    clearTimeout(wait.current)
    // Works on a copy and writes it only if the area was in it, so that dropping twice doesn't
    // write to the store again.
    const rest = new Map(moves.read())
    if (rest.delete(area.key)) moves.write(rest)
  }
  const settle = async () => {
    clearTimeout(wait.current)
    const circle = moves.read().get(area.key)
    // Key release, blur and unmount can all ask for the same step to be saved; only the first gets
    // through.
    if (!circle || circle === sent.current) return
    // Back where it started, there is nothing to save, and the pending circle just goes.
    if (circle.x === area.x && circle.y === area.y && circle.r === area.r) return drop()
    // Set before the wait, so that a second call during the save is turned away.
    sent.current = circle
    await save(
      area.questId,
      (quest) => ({
        ...quest,
        areas: quest.areas.map((other) => (other.id === area.areaId ? { ...other, ...circle } : other)),
      }),
      'Area moved.',
    )
    // Moved on meanwhile, it will be saved again.
    if (moves.read().get(area.key) === circle) drop()
  }
  // Unmounting, as when another quest is chosen, saves a step whose pause hasn't run out. The
  // effect event sees the latest area, although the effect itself has no dependencies.
  const leave = useEffectEvent(() => void settle())
  useEffect(() => () => leave(), [])
  return {
    move: ({ x, y, r }: Circle) => {
      // Stops the running pause: a key that is held down isn't saved halfway.
      clearTimeout(wait.current)
      moves.write(new Map([...moves.read(), [area.key, { x, y, r }]]))
    },
    rest: () => {
      clearTimeout(wait.current)
      wait.current = setTimeout(() => void settle(), restMs)
    },
    settle: () => void settle(),
    drop,
  }
}

interface HandleProps extends Pick<AreaHandlesProps, 'moves' | 'camera'> {
  label: string
  now: () => Circle
  /** Where it stands on a picture of this size. */
  spot: (circle: Circle, picture: Size) => [left: number, top: number]
  dragged: (circle: Circle, point: Pick<Circle, 'x' | 'y'>) => Circle
  stepped: (circle: Circle, dx: number, dy: number) => Circle
  onMove: (circle: Circle) => void
  /** A key was let go: another may follow. */
  onRest: () => void
  onSettle: () => void
  onDrop: () => void
  children: ReactNode
}

/** In pixels. */
const [panelWidth, margin] = [352, 40]

/** What the panel of the quests leaves free of the map. */
export function roomBesidePanel({ viewport: { width, height } }: MapViewState, isPhone: boolean): Room {
  // Bounds for the handle: a viewport 1400 wide leaves 1048 beside the panel, and on a phone 800
  // high the upper 360 stay free.
  const free = isPhone ? { right: width, bottom: height * 0.45 } : { right: width - panelWidth, bottom: height }
  return { left: 0, top: 0, ...free }
}

const arrows: Partial<Record<string, [dx: number, dy: number]>> = {
  ArrowLeft: [-1, 0],
  ArrowRight: [1, 0],
  ArrowUp: [0, -1],
  ArrowDown: [0, 1],
}

function Handle(props: HandleProps) {
  const { label, now, spot, dragged, stepped, moves, camera, onMove, onRest, onSettle, onDrop, children } = props
  const element = useRef<HTMLButtonElement>(null)
  /** Where it was taken; a press that stays there moves nothing. */
  const held = useRef<{ x: number; y: number; isDrag: boolean }>(undefined)
  const isPhone = useMapToolLayout() === 'phone'
  usePlace((picture) => {
    // Written straight to the element's style, so following the camera or a drag needs no render.
    const [left, top] = spot(now(), picture)
    if (element.current) element.current.style.translate = `${left}px ${top}px`
  }, moves)
  const keepInSight = () => {
    const view = camera.read()
    const { width, height } = shownSize(view)
    const [left, top] = spot(now(), { width, height })
    const [x, y] = [left + view.camera.x, top + view.camera.y]
    const { right, bottom } = roomBesidePanel(view, isPhone)
    // How far the handle lies outside the free room, less the margin; 0 when inside. With a right
    // edge at 1048 the limit is 1008, so a handle at 1020 pans the map by -12.
    const [dx, dy] = [clamp(x, margin, right - margin) - x, clamp(y, margin, bottom - margin) - y]
    if (dx || dy) camera.panBy(dx, dy)
  }
  const pressKey = (event: KeyboardEvent) => {
    const arrow = arrows[event.key]
    if (!arrow || event.altKey || event.ctrlKey || event.metaKey) return
    // The map would move as well.
    event.preventDefault()
    event.stopPropagation()
    // Shares of the picture, not pixels. The resize handle halves them, so there a plain key
    // changes the radius by 0.005.
    const step = event.shiftKey ? 0.05 : 0.01
    // Has to come before `keepInSight`, which reads the pending circle to find where the handle
    // now stands.
    onMove(stepped(now(), arrow[0] * step, arrow[1] * step))
    keepInSight()
  }
  const release = (event: PointerEvent) => {
    // A release without a press that began here is left to the map.
    if (!held.current) return
    event.stopPropagation()
    held.current = undefined
    // A cancelled pointer gives up the pending circle, and the area returns to its stored place.
    if (event.type === 'pointerup') onSettle()
    else onDrop()
  }
  return (
    <button
      ref={element}
      type="button"
      className="map-stand quest-handle"
      aria-label={label}
      title={label}
      onKeyDown={pressKey}
      onKeyUp={({ key }) => arrows[key] && onRest()}
      onBlur={onSettle}
      onPointerDown={(event) => {
        if (event.button !== 0) return
        // The press is the handle's: the map stays where it is.
        event.stopPropagation()
        // Moves and the release still arrive here when the pointer runs off the small button.
        event.currentTarget.setPointerCapture(event.pointerId)
        held.current = { x: event.clientX, y: event.clientY, isDrag: false }
      }}
      onPointerMove={(event) => {
        const { current } = held
        if (!current) return
        event.stopPropagation()
        // Once a drag, it stays one: coming back near the start must still move the area.
        current.isDrag ||= Math.hypot(event.clientX - current.x, event.clientY - current.y) > tapReach
        if (current.isDrag) onMove(dragged(now(), camera.toMapPoint(event.clientX, event.clientY)))
      }}
      onPointerUp={release}
      onPointerCancel={release}
    >
      <span>{children}</span>
    </button>
  )
}
