import { z } from '../../base/schema.ts'
import { fraction } from '../fields.ts'

/** A point on a map image. */
export const mapPointSchema = z.strictObject({ x: fraction, y: fraction })

export type MapPoint = z.infer<typeof mapPointSchema>

/** A view of a map: the image point at its centre, and how close it is. */
export const mapCameraSchema = z.strictObject({
  x: z.number().min(-5).max(5),
  y: z.number().min(-5).max(5),
  zoom: z.number().min(0.1).max(8),
})

export type MapCamera = z.infer<typeof mapCameraSchema>
