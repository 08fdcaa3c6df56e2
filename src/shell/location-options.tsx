import { remembered } from '#model/base/remembered.ts'
import { locationPathLabel } from '#model/records/places/location-chain.ts'
import type { MarketState } from '#model/records/places/market-state.ts'
import { compareNames } from '#platform/compare-names.ts'
import type { SearchOption } from '#ui/controls/search-select.tsx'

/** Every place of the campaign by its whole path, for a choice that is searched. */
export const locationOptions = remembered((market: MarketState): readonly SearchOption[] =>
  market.locations
    .map(({ id, kind }) => ({ value: id, label: locationPathLabel(market, id), detail: kind }))
    .toSorted((a, b) => compareNames(a.label, b.label)),
)

/** The same for a native select. */
export function LocationOptions({ market }: { market: MarketState }) {
  return locationOptions(market).map(({ value, label, detail }) => (
    <option key={value} value={value}>
      {label} · {detail}
    </option>
  ))
}
