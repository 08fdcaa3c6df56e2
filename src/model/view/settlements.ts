/*
 * Cuts the campaign's record of settlement sizes down to the places that the viewer knows. Being a
 * view part, it is made anew only when the stored settlements or the known location ids change.
 * Undefined stands for no record as well as for no known place.
 */
import type { SettlementProfile, Settlements } from '../records/places/settlements.ts'
import { ladderTiers } from '../rules/settlements/settlement-ladders.ts'
import { profileSaleLimit } from '../rules/settlements/settlement-limits.ts'
import { shownLocationIds } from './places.ts'
import { viewPart } from './viewing.ts'

/** How big the known places are, and what their shops pay at most. What new shops there would be like stays the DM's. */
export const shownSettlements = viewPart(
  (viewing) => [viewing.table.journal.settlements, shownLocationIds(viewing)],
  (settlements, locationIds): Settlements | undefined => {
    if (!settlements) return undefined
    const { ladder, names, limits } = settlements
    const tiers = new Map(ladderTiers(settlements).map((tier) => [tier.id, tier]))
    const places = Object.entries(settlements.places)
      .filter(([id]) => locationIds.has(id))
      .map(([id, profile]): [string, SettlementProfile] => {
        const { population } = profile
        // Unless a rule for sales is set, the chain ends here and no saleLimit is sent, even if
        // amounts are stored.
        const tier = limits?.sale && tiers.get(profile.tier)
        const saleLimit = tier && profileSaleLimit(settlements, { profile, tier })
        return [id, { tier: profile.tier, ...(population && { population }), ...(saleLimit && { saleLimit }) }]
      })
    if (places.length === 0) return undefined
    // A name goes along only if a shown place has its tier, since any other would hint at a hidden
    // place.
    const used = new Set(places.map(([, { tier }]) => tier))
    const usedNames = Object.entries(names ?? {}).filter(([id]) => used.has(id))
    return {
      ...(ladder && { ladder }),
      ...(usedNames.length > 0 && { names: Object.fromEntries(usedNames) }),
      ...(limits?.sale && { limits: { sale: limits.sale } }),
      places: Object.fromEntries(places),
    }
  },
)
