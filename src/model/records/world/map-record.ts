/*
 * Defines the stored form of one map by joining the grid, scale, token, connection and tabletop
 * schemas to the map's own fields. The objects are strict, so an unlisted key makes the whole map
 * fail instead of being dropped. The exported types are inferred from the schemas and follow each
 * change to them.
 */
import { z } from '../../base/schema.ts'
import { dmOnly } from '../who-reads.ts'
import { fraction, id, image, name, visibility } from '../fields.ts'
import { mapConnectionsSchema } from './connected-map.ts'
import { mapGridSchema } from './map-grid.ts'
import { mapScaleSchema } from './map-scale.ts'
import { mapTokenSchema } from './map-token.ts'
import { tabletopSettingsSchema } from './tabletop-settings.ts'

export const mapKinds = ['regional', 'city', 'dungeon', 'property', 'wilderness', 'battle', 'ship', 'other'] as const

/** Where a market location lies on a map. */
const mapAnchorSchema = z.strictObject({ x: fraction, y: fraction, locationId: id })

export const mapMarkerSchema = z.strictObject({
  x: fraction,
  y: fraction,
  id,
  label: name,
  description: z.string().max(2000),
  visibility,
})

/**
 * The display frame in player-display.ts has its own limit of 200 tokens; raising only this one
 * would let a map hold more than a frame accepts.
 */
export const mostTokens = 200

export const mapRecordSchema = z.strictObject({
  connected: mapConnectionsSchema.optional(),
  tabletop: tabletopSettingsSchema.optional(),
  id,
  name,
  image,
  locationId: id.nullable(),
  /** Players may open it. */
  visible: z.boolean(),
  anchors: z.array(mapAnchorSchema).max(500),
  markers: z.array(mapMarkerSchema).max(500),
  type: z.enum(mapKinds).optional(),
  /** The property that this map shows. */
  propertyId: id.optional(),
  grid: mapGridSchema.optional(),
  scale: mapScaleSchema.optional(),
  tokens: z.array(mapTokenSchema).max(mostTokens).optional(),
  encounterId: dmOnly(id.optional()),
})

export type MapAnchor = z.infer<typeof mapAnchorSchema>
export type MapRecord = z.infer<typeof mapRecordSchema>
export type MapMarker = z.infer<typeof mapMarkerSchema>
