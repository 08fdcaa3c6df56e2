import { remembered } from '#model/base/remembered.ts'
import { locationPathLabel, locationLabel } from '#model/records/places/location-chain.ts'
import type { MarketState } from '#model/records/places/market-state.ts'
import { compareNames } from '#model/base/compare-names.ts'
import type { SearchOption } from '#ui/controls/search-select.tsx'
import type { Choice } from '#ui/controls/select.tsx'

interface LocationOption extends SearchOption {
  kind: string
}

/** Every place of the campaign, for a choice that is searched; one finds it by the places around it, too. */
export const locationOptions = remembered((market: MarketState): readonly LocationOption[] =>
  market.locations
    .map(({ id, kind, parentId }) => {
      const around = parentId ? `${locationPathLabel(market, parentId)} · ` : ''
      return { value: id, label: locationLabel(market, id), detail: around + kind, kind }
    })
    .toSorted((a, b) => compareNames(a.label, b.label)),
)

/** The same for a native select. */
export const locationChoices = (market: MarketState): Choice[] =>
  locationOptions(market).map(({ value, label, kind }) => ({ value, label: `${label} · ${kind}` }))
