/*
 * Puts the cover of an unidentified item in place of its truth, both for whole holdings and for
 * single fields. A holding without a cover keeps its own values throughout. A cover without a
 * value gives a price of 0 in a whole holding, but undefined where the price alone is asked for.
 * Helpers that take `isDm` let the DM learn more than players do.
 */
import { canonicalJson } from '../../base/canonical-json.ts'
import type { Holding } from '../../records/items/holding.ts'
import { type UnidentifiedCover, unidentifiedCoverSchema } from '../../records/items/unidentified-cover.ts'

export const defaultItemCategory = 'general'
export const unknownValueLabel = 'unknown value'

/** Whether a value is a holding whose truth players may not know. */
export function isUnidentified(holding: unknown): holding is { unidentified: UnidentifiedCover } {
  return (
    typeof holding === 'object' &&
    holding !== null &&
    'unidentified' in holding &&
    unidentifiedCoverSchema.safeParse(holding.unidentified).success
  )
}

/** A holding as players see it. */
export function shownHolding(holding: Holding): Holding {
  const cover = holding.unidentified
  if (!cover) return holding
  // Taken out here so that the spread below can't carry them along; attunement comes back only if
  // the cover states it. The true weight stays in `rest` and shows unless the cover has its own.
  const { image: _i, commodityId: _c, materialKey: _m, valueSource: _v, requiresAttunement: _a, ...rest } = holding
  const { ids: _, ...shownCover } = cover
  return {
    ...rest,
    name: cover.name,
    notes: cover.description ?? '',
    unitCopper: cover.value ?? 0,
    category: cover.category ?? defaultItemCategory,
    unidentified: shownCover,
    ...(cover.weight !== undefined && { weight: cover.weight }),
    ...(cover.requiresAttunement !== undefined && { requiresAttunement: cover.requiresAttunement }),
  }
}

export function shownHoldingJson(holding: Holding): string {
  return canonicalJson(shownHolding(holding))
}

/** An unidentified holding as the price rules take it: valued and sorted by its cover, under its true name. */
export function coverPricing<H extends Partial<Holding>>(holding: H): H {
  const cover = holding.unidentified
  if (!cover) return holding
  // Price and notes are replaced only where a partial holding has them, the category regardless. A
  // true price of 5000 under a cover value of 300 becomes 300.
  return {
    ...holding,
    ...(holding.unitCopper !== undefined && { unitCopper: cover.value ?? 0 }),
    ...(holding.notes !== undefined && { notes: cover.description ?? '' }),
    category: cover.category ?? defaultItemCategory,
  }
}

export function shownCategory(holding: Pick<Holding, 'category' | 'unidentified'>): string | undefined {
  return holding.unidentified ? (holding.unidentified.category ?? defaultItemCategory) : holding.category
}

export function shownUnitCopper(holding: Pick<Holding, 'unitCopper' | 'unidentified'>): number | undefined {
  return holding.unidentified ? holding.unidentified.value : holding.unitCopper
}

export function valueShown(holding: Pick<Holding, 'unidentified'>, isDm: boolean): boolean {
  // A cover value of 0 still counts as shown, as only undefined hides it.
  return isDm || !holding.unidentified || holding.unidentified.value !== undefined
}

export function unidentifiedBadge(holding: Pick<Holding, 'unidentified'>, isDm: boolean): string | undefined {
  if (!holding.unidentified) return undefined
  return isDm ? `Unidentified · players see “${holding.unidentified.name}”` : 'Unidentified'
}
