import { type ReactNode, useSyncExternalStore } from 'react'
import type { MapPoint } from '#model/records/world/map-point.ts'
import type { Size } from './camera.ts'
import type { MapCameraControl } from './map-camera.ts'
import './picture-drawing.css'

interface PictureDrawingProps {
  camera: MapCameraControl
  /** What it is called; without a name it is only for the eye. */
  label?: string
  /** Draws in the pixels of the layer, so that widths in `--map-pixel` are right. */
  children: (picture: Size) => ReactNode
}

/** Lines over the whole picture, inside a `PictureLayer`. */
export function PictureDrawing({ camera, label, children }: PictureDrawingProps) {
  const picture = useSyncExternalStore(camera.subscribe, () => camera.read().fitted)
  const { width, height } = picture
  const named = label ? { role: 'group', 'aria-label': label } : { 'aria-hidden': true }
  return (
    <svg className="map-drawing" viewBox={`0 0 ${width} ${height}`} {...named}>
      {children(picture)}
    </svg>
  )
}

/** The points of a line, as `<polyline>` takes them. */
export function linePoints(points: readonly MapPoint[], { width, height }: Size): string {
  return points.map(({ x, y }) => `${x * width},${y * height}`).join(' ')
}
