/*
 * Works out which squares a token can reach with its speed and draws them as a dotted field with a
 * line around it. The outline is reckoned in squares of the grid, and the viewBox of the svg has
 * the same unit, so the path holds no pixels. The place callback does the rest: it lays the svg
 * over the grid for a given picture size, which needs neither a new path nor a new render.
 */
import { useCallback, useId, useMemo, useRef } from 'react'
import type { MapGrid } from '#model/records/world/map-grid.ts'
import type { MapToken } from '#model/records/world/map-token.ts'
import { slack } from '#model/rules/maps/distance.ts'
import { gridStepCost } from '#model/rules/maps/geometry.ts'
import { tokenBox } from '#model/rules/maps/tokens.ts'
import type { Size } from '../camera/camera.ts'
import { usePlace } from '../camera/map-layers.tsx'
import { pixelBox } from './token-look.ts'

/** The line around all squares that a token reaches, as an SVG path in squares of the grid. */
export function reachOutline(grid: MapGrid, token: MapToken, speedFeet: number): string {
  const { left, top, size } = tokenBox(token)
  // Column and row are those of the token's top left square; a token smaller than a square still
  // takes a whole one.
  const [column, row, squares] = [Math.round(left), Math.round(top), Math.max(1, Math.round(size))]
  const steps = Math.floor(speedFeet / grid.feetPerTile + slack)
  const isReached = (dx: number, dy: number) =>
    gridStepCost(dx, dy, grid.diagonal).tiles * grid.feetPerTile <= speedFeet + slack
  // In each row it is one stretch around the token's column.
  const rows: { at: number; from: number; to: number }[] = []
  for (let at = Math.max(0, row - steps); at <= Math.min(grid.rows - squares, row + steps); at += 1) {
    // Starts at the widest step and narrows until the cost fits. With orthogonal diagonals, 10
    // feet and squares of 5 feet, the row next to the token's begins at 2 (15 feet) and settles at
    // 1.
    let reach = steps
    while (reach > 0 && !isReached(reach, at - row)) reach -= 1
    // The 1 turns the last column into its right edge, since the path runs along edges.
    rows.push({ at, from: Math.max(0, column - reach), to: Math.min(grid.columns - squares, column + reach) + 1 })
  }
  const [first] = rows
  // No row is left when the token stands too far outside the grid or is taller than it.
  if (!first) return ''
  const down = rows.map(({ at, to }) => `H${to}V${at + 1}`)
  const up = rows.toReversed().map(({ at, from }) => `H${from}V${at}`)
  return `M${first.from} ${first.at}${down.join('')}${up.join('')}z`
}

/** How far the acting token can go: a point in each square, and one line around them. */
export function Reach({ grid, token, speedFeet }: { grid: MapGrid; token: MapToken; speedFeet: number }) {
  const svg = useRef<SVGSVGElement>(null)
  const dots = useId()
  const outline = useMemo(() => reachOutline(grid, token, speedFeet), [grid, token, speedFeet])
  const place = useCallback(
    (picture: Size) => {
      if (!svg.current) return
      // A box has one size for both directions, so the width is asked with the columns and the
      // height with the rows.
      const { left, top, width } = pixelBox(grid, { left: 0, top: 0, size: grid.columns }, picture)
      const { height } = pixelBox(grid, { left: 0, top: 0, size: grid.rows }, picture)
      const { style } = svg.current
      style.translate = `${left}px ${top}px`
      style.width = `${width}px`
      style.height = `${height}px`
    },
    [grid],
  )
  usePlace(place)
  return (
    <svg
      ref={svg}
      className="map-token-reach"
      viewBox={`0 0 ${grid.columns} ${grid.rows}`}
      preserveAspectRatio="none"
      aria-hidden
    >
      <pattern id={dots} width="1" height="1" patternUnits="userSpaceOnUse">
        <circle cx="0.5" cy="0.5" r="0.07" />
      </pattern>
      <path className="map-reach-under" d={outline} />
      <path className="map-reach-edge" d={outline} fill={`url(#${dots})`} />
    </svg>
  )
}
