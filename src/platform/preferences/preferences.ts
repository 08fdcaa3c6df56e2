/*
 * Makes a complete set of preferences out of any stored fields. Each field of the schema has a
 * fallback of its own, so a bad value is replaced where it stands and the rest is kept. The
 * defaults are what an empty object gives, and a merge goes through the same normalizing, so
 * limits hold for changes as they do for stored values.
 */
import { clamp } from '#model/base/clamp.ts'
import { z } from '#model/base/schema.ts'
import { shopWealths } from '#model/records/shops/shop.ts'
import { defaultAccent, defaultGround } from './theme-presets.ts'

/** Anything that reads as a number, held within limits; anything else is the default. */
function number(least: number, most: number, fallback: number) {
  // Coercion reads '0.5' as 0.5 and null as 0; a missing field becomes NaN and ends in the
  // fallback. Infinity is refused before the clamp, so it gives the fallback too and not `most`.
  return z.coerce
    .number()
    .refine(Number.isFinite)
    .transform((value) => clamp(value, least, most))
    .catch(fallback)
}

/**
 * Rounding comes last and can't leave the range as long as both limits are whole numbers.
 */
const whole = (least: number, most: number, fallback: number) => number(least, most, fallback).transform(Math.round)
const flag = (fallback: boolean) => z.boolean().catch(fallback)
/**
 * Takes six hex digits in either case and gives them in lower case. A short form such as #abc is
 * replaced by the fallback.
 */
const color = (fallback: string) =>
  z
    .string()
    .regex(/^#[0-9a-f]{6}$/i)
    .toLowerCase()
    .catch(fallback)

/** What a device remembers of its user's taste. One bad field never resets the others. */
const preferencesSchema = z.object({
  fantasyBackgrounds: flag(true),
  soundEnabled: flag(false),
  soundVolume: number(0, 1, 0.35),
  musicEnabled: flag(false),
  musicVolume: number(0, 1, 0.2),
  ambienceEnabled: flag(false),
  ambienceVolume: number(0, 1, 0.15),
  rollMode: z.enum(['virtual', 'manual']).catch('virtual'),
  diceAnimation: flag(true),
  diceColor: z
    .string()
    .regex(/^[a-z]{1,20}$/)
    .catch('ivory'),
  showDollars: flag(true),
  /** Until somebody chooses, the DM sees modern money and players don't. */
  dollarsChosen: flag(false),
  confirmRemoves: flag(false),
  repriceOnRealm: flag(false),
  nightReading: flag(false),
  ledgerRows: whole(4, 24, 8),
  readScale: whole(0, 3, 1),
  inventCount: whole(1, 12, 4),
  defaultWealth: z.enum(shopWealths).catch('modest'),
  defaultSell: number(0.5, 2, 1),
  defaultBuy: number(0.1, 1, 0.5),
  defaultScale: number(0.5, 2.5, 1),
  defaultDepth: number(0.4, 1.6, 1),
  carryCommon: flag(true),
  carryUncommon: flag(true),
  carryRare: flag(false),
  carryMagic: flag(false),
  appearance: z.enum(['light', 'dark']).catch('dark'),
  accent: color(defaultAccent),
  ground: color(defaultGround),
})

export type Preferences = z.infer<typeof preferencesSchema>

export function normalizePreferences(stored: unknown): Preferences {
  // A string, a number, null or nothing at all counts as an object without fields, which gives the
  // defaults.
  const fields = typeof stored === 'object' && stored !== null ? stored : {}
  const read = preferencesSchema.parse(fields)
  // Dollars are shown by default, so a stored false means that somebody chose, even where
  // dollarsChosen is absent. A stored true tells nothing.
  return 'showDollars' in fields && fields.showDollars === false ? { ...read, dollarsChosen: true } : read
}

export const defaultPreferences: Readonly<Preferences> = Object.freeze(normalizePreferences({}))

export function mergePreferences(current: Preferences, patch: Partial<Preferences>): Preferences {
  // The last spread wins: a patch with showDollars counts as a choice, even if it is true. A value
  // that can't be read falls back to the default, not to what `current` had.
  return normalizePreferences({ ...current, ...patch, ...('showDollars' in patch && { dollarsChosen: true }) })
}
