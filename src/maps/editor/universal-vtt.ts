/*
 * Reads a Universal VTT export into a picture, a grid and tabletop settings. The text goes through
 * JSON parsing and a schema that is strict about size, format and picture; walls, portals and
 * lights are then read one by one, so that a bad one is only counted. Coordinates turn from grid
 * squares into shares of the picture from 0 to 1, and walls are clipped to it. The counters
 * gathered on the way become warnings, so these are put together last. Whatever would make the
 * whole map wrong is refused by throwing.
 */
import { clamp } from '#model/base/clamp.ts'
import { must, refuse } from '#model/base/refusal.ts'
import { z } from '#model/base/schema.ts'
import { countOf } from '#model/base/text.ts'
import { type MapGrid, mapGridSchema } from '#model/records/world/map-grid.ts'
import { isMapSize } from '#model/records/world/map-media.ts'
import type { MapPoint } from '#model/records/world/map-point.ts'
import {
  type MapLight,
  type MapWall,
  type TabletopSettings,
  tabletopSettingsSchema,
} from '#model/records/world/tabletop-settings.ts'
import { distance, slack } from '#model/rules/maps/distance.ts'

/** A map as other programs export it: its picture, and what the picture shows. */
export interface UniversalVttImport {
  /** The picture, as base64. */
  image: string
  /**
   * Told from the picture's first bytes, since the file doesn't name it.
   */
  mime: 'image/png' | 'image/webp'
  /** In pixels, as the grid tells. */
  width: number
  height: number
  grid: MapGrid
  settings: TabletopSettings
  /** What the DM should look at before players see the map. */
  warnings: string[]
}

const coordinate = z.number().min(-1_000_000).max(1_000_000)
/** In squares of the grid. */
const point = z.object({ x: coordinate, y: coordinate })
/**
 * Whole squares only; both sides serve as divisors later, so zero must not get through.
 */
const squares = z.int().min(1).max(200)
/** Each is read by itself: one that says too little doesn't keep the map from coming in. */
const marks = (most: number) => z.array(z.unknown()).max(most).nullish()

/**
 * Empty lines and single points pass: they make no wall and don't count as unreadable.
 */
const polylineSchema = z.array(point)
/**
 * A portal that doesn't say whether it is closed becomes a closed door.
 */
