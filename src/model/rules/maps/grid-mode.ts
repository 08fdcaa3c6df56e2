import { sameCanonical } from '../../base/canonical-json.ts'
import type { MapGrid } from '../../records/world/map-grid.ts'
import type { MapRecord } from '../../records/world/map-record.ts'
import type { MapToken } from '../../records/world/map-token.ts'
import { mapTabletopSettings } from '../../records/world/tabletop-settings.ts'
import { tokenInsideGrid } from '../../records/world/token-inside-grid.ts'
import { tokenFootprint } from '../../records/world/token-size.ts'
import { nudge, positionFromBox, seatedAt, tokenBox } from './tokens.ts'

interface AlignedGrid {
  grid: MapGrid
  tokens: MapToken[]
}

/** Moves the grid under the tokens, so that they stand on squares and yet where they were. Nothing if none fits. */
export function alignGridUnderTokens(grid: MapGrid, tokens: readonly MapToken[]): AlignedGrid | undefined {
  const boxes = tokens.filter((token) => tokenFootprint(token) >= 1).map(tokenBox)
  if (boxes.length === 0) return undefined
  const across = shiftedSpan(grid.x, grid.width, grid.columns, meanOffset(boxes.map(({ left }) => left)))
  const down = shiftedSpan(grid.y, grid.height, grid.rows, meanOffset(boxes.map(({ top }) => top)))
  if (!across || !down) return undefined
  const aligned: MapGrid = {
    ...grid,
    x: across.start,
    width: across.length,
    columns: across.count,
    y: down.start,
    height: down.length,
    rows: down.count,
  }
  const seated = tokens.map((token) => reseat(token, across.shift, down.shift))
  return seated.every((token) => tokenInsideGrid(aligned, token)) ? { grid: aligned, tokens: seated } : undefined
}

function reseat(token: MapToken, dx: number, dy: number): MapToken {
  const { left, top } = tokenBox(token)
  return seatedAt(token, positionFromBox(token, nearWhole(left - dx), nearWhole(top - dy)))
}

function nearWhole(value: number): number {
  const whole = Math.round(value)
  return Math.abs(value - whole) <= 1e-6 ? whole : value
}

/** The mean of what the tokens stand beside the lines. 0.9 and 0.1 lie around 0, not 0.5: it is taken on a circle. */
function meanOffset(starts: readonly number[]): number {
  const angles = starts.map((start) => (start - Math.floor(start)) * 2 * Math.PI)
  const sum = (part: (angle: number) => number) => angles.reduce((total, angle) => total + part(angle), 0)
  const mean = Math.atan2(sum(Math.sin), sum(Math.cos)) / (2 * Math.PI)
  if (mean > 0.5) return mean - 1
  return mean <= -0.5 ? mean + 1 : mean
}

/** The grid's lines along one edge, moved by this share of a square, with one square less where the image ends. */
function shiftedSpan(start: number, length: number, count: number, offset: number) {
  const square = length / count
  for (const shift of [offset, offset - 1, offset + 1])
    for (const squares of [count, count - 1]) {
      const from = start + shift * square
      const span = squares * square
      if (squares < 1 || from < -nudge || from + span > 1 + nudge) continue
      const begin = Math.max(0, from)
      return { start: begin, length: Math.min(span, 1 - begin), count: squares, shift }
    }
  return undefined
}

/** A map with the outcome of turning on grid mode; nothing if somebody changed it meanwhile. */
export function rebaseGridSnap(map: MapRecord, base: MapRecord, result: MapRecord): MapRecord | undefined {
  const part = ({ grid, tokens = [], tabletop }: MapRecord) => ({
    grid,
    tokens,
    snap: mapTabletopSettings({ tabletop }).snap,
  })
  if (!sameCanonical(part(map), part(base))) return undefined
  const { grid, tokens } = result
  return {
    ...map,
    ...(grid && { grid }),
    ...(tokens && { tokens }),
    tabletop: { ...mapTabletopSettings(map), snap: mapTabletopSettings(result).snap },
  }
}
