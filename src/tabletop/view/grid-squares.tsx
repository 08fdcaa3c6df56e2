/*
 * Turns a map's grid, stored as fractions of the picture, into one SVG path in the units of the
 * drawn size.
 */
import type { MapGrid } from '#model/records/world/map-grid.ts'
import type { MapCameraControl } from '../camera/map-camera.ts'
import { PictureDrawing } from '../camera/picture-drawing.tsx'

/** A map's squares, as one path however many there are. */
export function GridSquares({ grid, camera }: { grid: MapGrid; camera: MapCameraControl }) {
  return (
    <PictureDrawing camera={camera}>
      {({ width, height }) => {
        const [left, top] = [grid.x * width, grid.y * height]
        const [across, down] = [grid.width * width, grid.height * height]
        // One line more than there are columns, so both outer edges are drawn: 4 columns across
        // 200, starting at 10, give 10, 60, 110, 160 and 210.
        const columns = Array.from({ length: grid.columns + 1 }, (_, n) => left + (n * across) / grid.columns)
        const rows = Array.from({ length: grid.rows + 1 }, (_, n) => top + (n * down) / grid.rows)
        const lines = [...columns.map((x) => `M${x} ${top}v${down}`), ...rows.map((y) => `M${left} ${y}h${across}`)]
        return <path className="map-squares" d={lines.join('')} />
      }}
    </PictureDrawing>
  )
}
