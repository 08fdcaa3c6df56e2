/*
 * Lays one element, hidden from screen readers, over the grid's rectangle and gives the stylesheet
 * the size of a tile.
 */
import type { CSSProperties } from 'react'
import type { MapGrid } from '#model/records/world/map-grid.ts'

/** A map's squares, drawn over its picture. */
export function GridLines({ grid: { columns, rows, x, y, width, height } }: { grid: MapGrid }) {
  const percent = (share: number) => `${share * 100}%`
  // Tiles are measured against the grid, not the picture: 20 columns give 5%.
  const style = {
    left: percent(x),
    top: percent(y),
    width: percent(width),
    height: percent(height),
    '--column': percent(1 / columns),
    '--row': percent(1 / rows),
  } as CSSProperties
  return <div className="grid-lines" style={style} aria-hidden />
}
