import { z } from '../../base/schema.ts'
import { fraction, image } from '../fields.ts'
import { mapGridSchema } from './map-grid.ts'
import { areaTemplateSchema, maxTemplates } from './tabletop-settings.ts'

/** What the DM chose for the display at the table. It is kept nowhere. */
export interface PlayerDisplaySettings {
  mapId: string
  encounterId: string
  /** Those of the encounter that the table may know of. */
  combatantIds: readonly string[]
  showHp: boolean
  showConditions: boolean
  showLoot: boolean
  grid: boolean
  tokens: boolean
  paused: boolean
  /** Degrees, in quarter turns. */
  rotation: number
  /** Percent. */
  zoom: number
  /** Percent of the screen's width and height. */
  panX: number
  panY: number
  /** How many pixels a square measures on the screen, for figures that stand on it; 0 fits the map. */
  tilePixels: number
}

export const defaultPlayerDisplaySettings: PlayerDisplaySettings = {
  mapId: '',
  encounterId: '',
  combatantIds: [],
  showHp: false,
  showConditions: false,
  showLoot: false,
  grid: false,
  tokens: true,
  paused: true,
  rotation: 0,
  zoom: 100,
  panX: 0,
  panY: 0,
  tilePixels: 0,
}

const text = (longest: number) => z.string().max(longest)
const point = { x: fraction, y: fraction, label: text(160) }

const cameraSchema = z.strictObject({
  rotation: z.int().min(0).max(270).multipleOf(90),
  zoom: z.number().min(25).max(400),
  panX: z.number().min(-100).max(100),
  panY: z.number().min(-100).max(100),
  tilePixels: z.number().min(0).max(250),
})

/** The area of a spell or a trap, without whose it is. */
const shownAreaSchema = areaTemplateSchema.pick({
  kind: true,
  origin: true,
  distanceFeet: true,
  widthFeet: true,
  direction: true,
  angle: true,
})

const shownMapSchema = z.strictObject({
  name: text(160),
  image,
  grid: mapGridSchema.nullable(),
  showGrid: z.boolean(),
  markers: z.array(z.strictObject(point)).max(500),
  tokens: z
    .array(
      z.strictObject({
        ...point,
        active: z.boolean(),
        /** A dead creature. */
        fallen: z.literal(true).optional(),
        /** Its side, where that isn't one square. */
        squares: z.number().optional(),
        /** Its name stands nowhere on the map. */
        unnamed: z.literal(true).optional(),
        /** Only characters have a face; it is empty for the one that comes with the name. */
        face: z.union([image, z.literal('')]).optional(),
      }),
    )
    .max(200),
  areas: z.array(shownAreaSchema).max(maxTemplates),
})

const shownEncounterSchema = z.strictObject({
  round: z.int().min(1),
  status: text(30),
  combatants: z
    .array(
      z.strictObject({
        name: text(120),
        initiative: z.number().nullable(),
        active: z.boolean(),
        hp: z.number().nullable(),
        maxHp: z.number().nullable(),
        conditions: text(500),
      }),
    )
    .max(100),
})

const shownLootSchema = z.strictObject({
  receiptId: text(120),
  text: text(2000),
  items: z.array(z.strictObject({ name: text(120), quantity: z.int().min(1) })).max(200),
})

/** All that the display at the table gets to know. One that was opened before an update refuses what joined, and loads anew. */
export const playerDisplayFrameSchema = z.strictObject({
  version: z.literal(1),
  paused: z.boolean(),
  camera: cameraSchema,
  map: shownMapSchema.nullable(),
  encounter: shownEncounterSchema.nullable(),
  loot: shownLootSchema.nullable(),
})

export type PlayerDisplayFrame = z.infer<typeof playerDisplayFrameSchema>
export type DisplayCamera = PlayerDisplayFrame['camera']
