import { deepFreeze } from '../../base/frozen.ts'
import { z } from '../../base/schema.ts'
import { color, id, trimmed, visibility } from '../fields.ts'
import { dmOnly, told } from '../who-reads.ts'
import { laterField } from '../later-field.ts'
import { fogHistoryEntrySchema, fogStateSchema } from './fog.ts'
import { mapMediaRefSchema } from './map-media.ts'
import { mapCameraSchema, mapPointSchema } from './map-point.ts'

const feet = z.number().positive().max(1_000_000)

/** What kind of wall it is, is for the eye alone: the three switches decide. */
export const mapWallSchema = z.strictObject({
  id,
  a: mapPointSchema,
  b: mapPointSchema,
  kind: z.enum(['wall', 'door', 'window', 'secret-door']).default('wall'),
  open: z.boolean().default(false),
  blocksSight: z.boolean().default(true),
  blocksMovement: z.boolean().default(false),
})

export const mostWalls = 1000

export type MapWall = z.infer<typeof mapWallSchema>

const mapLightSchema = z.strictObject({
  id,
  at: mapPointSchema,
  radiusFeet: feet,
  color,
  visible: z.boolean().default(true),
})

export type MapLight = z.infer<typeof mapLightSchema>

/** The area that a spell or a trap covers. */
export const areaTemplateSchema = z.strictObject({
  id,
  label: trimmed(0, 100).default(''),
  kind: z.enum(['circle', 'cone', 'rectangle', 'ray']),
  origin: mapPointSchema,
  distanceFeet: feet,
  widthFeet: feet.default(5),
  /** Degrees. */
  direction: z.number().min(0).max(360).default(0),
  angle: z.number().min(1).max(360).default(90),
  visibility: visibility.default('party'),
  /** The character whose player may change it. */
  controllerPurseId: id.optional(),
})

export type AreaTemplate = z.infer<typeof areaTemplateSchema>

/**
 * Rises with everything that players' pictures of a map are drawn from. Many turn out the same as before, and players
 * don't hear of them, nor of this count: it would tell what the DM does unseen.
 */
const drawingSchema = dmOnly(laterField(z.int().min(0).optional()))

/** A picture of what one audience sees of a map that hides something. */
export const playerViewFrameSchema = z.strictObject({
  id,
  /** `party`, or `purse:` and the id of a character. */
  audience: z.string().min(1).max(160),
  /** The settings' revision that it shows. */
  revision: z.int().min(0),
  drawing: drawingSchema,
  media: mapMediaRefSchema,
})

export const maxPlayerViews = 201
export const maxTemplates = 200

/** How a map is played on. */
export const tabletopSettingsSchema = z.strictObject({
  /** Rises whenever players may see something else than before. */
  revision: z.int().min(0).default(0),
  drawing: drawingSchema,
  /** The revision that last covered something: a picture from before it shows players too much. */
  coveredRevision: laterField(z.int().min(0).optional()),
  /** Its name on 28 December 2026: campaigns that were played then still have it. */
  coveredAt: dmOnly(laterField(z.int().optional())),
  /** What older clients know of `movement`. */
  playerMovement: z.boolean().default(false),
  movement: z.enum(['auto', 'off', 'approval']).optional(),
  /** Characters that only the DM moves here. */
  lockedPurseIds: z.array(id).max(200).optional(),
  /** Players may place and change templates of their own. */
  playerTemplates: z.boolean().default(false),
  /** Grid mode: tokens stand on squares. */
  snap: z.boolean().default(true),
  gridHidden: z.boolean().optional(),
  unitLabel: trimmed(1, 20).default('ft'),
  unitsPerFoot: feet.default(1),
  initialView: mapCameraSchema.optional(),
  media: mapMediaRefSchema.optional(),
  frames: z.array(playerViewFrameSchema).max(maxPlayerViews).default([]),
  fog: fogStateSchema.prefault({}),
  /** Only on a player's copy, which tells neither where the fog lies nor whose eyes count: all of the map is hidden. */
  allFog: laterField(z.literal(true).optional()),
  /** Only there, too: the player's own characters who stand where the player doesn't see. */
  coveredPurseIds: told(z.array(id).max(200).optional()),
  fogUndo: z.array(fogHistoryEntrySchema).max(20).default([]),
  fogRedo: z.array(fogHistoryEntrySchema).max(20).default([]),
  /** Whose eyes a player sees with. */
  vision: z.enum(['off', 'party', 'individual']).default('off'),
  /** Everything within sight is lit. */
  ambientLight: z.boolean().default(true),
  walls: z.array(mapWallSchema).max(mostWalls, 'A map has room for 1,000 walls and doors.').default([]),
  lights: z.array(mapLightSchema).max(200, 'A map has room for 200 lights.').default([]),
  templates: z.array(areaTemplateSchema).max(maxTemplates).default([]),
})

export type TabletopSettings = z.infer<typeof tabletopSettingsSchema>

const noSettings: TabletopSettings = deepFreeze(tabletopSettingsSchema.parse({}))

type Covered = Pick<TabletopSettings, 'revision' | 'coveredRevision'>

/** Whether players may go on seeing a picture, though it needn't be the newest: nothing in it was covered since. */
export function isStillOpen({ revision, coveredRevision = revision }: Covered, picture: { revision: number }): boolean {
  return picture.revision >= coveredRevision
}

/** A map's settings for play; one without any has the usual ones. */
export function mapTabletopSettings(map: { readonly tabletop?: TabletopSettings | undefined }): TabletopSettings {
  return map.tabletop ?? noSettings
}
