/*
 * Holds the two preset ladders of settlement sizes and gives a campaign its own, with its names
 * laid over the preset ones. A campaign stores only its choice and the names that it changed;
 * `settlementLadder` fills in the defaults and `ladderTiers` joins them with the preset.
 */
import type { SettlementLadderChoice, settlementLadderKeys, Settlements } from '../../records/places/settlements.ts'
import type { ShopWealth } from '../../records/shops/shop.ts'
import type { Rarity } from '../../records/shops/stock-line.ts'

/** One step of a ladder: what a city or town of this size offers. */
export interface SettlementTier {
  /**
   * Stored names and limits are looked up by this id, so changing it would cut them off. It is
   * unique only within a ladder: both have a `village`, with different wealth.
   */
  id: string
  name: string
  wealth: ShopWealth
  /** The most, in copper, that a shop pays for one item. */
  saleLimit: number
  maxRarity: Rarity
}

interface SettlementLadder {
  name: string
  tiers: readonly SettlementTier[]
}

const tier = (id: string, name: string, wealth: ShopWealth, saleLimit: number, maxRarity: Rarity): SettlementTier => ({
  id,
  name,
  wealth,
  saleLimit,
  maxRarity,
})

/**
 * Tiers run from smallest to largest, and the sale limit rises with each step.
 */
export const settlementLadderPresets: Readonly<Record<(typeof settlementLadderKeys)[number], SettlementLadder>> = {
  pf1: {
    name: 'Eight sizes (Pathfinder)',
    tiers: [
      tier('thorp', 'Thorp', 'poor', 5000, 'common'),
      tier('hamlet', 'Hamlet', 'poor', 20_000, 'common'),
      tier('village', 'Village', 'modest', 50_000, 'uncommon'),
      tier('small-town', 'Small town', 'modest', 100_000, 'uncommon'),
      tier('large-town', 'Large town', 'rich', 200_000, 'rare'),
      tier('small-city', 'Small city', 'rich', 400_000, 'rare'),
      tier('large-city', 'Large city', 'princely', 800_000, 'magic'),
      tier('metropolis', 'Metropolis', 'princely', 1_600_000, 'magic'),
    ],
  },
  simple: {
    name: 'Five steps',
    tiers: [
      tier('village', 'Village', 'poor', 50_000, 'common'),
      tier('town', 'Town', 'modest', 100_000, 'uncommon'),
      tier('city', 'City', 'rich', 400_000, 'rare'),
      tier('large-city', 'Large city', 'princely', 800_000, 'magic'),
      tier('capital', 'Capital', 'princely', 1_600_000, 'magic'),
    ],
  },
}

type ChosenLadder = Pick<Settlements, 'ladder' | 'names'>

/**
 * A campaign that has chosen nothing gets `pf1` under its preset names.
 */
export function settlementLadder({ ladder = 'pf1', names = {} }: ChosenLadder): SettlementLadderChoice {
  return { ladder, names }
}

/** The tiers of a campaign's ladder, under the names that the campaign gave them. */
export function ladderTiers(settlements: ChosenLadder): SettlementTier[] {
  const { ladder, names } = settlementLadder(settlements)
  // With `names` of { thorp: 'Steading' }, only the first tier is renamed. Each step is spread
  // into a new object, so the shared presets stay as they are.
  return settlementLadderPresets[ladder].tiers.map((step) => ({ ...step, name: names[step.id] ?? step.name }))
}
