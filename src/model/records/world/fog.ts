import { z } from '../../base/schema.ts'
import { id } from '../fields.ts'
import { mapPointSchema } from './map-point.ts'

const shape = { id, reveal: z.boolean() }

const boxShape = { ...shape, a: mapPointSchema, b: mapPointSchema }

/** An area that was painted over the map: it reveals what it covers, or hides it. */
export const fogShapeSchema = z.discriminatedUnion('kind', [
  z.strictObject({ ...boxShape, kind: z.literal('rectangle') }),
  z.strictObject({ ...boxShape, kind: z.literal('ellipse') }),
  z.strictObject({ ...shape, kind: z.literal('polygon'), points: z.array(mapPointSchema).min(3).max(200) }),
  z.strictObject({
    ...shape,
    kind: z.literal('brush'),
    points: z.array(mapPointSchema).min(1).max(200),
    radius: z.number().min(0.001).max(0.5),
  }),
])

export type FogShape = z.infer<typeof fogShapeSchema>

/** What a map holds hidden before the first shape is painted. */
const fogBase = z.enum(['revealed', 'concealed'])

export const maxFogShapes = 500

/** What players have explored: of all shapes over a point, the last one decides. */
export const fogStateSchema = z.strictObject({
  enabled: z.boolean().default(false),
  base: fogBase.default('concealed'),
  shapes: z.array(fogShapeSchema).max(maxFogShapes).default([]),
})

export type FogState = z.infer<typeof fogStateSchema>

/** A state of the fog, told by what differs from another one: its first `keep` shapes, then `add`. */
const fogDiffSchema = z.strictObject({
  kind: z.literal('fog-diff'),
  keep: z.int().min(0).max(maxFogShapes),
  add: z.array(fogShapeSchema).max(maxFogShapes),
  enabled: z.boolean(),
  base: fogBase,
})

export type FogDiff = z.infer<typeof fogDiffSchema>

/** A step that can be undone. Older campaigns keep whole states. */
export const fogHistoryEntrySchema = z.union([fogDiffSchema, fogStateSchema])

export type FogHistoryEntry = z.infer<typeof fogHistoryEntrySchema>
