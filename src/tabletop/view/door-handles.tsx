import { DoorClosed, DoorOpen } from 'lucide-react'
import { type MouseEvent, useCallback, useRef } from 'react'
import type { MapWall } from '#model/records/world/tabletop-settings.ts'
import { distance } from '#model/rules/maps/distance.ts'
import type { Size } from '../camera/camera.ts'
import { usePlace } from '../camera/map-layers.tsx'
import { isDoor, middleOf } from '../tools/wall-tool.tsx'

interface DoorHandlesProps {
  walls: readonly MapWall[]
  onPress: (door: MapWall, event: MouseEvent) => void
}

/** On every door of the map, what opens and closes it. */
export function DoorHandles({ walls, onPress }: DoorHandlesProps) {
  return walls.filter(isDoor).map((door) => <DoorHandle key={door.id} door={door} onPress={onPress} />)
}

/** In pixels: a shorter door has no room for its handle. In half a window, a dungeon of 60 squares still shows them. */
const leastLength = 10

function DoorHandle({ door, onPress }: { door: MapWall; onPress: DoorHandlesProps['onPress'] }) {
  const { a, b, open } = door
  const handle = useRef<HTMLButtonElement>(null)
  const place = useCallback(
    ({ width, height }: Size) => {
      if (!handle.current) return
      const { x, y } = middleOf({ a, b })
      handle.current.style.translate = `${x * width}px ${y * height}px`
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
      onClick={(event) => onPress(door, event)}
    >
      <Icon className="ico" aria-hidden />
    </button>
  )
}
