import type { MarketState } from '#model/records/places/market-state.ts'
import type { NameImportRow } from '#model/records/places/name-import-row.ts'
import type { Shop } from '#model/records/shops/shop.ts'
import { type NameImportPlan, planNameImport } from '#model/rules/places/plan-name-import.ts'

export interface PackPlacesPlan {
  locations: number
  shops: number
  /** Each place once, from the outermost in. */
  review: NameImportPlan['review']
  /** What one command takes at a time, with the id that it has to have. */
  portions: { id: string; before: string; rows: NameImportRow[] }[]
}

const mostRows = 500

/** Plans how a pack's places and shops come into the campaign; a pack may have more of them than one import takes. */
export function planPackPlaces(
  { market, shops }: { market: MarketState; shops: readonly Shop[] },
  rows: readonly NameImportRow[],
  newId: () => string,
): PackPlacesPlan {
  const plan: PackPlacesPlan = { locations: 0, shops: 0, review: [], portions: [] }
  const reviewed = new Set<string>()
  // What lies inside another place finds it there, created by the same portion or by one before.
  const ordered = rows.toSorted((a, b) => a.path.length - b.path.length)
  let known = { market, shops }
  for (let start = 0; start < ordered.length; start += mostRows) {
    const portion = { id: newId(), rows: ordered.slice(start, start + mostRows) }
    const { before, locations, shops: added, review } = planNameImport({ ...known, ...portion, importId: portion.id })
    known = {
      market: { ...known.market, locations: [...known.market.locations, ...locations] },
      shops: [...known.shops, ...added],
    }
    plan.portions.push({ ...portion, before })
    plan.locations += locations.length
    plan.shops += added.length
    for (const row of review) {
      const key = JSON.stringify([row.kind, row.path, row.name])
      if (reviewed.has(key)) continue
      reviewed.add(key)
      plan.review.push(row)
    }
  }
  return plan
}
