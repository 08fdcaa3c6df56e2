/*
 * Draws the points of a draft over the map's picture, as an open line or a closed area. DrawnLine
 * follows the draft store and lets the hovered point end the line; Drawn waits for the picture's
 * size, converts the points once and strokes them twice, a wider class of line lying under the
 * other.
 */
import type { MapPoint } from '#model/records/world/map-point.ts'
import { useStored } from '#platform/store.ts'
import type { MapCameraControl } from '../camera/map-camera.ts'
import { linePoints, PictureDrawing } from '../camera/picture-drawing.tsx'
import type { ToolDesk, ToolDraft } from './scene-tool.ts'

export const wayOf = ({ points, hover }: ToolDraft) => (hover ? [...points, hover] : points)

/** The line that a tool is drawing. */
export function DrawnLine({ desk: { camera, draft } }: { desk: ToolDesk }) {
  return <Drawn camera={camera} points={wayOf(useStored(draft))} />
}

interface DrawnProps {
  camera: MapCameraControl
  points: readonly MapPoint[]
  /** The last point leads back to the first. */
  isArea?: boolean
}

export function Drawn({ camera, points, isArea = false }: DrawnProps) {
  const Line = isArea ? 'polygon' : 'polyline'
  // One point gives no line, so nothing shows until a second point or the hover joins it.
  if (points.length < 2) return null
  return (
    <PictureDrawing camera={camera}>
      {(picture) => {
        const drawn = linePoints(points, picture)
        return (
          <>
            <Line className="map-line map-line--under" points={drawn} />
            <Line className="map-line" points={drawn} />
          </>
        )
      }}
    </PictureDrawing>
  )
}
