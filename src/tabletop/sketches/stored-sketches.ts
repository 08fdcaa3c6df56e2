import { z } from '#model/base/schema.ts'
import { mapPointSchema } from '#model/records/world/map-point.ts'
import { keepValue, type KeptKey, parseValue, readValue } from '#platform/device-values.ts'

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

/** Damaged sketches are left out. */
export function readSketches(key: KeptKey): readonly PersonalSketch[] {
  const held = unstored.get(key)
  if (held) return held
  const stored = parseValue(readValue(key))
  if (!Array.isArray(stored)) return []
  return stored.flatMap((value) => sketchSchema.safeParse(value).data ?? []).slice(-mostSketches)
}

/** Keeps them for as long as it can: the page's life at least. Says whether that is all. */
export function keepSketches(key: KeptKey, sketches: readonly PersonalSketch[], ephemeral: boolean): boolean {
  const isStored = !ephemeral && keepValue(key, JSON.stringify(sketches))
  if (isStored) unstored.delete(key)
  else unstored.set(key, sketches)
  return isStored || ephemeral
}
