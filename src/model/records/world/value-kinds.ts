import { z } from '../../base/schema.ts'

/** Values that the records of places, people and maps share. */

/** Text without surrounding blanks, of a length within these limits. */
export function trimmed(least: number, most: number) {
  return z.string().trim().min(least).max(most)
}

export const name = trimmed(1, 160)

/** Milliseconds since the epoch, as older campaigns hold them too: fractions and negative values occur. */
export const timeStamp = z.number()

/** A share of a map image's width or height, from its top-left corner. */
export const fraction = z.number().min(0).max(1)

/** Who sees it: everybody, or the DM alone. */
export const visibility = z.enum(['party', 'dm'])

export type Visibility = z.infer<typeof visibility>

/** The minute of a day. */
export const minuteOfDay = z.int().min(0).max(1439)
