import { z } from '../../base/schema.ts'
import { fraction, id, name, visibility } from '../fields.ts'
import { mapCameraSchema } from './map-point.ts'
import { recordReferenceSchema } from './record-reference.ts'

/** A record pinned to an exact spot of a map. */
const recordPlacementSchema = z.strictObject({
  x: fraction,
  y: fraction,
  id,
  record: recordReferenceSchema,
  visibility,
  label: name.optional(),
  style: z.enum(['icon', 'portrait']).optional(),
})

export type RecordPlacement = z.infer<typeof recordPlacementSchema>

/** An entrance to another map. */
const mapLinkSchema = z.strictObject({
  x: fraction,
  y: fraction,
  id,
  targetMapId: id,
  label: name,
  visibility,
  /** The view that the other map opens with. */
  entry: mapCameraSchema.optional(),
})

export type MapLink = z.infer<typeof mapLinkSchema>

/** How a map joins the others. */
export const mapConnectionsSchema = z.strictObject({
  /** The map that contains this one. */
  parentMapId: id.optional(),
  /** For what this map is the one that opens first at its location. */
  defaultForLocation: z.enum(['regional', 'local', 'battle']).optional(),
  /** Only in a player's copy: the placed records that the player may know of. */
  placedRecords: z.array(recordReferenceSchema).max(500).optional(),
  links: z.array(mapLinkSchema).max(200).default([]),
  placements: z.array(recordPlacementSchema).max(500).default([]),
})

export type ConnectedMap = z.infer<typeof mapConnectionsSchema>
