import { clamp } from '#model/base/clamp.ts'
import type { ScreenPoint } from '../camera/camera.ts'

/** A wheel of slices around a finger. Angles are in degrees, clockwise from the right. */
export interface WheelGeometry extends ScreenPoint {
  /** Its outer edge, and that of the hub. */
  readonly radius: number
  readonly inner: number
  readonly count: number
  /** The middle of the first slice. */
  readonly start: number
  /** The finger, where the wheel had to move away from it. */
  readonly anchor?: ScreenPoint | undefined
}

interface Room {
  readonly left: number
  readonly top: number
  readonly width: number
  readonly height: number
}

const edge = 16

/** Puts the wheel around a press, and as far inside the map as it takes to see all of it. */
export function placeWheel(
  press: ScreenPoint,
  count: number,
  room: Room,
  { isSmall = false, lastBelow = false }: { isSmall?: boolean; lastBelow?: boolean } = {},
): WheelGeometry {
  const isWide = room.width >= 360
  const radius = (isWide ? 124 : 108) - (isSmall ? 16 : 0)
  const margin = radius + 6 + edge
  const below = radius + 6 + (room.height < 500 ? edge : 96)
  const along = (value: number, from: number, to: number) => (from > to ? (from + to) / 2 : clamp(value, from, to))
  const x = along(press.x, room.left + margin, room.left + room.width - margin)
  const y = along(press.y, room.top + margin, room.top + room.height - below)
  const isHigh = press.y < room.top + room.height / 3
  return {
    x,
    y,
    radius,
    inner: isWide ? 44 : 40,
    count,
    // The thumb covers what is below it, unless the press is high up.
    start: lastBelow && isHigh ? 90 - ((count - 1) * 360) / count : -90,
    ...(Math.hypot(press.x - x, press.y - y) > 8 && { anchor: press }),
  }
}

const radians = (degrees: number) => (degrees * Math.PI) / 180

function sliceAngle({ start, count }: WheelGeometry, slice: number): number {
  return start + (slice * 360) / count
}

/** The slice under a point, `hub` or `outside`. */
export function wheelHit(wheel: WheelGeometry, { x, y }: ScreenPoint): number | 'hub' | 'outside' {
  const [dx, dy] = [x - wheel.x, y - wheel.y]
  const away = Math.hypot(dx, dy)
  if (away < wheel.inner - 4) return 'hub'
  if (away > wheel.radius + 6) return 'outside'
  const share = 360 / wheel.count
  const angle = (Math.atan2(dy, dx) * 180) / Math.PI
  const turned = (((angle - wheel.start + share / 2) % 360) + 360) % 360
  return Math.floor(turned / share) % wheel.count
}

/** Where a slice's name stands, from the wheel's middle. */
export function sliceCentre(wheel: WheelGeometry, slice: number): ScreenPoint {
  const angle = radians(sliceAngle(wheel, slice))
  const away = (wheel.radius + wheel.inner) / 2
  return { x: Math.cos(angle) * away, y: Math.sin(angle) * away }
}

/** A slice's outline as a path, around the wheel's middle. */
export function slicePath(wheel: WheelGeometry, slice: number): string {
  const share = 360 / wheel.count
  const from = sliceAngle(wheel, slice) - share / 2 + 1.2
  const to = from + share - 2.4
  const at = (radius: number, degrees: number) =>
    `${(Math.cos(radians(degrees)) * radius).toFixed(2)} ${(Math.sin(radians(degrees)) * radius).toFixed(2)}`
  const large = share - 2.4 > 180 ? 1 : 0
  const { radius, inner } = wheel
  return `M${at(radius, from)}A${radius} ${radius} 0 ${large} 1 ${at(radius, to)}L${at(inner, to)}A${inner} ${inner} 0 ${large} 0 ${at(inner, from)}Z`
}
