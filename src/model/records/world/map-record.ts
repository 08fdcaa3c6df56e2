import { z } from '../../base/schema.ts'
import { fraction, id, image, name, visibility } from '../fields.ts'
import { mapGridSchema, mapScaleSchema } from './map-grid.ts'
import { mapTokenSchema } from './map-token.ts'
import { recordReferenceSchema } from './record-reference.ts'

const place = { x: fraction, y: fraction }

export const mapKinds = ['regional', 'city', 'dungeon', 'property', 'wilderness', 'battle', 'ship', 'other'] as const

export const mapAnchorSchema = z.strictObject({ ...place, locationId: id })

export const mapMarkerSchema = z.strictObject({
  ...place,
  id,
  label: name,
  description: z.string().max(2000),
  visibility,
})

export const recordPlacementSchema = z.strictObject({
  ...place,
  id,
  record: recordReferenceSchema,
  visibility,
  label: name.optional(),
  style: z.enum(['icon', 'portrait']).optional(),
})

/** The part of a map to open on. */
export const mapCameraSchema = z.strictObject({
  x: z.number().min(-5).max(5),
  y: z.number().min(-5).max(5),
  zoom: z.number().min(0.1).max(8),
})

/** An entrance to another map. */
export const mapLinkSchema = z.strictObject({
  ...place,
  id,
  targetMapId: id,
  label: name,
  visibility,
  entry: mapCameraSchema.optional(),
})

/** How a map joins the others, and what is pinned to it. */
export const mapConnectionsSchema = z.strictObject({
  parentMapId: id.optional(),
  defaultForLocation: z.enum(['regional', 'local', 'battle']).optional(),
  /** Only in a player's copy: the pinned records that the player may know of. */
  placedRecords: z.array(recordReferenceSchema).max(500).optional(),
  links: z.array(mapLinkSchema).max(200).default([]),
  placements: z.array(recordPlacementSchema).max(500).default([]),
})

export const mapRecordSchema = z.strictObject({
  connected: mapConnectionsSchema.optional(),
  // Fog, walls, lights and the like come with the tabletop; until then they are kept as they are.
  tabletop: z.unknown().optional(),
  id,
  name,
  image,
  locationId: id.nullable(),
  visible: z.boolean(),
  anchors: z.array(mapAnchorSchema).max(500),
  markers: z.array(mapMarkerSchema).max(500),
  type: z.enum(mapKinds).optional(),
  propertyId: id.optional(),
  grid: mapGridSchema.optional(),
  scale: mapScaleSchema.optional(),
  tokens: z.array(mapTokenSchema).max(200).optional(),
  encounterId: id.optional(),
})

export type MapRecord = z.infer<typeof mapRecordSchema>
export type MapAnchor = z.infer<typeof mapAnchorSchema>
export type MapMarker = z.infer<typeof mapMarkerSchema>
export type MapLink = z.infer<typeof mapLinkSchema>
export type RecordPlacement = z.infer<typeof recordPlacementSchema>
export type ConnectedMap = z.infer<typeof mapConnectionsSchema>
export type MapCamera = z.infer<typeof mapCameraSchema>
