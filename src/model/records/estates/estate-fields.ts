import { z } from '../../base/schema.ts'

/** Field types that the records of properties share. */

/** A number of things, or of days of work. */
export const amount = z.int().min(1).max(1_000_000_000)

export const deliveryDays = z.int().min(0).max(3650)

/** What a property's storage holds by weight; null: no limit. */
export const storageWeight = z.number().min(0).max(1_000_000_000_000).nullable()

/** Work in hundredths of a day's labour. */
export const workDone = z.int().min(0).max(100_000_000_000)
