/*
 * Holds the starting numbers that the forge forms copy into a profile when a skill or a rarity is
 * picked. They are copied once, so later edits in the profile stand until another pick. By the
 * formula printed in the profile form, 3 units at 10 cp of a rare material come to 10 × 5 × 3 =
 * 150 cp.
 */
import type { materialRarities, SmithProfile, SmithSkill } from '#model/records/smithing/smith-profile.ts'

/**
 * These four fields are overwritten together when a skill is picked, so a field added here is
 * replaced as well.
 */
type Craftsmanship = Pick<SmithProfile, 'priceMultiplier' | 'valueMultiplier' | 'quality' | 'timeMultiplier'>

/** What choosing a skill fills in. */
export const craftsmanshipPresets: Readonly<Record<SmithSkill, Craftsmanship>> = {
  apprentice: { priceMultiplier: 0.75, valueMultiplier: 0.8, quality: 'Basic craftsmanship', timeMultiplier: 1.5 },
  journeyman: {
    priceMultiplier: 1,
    valueMultiplier: 1,
    quality: 'Sound, serviceable craftsmanship',
    timeMultiplier: 1,
  },
  expert: { priceMultiplier: 1.5, valueMultiplier: 1.5, quality: 'Careful, refined craftsmanship', timeMultiplier: 1 },
  master: { priceMultiplier: 3, valueMultiplier: 2, quality: 'Exceptional finish and precision', timeMultiplier: 1 },
  legendary: {
    priceMultiplier: 5,
    valueMultiplier: 3,
    quality: 'Legendary artistry and craftsmanship',
    timeMultiplier: 1,
  },
}

/** How much dearer a material is for its rarity, until the DM says otherwise. */
export const rarityPresets: Readonly<Record<(typeof materialRarities)[number], number>> = {
  common: 1,
  uncommon: 2,
  rare: 5,
  'very rare': 10,
  legendary: 25,
}
