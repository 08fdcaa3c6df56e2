import { type Faction, minRenown } from '../../records/factions/faction.ts'

/** Tiers that a new faction starts with: from which renown on, and what its shops then charge more, in percent. */
const startingTiers = [
  ['vilified', 'Vilified', minRenown, 50],
  ['hated', 'Hated', -600, 25],
  ['disliked', 'Disliked', -300, 10],
  ['neutral', 'Neutral', -100, 0],
  ['liked', 'Liked', 100, -5],
  ['admired', 'Admired', 300, -10],
  ['idolized', 'Idolized', 600, -20],
] as const

/** What the DM decides about a faction; everything else of it comes with the game. */
export type FactionFields = Pick<
  Faction,
  'name' | 'description' | 'note' | 'tiers' | 'favorRatePercent' | 'controls' | 'priceByTier' | 'shopPriceByTier'
>

/** What the form for a new faction begins with. */
export function blankFaction(): FactionFields {
  return {
    name: '',
    description: '',
    tiers: startingTiers.map(([id, name, min]) => ({ id, name, min })),
    favorRatePercent: 100,
    controls: { locationIds: [], shopIds: [] },
    priceByTier: Object.fromEntries(startingTiers.map(([id, , , percent]) => [id, percent])),
  }
}
