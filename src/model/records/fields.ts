import { maxCopper } from '../base/money/coins.ts'
import { z } from '../base/schema.ts'

/** Field types that many records share. */

/** The id of a record that a command or a journal section names. */
export const id = z.string().min(1).max(150)

/** An id as the five money and goods stores keep it: older campaigns have longer ones. */
export const storedId = z.string().min(1)

/** Copper that a command may carry or move. */
export const copper = z.int().min(0).max(maxCopper)

/** Copper as a stored record may hold it. */
export const storedCopper = z.int().min(0)

/** A revision, or how many of something came before. The server's database has four bytes for it, and counts on. */
export const counter = z.int().min(0).max(2_000_000_000)

/** How many units one command may buy, sell or give. */
export const quantity = z.int().min(1).max(100_000)

/** Milliseconds since the epoch. */
export const time = z.int().min(0)

/** The key of an offer, commodity, material or template. */
export const key = z
  .string()
  .max(80)
  .regex(/^[a-z0-9][a-z0-9._-]*$/, 'A key has lower-case letters, digits, dots, lines and hyphens only.')

/** The key of a step on a ladder, such as of towns or of renown. */
export const tierKey = z.string().regex(/^[a-z0-9-]{1,40}$/, 'A tier key uses lowercase letters, digits and -.')

const pictureHead = /^data:image\/(?:png|jpeg|webp);base64,(?=[A-Za-z0-9+/])/
const notBase64 = /[^A-Za-z0-9+/=]|=(?!=?$)/

/**
 * Whether a text is the data of a picture that may be shown. It looks for what may not be there: in a process with much
 * code, engines no longer optimize a pattern, and one that takes in megabytes ends with a full stack.
 */
export const isPictureData = (text: string) => pictureHead.test(text) && !notBase64.test(text.replace(pictureHead, ''))

const artwork = /^\/art\/[a-z0-9-]+\.webp$/

/** A picture: data of a PNG, JPEG or WebP file, or the application's own artwork. Nothing else reaches a page. */
export const image = z
  .string()
  .refine((text) => artwork.test(text) || isPictureData(text), 'A picture must be a PNG, JPEG or WebP file.')

/**
 * A field that a plain store schema lets pass, because a check of the whole campaign has its own sentence for it:
 * the user reads that sentence instead of the validator's.
 */
export function checkedLater<T>() {
  return z.custom<T>(() => true).optional()
}

/** A name as people read it. */
export const name = z.string().trim().min(1).max(160)

/** A day of the campaign, and a minute of that day. */
export const day = z.int().min(0)
export const minuteOfDay = z.int().min(0).max(1439)

/** How often something repeats, in days. */
export const periodDays = z.int().min(1).max(3650)

/** What one unit of goods weighs, in pounds. */
export const weight = z.number().min(0).max(9999)

/** A share of a map image's width or height, from its top left corner. */
export const fraction = z.number().min(0).max(1)

/** Milliseconds since the epoch, as older records may hold them: with a fraction. */
export const timestamp = z.number()

export const visibility = z.enum(['party', 'dm'])

export const color = z.string().regex(/^#[0-9a-f]{6}$/i, 'A color is written as # and six hexadecimal digits.')

/** Whether all values differ; lists refuse repeated ids with a sentence of their own. */
export function allDistinct(values: readonly unknown[]): boolean {
  return new Set(values).size === values.length
}

/** A whole number within these limits. */
export function between(least: number, most: number) {
  return z.int().min(least).max(most)
}

/** Text that is kept without surrounding blanks, of a length within these limits. */
export function trimmed(least: number, most: number) {
  return z.string().trim().min(least).max(most)
}
