/*
 * Draws a map's artwork, its grid and its pins in layers, and can ask for a point on it. Positions
 * are fractions of the map from 0 to 1, which `placeOf` turns into percentages, so they hold at
 * every size. While `onPick` is given, `Aim` lies on top and reports a point, or nothing on
 * Escape; the caller then decides whether to go on asking and which `point` to mark.
 */
import { type CSSProperties, type KeyboardEvent, type MouseEvent, useEffect, useRef, useState } from 'react'
import { clsx } from 'clsx'
import { useSeat } from '#ledger/use-ledger.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { clamp } from '#model/base/clamp.ts'
import type { MapPoint } from '#model/records/world/map-point.ts'
import type { MapRecord } from '#model/records/world/map-record.ts'
import { mapTabletopSettings } from '#model/records/world/tabletop-settings.ts'
import { AppLink } from '#shell/links/app-link.tsx'
import { FantasyIcon } from '#ui/icons/fantasy-icon.tsx'
import { GridLines } from './grid-lines.tsx'
import { MapArtwork } from './map-artwork.tsx'
import { type MapPin, mapPins } from './map-pins.ts'
import './map-view.css'

interface MapViewProps {
  map: MapRecord
  table: CampaignTable
  /** Where something is about to be placed. */
  point?: MapPoint | undefined
  /** Waits for a point of the map; Escape gives none. */
  onPick?: ((point?: MapPoint) => void) | undefined
}

/** A map with all that stands on it. */
export function MapView({ map, table, point, onPick }: MapViewProps) {
  const seat = useSeat()
  const { media, gridHidden } = mapTabletopSettings(map)
  // Starts from the stored size where there is one, say 1600 by 900 for about 1.78, or else from
  // 1.5 until the artwork reports its own ratio. The start value counts only on mounting, so a
  // different map needs a new `MapView`; `MapsPage` sees to that with a key.
  const [ratio, setRatio] = useState(media ? media.width / media.height : 1.5)
  return (
    <div className="map-view" style={{ '--ratio': ratio } as CSSProperties}>
      <MapArtwork map={map} onRatio={setRatio} />
      {map.grid && !gridHidden && <GridLines grid={map.grid} />}
      {mapPins(table, map, seat).map((pin) => (
        <Pin key={pin.key} pin={pin} />
      ))}
      {point && <span className="map-spot" style={placeOf(point)} />}
      {onPick && <Aim onPick={onPick} />}
    </div>
  )
}

/**
 * A point at x 0.25, y 0.5 becomes left 25%, top 50%.
 */
const placeOf = ({ x, y }: MapPoint) => ({ left: `${x * 100}%`, top: `${y * 100}%` })

function Pin({ pin }: { pin: MapPin }) {
  const { label, emblem, href, hidden } = pin
  const content = (
    <>
      <span className="map-pin-thing" data-tone="paper">
        <FantasyIcon ui={emblem} size={24} className="fantasy-icon--plain" />
      </span>
      <span className="map-pin-name">{label}</span>
    </>
  )
  const marks = {
    className: clsx('map-pin', hidden && 'is-hidden'),
    style: { ...placeOf(pin), '--x': pin.x } as CSSProperties,
  }
  // Pins without a target, such as markers and the party, are plain elements and not links.
  if (href === undefined) return <div {...marks}>{content}</div>
  return (
    <AppLink href={href} {...marks}>
      {content}
    </AppLink>
  )
}

/**
 * Directions as across and down; y grows downwards, so ArrowUp is -1.
 */
const steps: Partial<Record<string, readonly [number, number]>> = {
  ArrowLeft: [-1, 0],
  ArrowRight: [1, 0],
  ArrowUp: [0, -1],
  ArrowDown: [0, 1],
}

/** Lies over the map while a point of it is chosen: by a tap, or with the arrow keys. */
function Aim({ onPick }: { onPick: (point?: MapPoint) => void }) {
  const button = useRef<HTMLButtonElement>(null)
  const [mark, setMark] = useState<MapPoint>({ x: 0.5, y: 0.5 })
  useEffect(() => {
    // Focus has to come here first, or the arrow keys and Escape would not reach `move`. The
    // browser's own scrolling is held back so that the next line can scroll just as far as needed.
    button.current?.focus({ preventScroll: true })
    button.current?.scrollIntoView({ block: 'nearest' })
  }, [])
  const move = (event: KeyboardEvent) => {
    if (event.key === 'Escape') return onPick()
    const step = steps[event.key]
    if (!step) return undefined
    // Arrow keys would otherwise scroll the page. Enter has no step and returned above, so the
    // browser still turns it into a click for `pick`.
    event.preventDefault()
    const [across, down] = step
    const far = event.shiftKey ? 0.1 : 0.01
    // Held within the map: Shift and ArrowRight at 0.95 would give 1.05 and end at 1.
    return setMark(({ x, y }) => ({ x: clamp(x + across * far, 0, 1), y: clamp(y + down * far, 0, 1) }))
  }
  const pick = (event: MouseEvent<HTMLButtonElement>) => {
    // A press by keyboard has no place of its own.
    if (event.detail === 0) return onPick(mark)
    // Both the rectangle and the pointer are measured from the viewport, so scrolling doesn't
    // matter. With left 100 and width 400, a tap at 300 gives x 0.5.
    const { left, top, width, height } = event.currentTarget.getBoundingClientRect()
    return onPick({
      x: clamp((event.clientX - left) / width, 0, 1),
      y: clamp((event.clientY - top) / height, 0, 1),
    })
  }
  return (
    <button ref={button} type="button" className="map-aim" onKeyDown={move} onClick={pick}>
      <span className="map-spot" style={placeOf(mark)} />
      <span className="map-aim-words">
        Tap the place on the map, or move the mark with the arrow keys and press Enter.{' '}
        <output>
          {Math.round(mark.x * 100)}%, {Math.round(mark.y * 100)}%
        </output>
      </span>
    </button>
  )
}
