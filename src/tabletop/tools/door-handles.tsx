/*
 * Puts a button on the middle of each door, which toggles that door through toggleWall.
 * DoorHandles renders one memoized handle per wall that passes isDoor. The handle gives usePlace a
 * function that takes a map size and writes position and visibility straight to the button's
 * style, without rendering it anew.
 */
import { DoorClosed, DoorOpen } from 'lucide-react'
import { memo, useCallback, useRef } from 'react'
import type { MapWall } from '#model/records/world/tabletop-settings.ts'
import { distance } from '#model/rules/maps/geometry.ts'
import type { Size } from '../camera/camera.ts'
import { usePlace } from '../camera/map-layers.tsx'
import { isDoor, middleOf, toggleWall } from './wall-tool.tsx'
import type { ToolDesk } from './scene-tool.ts'

/** On every door of the map, what opens and closes it. */
export function DoorHandles({ desk }: { desk: ToolDesk }) {
  return desk.scene.walls
    .filter(isDoor)
    .map((door) => (
      <DoorHandle key={door.id} door={door} disabled={desk.isLocked} onPress={() => toggleWall(desk, door)} />
    ))
}

/** In pixels: a door that is shorter has no room for its handle. */
const leastLength = 14

interface DoorHandleProps {
  door: MapWall
  disabled: boolean
  onPress: () => void
}

/**
 * The comparison leaves out onPress, which is new each time the list renders; a handle keeps the
 * callback of its own last render until its door or disabled changes.
 */
const DoorHandle = memo(
  function DoorHandle({ door, disabled, onPress }: DoorHandleProps) {
    const { a, b, open } = door
    const handle = useRef<HTMLButtonElement>(null)
    const place = useCallback(
      ({ width, height }: Size) => {
        if (!handle.current) return
        const { x, y } = middleOf({ a, b })
        handle.current.style.translate = `${x * width}px ${y * height}px`
        // The ends are fractions of the map and are scaled before measuring: 0.01 of a width of
        // 1000 is 10 pixels, under 14, so that handle is hidden.
        handle.current.hidden = distance((b.x - a.x) * width, (b.y - a.y) * height) < leastLength
      },
      [a, b],
    )
    usePlace(place)
    const Icon = open ? DoorOpen : DoorClosed
    return (
      <button
        ref={handle}
        type="button"
        className="map-stand map-door"
        aria-label={door.kind === 'door' ? 'Door' : 'Secret door'}
        aria-pressed={open}
        title={open ? 'Close' : 'Open'}
        disabled={disabled}
        onClick={onPress}
      >
        <Icon className="ico" aria-hidden />
      </button>
    )
  },
  (before, after) => before.door === after.door && before.disabled === after.disabled,
)
