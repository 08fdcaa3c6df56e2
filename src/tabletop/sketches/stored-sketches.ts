import { z } from '#model/base/schema.ts'
import { mapPointSchema } from '#model/records/world/map-point.ts'
import { keepValue, type KeptKey, ownersKey, parseValue, readValue, valueKeys } from '#platform/device-values.ts'
import type { ViewScope } from '../camera/view-memory.ts'

const sketchSchema = z.object({
  id: z.string(),
  color: z.string().regex(/^#[0-9a-f]{6}$/i),
  points: z.array(mapPointSchema).min(1).max(1000),
  /** A note that stands at the first point; otherwise the points are a line. */
  text: z.string().max(160).optional(),
})

/** What somebody drew or wrote over a map, for their own eyes. */
export type PersonalSketch = z.infer<typeof sketchSchema>

export const mostSketches = 200

/** Lists that no storage holds: those of guests, and those that the browser has no room for. */
const unstored = new Map<string, readonly PersonalSketch[]>()

export const sketchKey = ({ key }: ViewScope, mapId: string) => ownersKey`${key}:sketches:${mapId}`

export function readSketches(scope: ViewScope, mapId: string): readonly PersonalSketch[] {
  return unstored.get(sketchKey(scope, mapId)) ?? gather(scope, mapId).sketches
}

/**
 * What a DM drew while preparing may still lie where the campaign was before it came into its room, or home again: it is
 * meant for the evening itself. Where that were too many, they stay there.
 */
function gather(scope: ViewScope, mapId: string) {
  const own = sketchKey(scope, mapId)
  const [start = '', end = ''] = scope.anywhere ?? []
  const others = start ? valueKeys(start).filter((key) => key !== own && key.endsWith(`${end}:sketches:${mapId}`)) : []
  const sketches = [...others, own].flatMap(readStored)
  return sketches.length > mostSketches ? { others: [], sketches: readStored(own) } : { others, sketches }
}

/** Damaged sketches are left out. */
function readStored(key: KeptKey): readonly PersonalSketch[] {
  const stored = parseValue(readValue(key))
  if (!Array.isArray(stored)) return []
  return stored.flatMap((value) => sketchSchema.safeParse(value).data ?? []).slice(-mostSketches)
}

/** Keeps them for as long as it can: the page's life at least. Says whether that is all. */
export function keepSketches(scope: ViewScope, mapId: string, sketches: readonly PersonalSketch[]): boolean {
  const own = sketchKey(scope, mapId)
  const { others } = gather(scope, mapId)
  const isStored = !scope.ephemeral && keepValue(own, JSON.stringify(sketches))
  if (isStored) {
    unstored.delete(own)
    for (const key of others) keepValue(key, null)
  } else unstored.set(own, sketches)
  return isStored || scope.ephemeral
}