const portalSchema = z.object({ bounds: z.tuple([point, point]), closed: z.boolean().default(true) })
const lightSchema = z.object({
  position: point,
  range: z.number().positive().max(200_000),
  color: z
    .string()
    .regex(/^#?(?:[\da-f]{6}|[\da-f]{8})$/i)
    .catch('ffffff'),
  intensity: z.number().nullish().catch(null),
})

/**
 * The limits on walls hold for each list by itself. Lines with many points and the three lists
 * together can still make more, which `mostWalls` catches.
 */
const fileSchema = z.object({
  format: z.literal([0.2, 0.3]),
  resolution: z.object({
    map_origin: point,
    map_size: z.object({ x: squares, y: squares }),
    pixels_per_grid: z.number().positive().max(8192),
  }),
  line_of_sight: marks(1000),
  objects_line_of_sight: marks(1000),
  portals: marks(1000),
  lights: marks(200),
  environment: z.object({ baked_lighting: z.unknown().optional() }).nullish(),
  image: z.string().min(4).max(27_000_000).refine(isBase64),
})

/**
 * Top-level keys that bring no warning.
 */
const knownKeys = new Set([...Object.keys(fileSchema.shape), 'software', 'creator'])

/** Looks for what doesn't belong: a pattern for the whole of a long text can exhaust the engine. */
function isBase64(text: string): boolean {
  // Padding may stand only at the end: an equals sign elsewhere stays in `body` and is found as a
  // foreign letter.
  const body = text.replace(/={1,2}$/, '')
  return text.length % 4 === 0 && !/[^A-Za-z\d+/]/.test(body)
}

const mostWalls = 1000
/** Such a file doesn't say it. */
const feetPerTile = 5

/** Reads a Universal VTT file, or refuses it in words. `newId` names what is made out of it. */
export function readUniversalVtt(text: string, newId: () => string): UniversalVttImport {
  const json = parseJson(text)
  const { data, error } = fileSchema.safeParse(json)
  must(
    data,
    `Unsupported map interchange. Use UVTT 0.2/0.3 with an embedded PNG/WebP, a 1–200 cell grid, at most 1,000 wall segments and 200 lights. Check the export's numeric values and metadata. ${error?.issues[0]?.message}`,
  )
  let unreadable = 0
  // Returns what fits the schema, in the file's order, and adds the rest to `unreadable`, which
  // all four lists share. A missing or null list is an empty one.
  const readMarks = <S extends z.ZodType>(schema: S, given: readonly unknown[] | null | undefined): z.output<S>[] =>
    (given ?? []).flatMap((mark) => {
      const read = schema.safeParse(mark)
      if (read.success) return [read.data]
      unreadable += 1
      return []
    })
  const { resolution, image } = data
  const walls = readMarks(polylineSchema, data.line_of_sight)
  const objects = readMarks(polylineSchema, data.objects_line_of_sight)
  const portals = readMarks(portalSchema, data.portals)
  const lights = readMarks(lightSchema, data.lights)
  const { map_origin: origin, map_size: size, pixels_per_grid: pixels } = resolution
  // 7 squares of 61 / 7 pixels are 60.99999999999999 of them.
  const [width, height] = [Math.round(size.x * pixels), Math.round(size.y * pixels)]
  // Runs on the rounded size, before any wall is worked out. 200 squares of 41 pixels are 8200 and
  // are refused.
  must(
    isMapSize(width, height),
    `The exported map exceeds 8192 pixels per edge or 64 megapixels. It has ${width} × ${height} pixels.`,
  )
  const mime =
    pictureType(image) ?? refuse('Universal VTT requires an embedded PNG or WebP image. URLs and SVG are not imported.')

  // With the origin at 100, 200 and 10 × 5 squares, the point 105, 201 becomes 0.5, 0.2. Points
  // off the picture fall below 0 or above 1.
  const toImage = ({ x, y }: MapPoint) => ({ x: (x - origin.x) / size.x, y: (y - origin.y) / size.y })
  const kept: { walls: MapWall[]; lights: MapLight[] } = { walls: [], lights: [] }
  let outside = 0
  const addWall = (from: MapPoint, to: MapPoint, kind: MapWall['kind'], open = false) => {
    // Counts the walls kept so far, over lines, objects and portals together.
    must(
      kept.walls.length < mostWalls,
      'This file has more than 1,000 wall/door segments. Simplify the export before importing.',
    )
    const ends = [toImage(from), toImage(to)] as const
    const clipped = clipSegmentToImage(...ends)
    // A segment counts once, whether it is cut or lies wholly outside.
    if (!clipped || !ends.every(isInside)) outside += 1
    if (!clipped) return
    const [a, b] = clipped
    // Drops what has no length, such as a repeated point or a segment that only touches the edge
    // after clipping.
    if (distance(b.x - a.x, b.y - a.y) < slack) return
    kept.walls.push({ id: newId(), a, b, kind, open, blocksSight: kind !== 'window', blocksMovement: true })
  }
  const addLines = (lines: typeof walls, kind: MapWall['kind']) => {
    for (const line of lines)
      for (const [index, to] of line.entries()) {
        // The first point has none before it, so a line of three points makes two walls.
        const from = line[index - 1]
        if (from) addWall(from, to, kind)
      }
  }
  // This order decides the order of walls and the ids they get.
  addLines(walls, 'wall')
  // Windows stop movement but not sight.
  addLines(objects, 'window')
  for (const { bounds, closed } of portals) addWall(...bounds, 'door', !closed)
  for (const { position, range, color, intensity } of lights) {
    const at = toImage(position)
    // A light is kept or left out by its centre alone, even if its glow would reach the picture.
    if (!isInside(at)) outside += 1
    else
      kept.lights.push({
        id: newId(),
        at,
        radiusFeet: range * feetPerTile,
        color: `#${color.slice(-6)}`,
        visible: intensity !== 0,
      })
  }

  // Conditions that don't hold leave `false`, which the filter takes out; the last warning always
  // stays. Unknown keys are looked for in `json`, because the schema has already dropped them from
  // `data`.
  const warnings = [
    unreadable > 0 &&
      `Left out: ${countOf(unreadable, 'wall, door or light', 'walls, doors or lights')} of which the file says too little, such as a light without its range.`,
    outside > 0 &&
      `${countOf(outside, 'outside-image segment or light was', 'outside-image segments or lights were')} clipped or omitted; review the imported geometry.`,
    objects.length > 0 && 'Object outlines become transparent movement barriers; review this approximation.',
    lights.length > 0 &&
      'Light radius/color are imported. Intensity and exporter-specific shadow effects are approximated; automatic vision stays off.',
    data.environment?.baked_lighting === true && 'Lighting is already baked into this image and cannot be removed.',
    Object.keys(json as object).some((key) => !knownKeys.has(key)) &&
      'Additional exporter metadata is ignored. Tokens, actors, scripts and other content are not imported.',
    'Imported maps stay private and concealed until reviewed and shared. Cell scale defaults to 5 feet; review grid alignment, doors, light ranges and permissions before play.',
  ].filter((warning) => typeof warning === 'string')
  return {
    image,
    mime,
    width,
    height,
    grid: mapGridSchema.parse({ columns: size.x, rows: size.y, feetPerTile, diagonal: 'euclidean' }),
    settings: { ...tabletopSettingsSchema.parse({ fog: { enabled: true, base: 'concealed' } }), ...kept },
    warnings,
  }
}

function parseJson(text: string): unknown {
  try {
    return JSON.parse(text)
  } catch {
    return refuse('This map is not valid Universal VTT JSON.')
  }
}

/** What the first bytes of a picture say that it is; as base64, three of them make four letters. */
function pictureType(base64: string): UniversalVttImport['mime'] | undefined {
  if (base64.startsWith('iVBORw')) return 'image/png'
  // "RIFF", the length of the file, "WEBP".
  return /^UklGR[g-v][A-Za-z\d+/]{5}XRUJQ/.test(base64) ? 'image/webp' : undefined
}

/**
 * The edges themselves count as inside.
 */
function isInside({ x, y }: MapPoint): boolean {
  return x >= 0 && x <= 1 && y >= 0 && y <= 1
}

/** The part of a segment that lies on the image, if any does. */
export function clipSegmentToImage(a: MapPoint, b: MapPoint): [MapPoint, MapPoint] | undefined {
  // Follows the segment as a share from 0 at `a` to 1 at `b`, and narrows that span at each edge.
  // From -1, 0.5 to 3, 0.5 the left edge raises `start` to 0.25 and the right one lowers `end` to
  // 0.5, which gives 0, 0.5 and 1, 0.5.
  const [dx, dy] = [b.x - a.x, b.y - a.y]
  let [start, end] = [0, 1]
  // For each edge, how far the segment moves towards it and how much room `a` has before it;
  // negative room means that `a` is already beyond.
  const edges = [
    [-dx, a.x],
    [dx, 1 - a.x],
    [-dy, a.y],
    [dy, 1 - a.y],
  ] as const
  for (const [towards, room] of edges) {
    // Parallel to this edge and beyond it, so no part can be on the image. The next line skips the
    // other parallels, which would divide by zero.
    if (towards === 0 && room < 0) return undefined
    if (towards === 0) continue
    const crossing = room / towards
    if (towards < 0) start = Math.max(start, crossing)
    else end = Math.min(end, crossing)
    // The segment leaves past one edge before it enters at another, as when it passes a corner.
    if (start > end) return undefined
  }
  // Clamping takes away rounding errors, so that both ends lie within 0 and 1.
  const at = (share: number) => ({ x: clamp(a.x + share * dx, 0, 1), y: clamp(a.y + share * dy, 0, 1) })
  return [at(start), at(end)]
}
