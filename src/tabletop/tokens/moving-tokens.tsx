import { useCallback, useRef } from 'react'
import { findById } from '#model/base/index-of-id.ts'
import type { MapGrid } from '#model/records/world/map-grid.ts'
import type { MapRecord } from '#model/records/world/map-record.ts'
import type { MapToken } from '#model/records/world/map-token.ts'
import type { SquarePosition } from '#model/records/world/square-position.ts'
import { mapTabletopSettings } from '#model/records/world/tabletop-settings.ts'
import { feetBetweenPoints } from '#model/rules/maps/geometry.ts'
import { moveTokenTo } from '#model/rules/maps/token-squares.ts'
import { tokenBox, tokenImagePoint, tokenSquareLabel } from '#model/rules/maps/tokens.ts'
import { type Store, useStored } from '#platform/store.ts'
import type { Size } from '../camera/camera.ts'
import { usePlace } from '../camera/map-layers.tsx'
import type { SelectionBox, TokenMove } from '../tools/scene-tools.ts'
import { layOver, sizeFace, TokenFace } from './map-token.tsx'
import { discSize, pixelBox } from './token-look.ts'

interface MovingTokensProps {
  map: MapRecord
  grid: MapGrid
  moves: Store<readonly TokenMove[]>
  portraits: ReadonlyMap<string, string | undefined>
  isDm: boolean
}

/** Where dragged tokens would stand. Of all that is on the map, only this is drawn while they move. */
export function MovingTokens({ map, grid, moves, portraits, isDm }: MovingTokensProps) {
  return useStored(moves).map(({ tokenId, after }) => {
    const token = findById(map.tokens ?? [], tokenId)
    if (!token || token.kind === 'ship') return null
    const portrait = portraits.get(token.entityId ?? '')
    return <MovingToken key={tokenId} {...{ map, grid, token, after, portrait, isDm }} />
  })
}

interface MovingTokenProps {
  map: MapRecord
  grid: MapGrid
  token: MapToken
  after: SquarePosition
  portrait: string | undefined
  isDm: boolean
}

function MovingToken({ map, grid, token, after, portrait, isDm }: MovingTokenProps) {
  const path = useRef<HTMLDivElement>(null)
  const target = useRef<HTMLDivElement>(null)
  const moved = moveTokenTo(token, after)
  const place = useCallback(
    (picture: Size) => {
      if (!path.current || !target.current) return
      const next = moveTokenTo(token, after)
      const box = pixelBox(grid, tokenBox(next), picture)
      layOver(target.current, box)
      sizeFace(target.current.firstElementChild, discSize(box, token))
      const [from, to] = [tokenImagePoint(grid, token), tokenImagePoint(grid, next)]
      const [dx, dy] = [(to.x - from.x) * picture.width, (to.y - from.y) * picture.height]
      const { style } = path.current
      style.translate = `${from.x * picture.width}px ${from.y * picture.height}px`
      style.rotate = `${Math.atan2(dy, dx)}rad`
      style.width = `${Math.hypot(dx, dy)}px`
    },
    [grid, token, after],
  )
  usePlace(place)
  const { unitsPerFoot, unitLabel } = mapTabletopSettings(map)
  const feet = feetBetweenPoints(grid, tokenImagePoint(grid, token), tokenImagePoint(grid, moved))
  const way = `${Math.round(feet * unitsPerFoot * 10) / 10} ${unitLabel}`
  const square = tokenSquareLabel(moved)
  return (
    <>
      <div ref={path} className="map-token-path" />
      <div ref={target} className="map-token-foot target">
        <span className={`map-token-face map-token-${token.kind}`}>
          <TokenFace token={token} portrait={portrait} />
        </span>
        {isDm ? (
          <span className="map-drop-line">{`Drop: ${square} · ${way}`}</span>
        ) : (
          <span className="map-drop-card" data-tone="paper">
            <strong>{`${way} · ${square}`}</strong>
            <span>Release to move</span>
          </span>
        )}
      </div>
    </>
  )
}

/** The rectangle that selects what it holds. */
export function SelectionRectangle({ box }: { box: Store<SelectionBox | undefined> }) {
  const shown = useStored(box)
  return shown && <Rectangle {...shown} />
}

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
