/*
 * Shows a drag while it goes on: each dragged token at the place it would take, the path that
 * leads there with its length in words, and the rectangle that selects tokens. Renders set up the
 * elements; after that, `place` reads the moves from their store and writes styles and words
 * directly, so a pointer move needn't render the tokens. The rectangle is simpler and renders anew
 * with each change of its box.
 */
import { memo, useCallback, useRef } from 'react'
import { findById } from '#model/base/index-of-id.ts'
import type { MapGrid } from '#model/records/world/map-grid.ts'
import type { MapRecord } from '#model/records/world/map-record.ts'
import type { MapToken } from '#model/records/world/map-token.ts'
import { mapTabletopSettings } from '#model/records/world/tabletop-settings.ts'
import { feetBetweenPoints } from '#model/rules/maps/geometry.ts'
import { moveTokenTo } from '#model/rules/maps/token-squares.ts'
import { tokenBox, tokenImagePoint, tokenSquareLabel } from '#model/rules/maps/tokens.ts'
import { type Store, useStored } from '#platform/store.ts'
import type { Size } from '../camera/camera.ts'
import type { MapCameraControl } from '../camera/map-camera.ts'
import { usePlace } from '../camera/map-layers.tsx'
import type { TokenMove } from '../tools/token-moves.ts'
import type { SelectionBox } from '../tools/use-token-selection.ts'
import { layOver, sizeFace, TokenFace } from './map-token.tsx'
import { discSize, pixelBox } from './token-look.ts'

interface MovingTokensProps {
  map: MapRecord
  grid: MapGrid
  /** The tokens that are being dragged. */
  ids: readonly string[]
  /**
   * Read inside `place`, not during a render. Each move names its token and where that would stand
   * after it.
   */
  moves: Store<readonly TokenMove[]>
  /** They were let go, and couldn't go there. */
  isRefused: boolean
  portraits: ReadonlyMap<string, string | undefined>
  isDm: boolean
  camera: Pick<MapCameraControl, 'read'>
}

/** Where dragged tokens would stand. They are drawn when the drag begins; then only their places are written. */
export const MovingTokens = memo(function MovingTokens({ ids, portraits, ...rest }: MovingTokensProps) {
  return ids.map((id) => {
    const token = findById(rest.map.tokens ?? [], id)
    // A token may leave the map while it is dragged; its id then draws nothing.
    if (!token) return null
    return <MovingToken key={id} token={token} portrait={portraits.get(token.entityId ?? '')} {...rest} />
  })
})

interface MovingTokenProps extends Omit<MovingTokensProps, 'ids' | 'portraits'> {
  token: MapToken
  portrait: string | undefined
}

/** The words beside a dragged token take about as much room. */
const cardWidth = 190

function MovingToken({ map, grid, token, moves, isRefused, portrait, isDm, camera }: MovingTokenProps) {
  const path = useRef<HTMLDivElement>(null)
  const target = useRef<HTMLDivElement>(null)
  // Points to a `span` for the DM and to a `strong` for players, hence the wider type.
  const words = useRef<HTMLElement>(null)
  const place = useCallback(
    (picture: Size) => {
      const move = moves.read().find(({ tokenId }) => tokenId === token.id)
      // Without a move for this token, everything stays where it was last written.
      if (!move || !path.current || !target.current || !words.current) return
      // `token` is still the one on the map, so the path begins where the drag began, however
      // often the target changes.
      const next = moveTokenTo(token, move.after)
      const box = pixelBox(grid, tokenBox(next), picture)
      layOver(target.current, box)
      sizeFace(target.current.firstElementChild, discSize(box, token))
      const [from, to] = [tokenImagePoint(grid, token), tokenImagePoint(grid, next)]
      // Turned into pixels before angle and length are taken, as a picture needn't be square: 0.1
      // each way on 1000 by 500 is 100 across but 50 down.
      const [dx, dy] = [(to.x - from.x) * picture.width, (to.y - from.y) * picture.height]
      const { style } = path.current
      style.translate = `${from.x * picture.width}px ${from.y * picture.height}px`
      style.rotate = `${Math.atan2(dy, dx)}rad`
      // Stretches the element along its own length and leaves its thickness alone: 30 across and
      // 40 down give a scale of 50 by 1.
      style.scale = `${Math.hypot(dx, dy)} 1`
      const { unitsPerFoot, unitLabel } = mapTabletopSettings(map)
      // Rounded to one decimal: 7.07 feet at 0.3 units per foot are 2.121, shown as 2.1.
      const way = `${Math.round(feetBetweenPoints(grid, from, to) * unitsPerFoot * 10) / 10} ${unitLabel}`
      const square = tokenSquareLabel(next)
      // The DM reads the square first and players the distance. A refusal is part of the DM's
      // line; for players it stands in the card's second line, which React renders.
      const text = isDm ? `${isRefused ? 'Not moved' : 'Drop'}: ${square} · ${way}` : `${way} · ${square}`
      // Within the same square the words often stay the same, and the page is then left untouched.
      if (words.current.textContent !== text) words.current.textContent = text
      const { camera: at, viewport } = camera.read()
      // Asks whether the words would still fit to the right of the token. With the camera at x 0,
      // a box from 750 that is 100 wide needs 1040 pixels, too many for a viewport of 1000.
      target.current.classList.toggle('is-at-edge', at.x + box.left + box.width + cardWidth > viewport.width)
    },
    [map, grid, token, moves, isRefused, isDm, camera],
  )
  // The store goes along so that each change of the moves places the token again without a render.
  usePlace(place, moves)
  return (
    <>
      <div ref={path} className="map-token-path" />
      <div ref={target} className="map-token-foot target">
        <span className={`map-token-face map-token-${token.kind}`}>
          <TokenFace token={token} portrait={portrait} />
        </span>
        {isDm ? (
          <span ref={words} className="map-drop-line" />
        ) : (
          <span className="map-drop-card" data-tone="paper">
            <strong ref={words} />
            <span>{isRefused ? 'Not moved' : 'Release to move'}</span>
          </span>
        )}
      </div>
    </>
  )
}

/** The rectangle that selects what it holds. */
export function SelectionRectangle({ box }: { box: Store<SelectionBox | undefined> }) {
  // Undefined while nothing is being selected, and then no element is there at all.
  const shown = useStored(box)
  return shown && <Rectangle {...shown} />
}

/**
 * The corners may come in either order, as one can drag any way. From x 0.6 to 0.2 on 1000 pixels,
 * the box begins at 200 and is 400 wide.
 */
function Rectangle({ a, b }: SelectionBox) {
  const element = useRef<HTMLDivElement>(null)
  const place = useCallback(
    ({ width, height }: Size) => {
      if (!element.current) return
      layOver(element.current, {
        left: Math.min(a.x, b.x) * width,
        top: Math.min(a.y, b.y) * height,
        width: Math.abs(b.x - a.x) * width,
        height: Math.abs(b.y - a.y) * height,
      })
    },
    [a, b],
  )
  usePlace(place)
  return <div ref={element} className="map-select-box" />
}
