/*
 * Checks the travel rules that a campaign stores and completes them with the usual ones. Only the
 * two food entries can be left out of stored rules; paces and forced march must be complete.
 */
import { parseOrRefuse } from '../../base/refusal.ts'
import { z } from '../../base/schema.ts'
import { trimmed } from '../fields.ts'

const milesPerDay = z.int().min(1).max(200)

/** What each traveller or mount eats in a day. */
const dailyFoodSchema = z.strictObject({ name: trimmed(1, 160), unitCopper: z.int().min(0).max(1_000_000) })

/** The campaign's rules of travel. */
export const travelSettingsSchema = z.strictObject({
  paces: z.strictObject({ slow: milesPerDay, normal: milesPerDay, fast: milesPerDay }),
  forcedMarch: z.strictObject({ allowed: z.boolean(), maxExtraHours: z.int().min(0).max(8) }),
  rations: dailyFoodSchema.optional(),
  mounts: dailyFoodSchema.optional(),
})

type StoredTravelSettings = z.infer<typeof travelSettingsSchema>
type TravelSettings = Required<StoredTravelSettings>

/**
 * Builds a new object on each call, so a caller that changes its copy doesn't alter the defaults
 * for others.
 */
export function defaultTravelSettings(): TravelSettings {
  return {
    paces: { slow: 18, normal: 24, fast: 30 },
    forcedMarch: { allowed: false, maxExtraHours: 0 },
    rations: { name: "Day's trail rations", unitCopper: 5 },
    mounts: { name: 'Nosebag of oats', unitCopper: 8 },
  }
}

/** The rules in force: what the campaign doesn't set is as usual. */
export function travelSettings(stored: unknown): TravelSettings {
  const usual = defaultTravelSettings()
  // Only `undefined` means that nothing is stored; `null` goes on to the schema, which doesn't
  // accept it.
  if (stored === undefined) return usual
  // A food entry is replaced whole: stored rations with a name but no `unitCopper` are refused,
  // not completed.
  const { rations = usual.rations, mounts = usual.mounts, ...own } = parseOrRefuse(travelSettingsSchema, stored)
  return { ...own, rations, mounts }
}
