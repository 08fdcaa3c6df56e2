/*
 * Draws the controls by which the register is searched, the less used of them behind a fold. No
 * filter value is kept here: a control sends up the one field that changed, and the register
 * merges it into the rest. The buyer goes up through a callback of its own, as it belongs to the
 * register and not to the filters.
 */
import { type ReactNode, useId, useState } from 'react'
import { FoldButton } from '#ui/controls/fold-button.tsx'
import { MoneyInput } from '#ui/money/money-input.tsx'
import { coinsToCopper } from '#model/base/money/coins.ts'
import { formatCopper } from '#model/base/money/money-text.ts'
import type { Purse } from '#model/records/characters/purse.ts'
import type { MarketState } from '#model/records/places/market-state.ts'
import { propertyConditionLabels, propertyTypeLabels } from '#model/records/property/property-particulars.ts'
import { locationOptions } from '#shell/location-options.tsx'
import { CheckboxRow } from '#ui/controls/checkbox-row.tsx'
import { FormField } from '#ui/controls/form-field.tsx'
import { inputsFor } from '#ui/controls/inputs-for.ts'
import { SearchField } from '#ui/controls/search-field.tsx'
import { SearchSelect, SearchSelectField } from '#ui/controls/search-select.tsx'
import { type Choices, Select } from '#ui/controls/select.tsx'
import { FilterLine } from '#ui/lists/filter-line.tsx'
import type { ListingFilters } from './find-listings.ts'

/**
 * These stand before the market's own places in one list, so neither value may also be the id of a
 * place.
 */
const everywhere = [
  { value: '', label: 'All locations' },
  { value: 'campaignwide', label: 'Campaignwide' },
]
/**
 * The values stay literals through as const; as plain strings they wouldn't fit the type of the
 * availability filter.
 */
const availabilities = [
  { value: 'available', label: 'For sale' },
  { value: 'reserved', label: 'Reserved' },
  { value: 'all', label: 'All listings' },
] as const
/**
 * Built on the shorter list, so a choice added there reaches the DM as well. Sold out and
 * withdrawn are offered to the DM alone.
 */
const availabilitiesForDm = [
  ...availabilities,
  { value: 'sold', label: 'Sold out' },
  { value: 'withdrawn', label: 'Withdrawn' },
] as const
const sorts = { name: 'Name · A–Z', low: 'Asking price · low to high', high: 'Asking price · high to low' }

interface PropertyFiltersProps {
  filters: ListingFilters
  /**
   * Takes only the fields that changed. The register spreads them over its latest filters, so
   * sending a whole object could put back older values.
   */
  onChange: (changes: Partial<ListingFilters>) => void
  isDm: boolean
  market: MarketState
  purses: readonly Purse[]
  /**
   * Without a buyer the funds checkbox is disabled and shown unticked, even if isAffordable is
   * still set in the filters.
   */
  buyer: Purse | undefined
  onBuyer: (purseId: string) => void
  /** How many were found. */
  children: ReactNode
}

/** What the register is searched by. */
export function PropertyFilters(props: PropertyFiltersProps) {
  const { filters, onChange, isDm, market, purses, buyer, onBuyer, children } = props
  // Folding removes the controls but not their values, which stay in the filters and go on
  // narrowing the search.
  const [isOpen, setOpen] = useState(false)
  // The button refers to this id only while the fold is open, since no element carries it
  // otherwise.
  const moreId = useId()
  // Name ties the options to the type of that very field, so the sort can't be offered conditions
  // by mistake. The computed key makes a change of one field: choosing the lowest price first
  // sends { sort: 'low' }.
  const choice = <Name extends 'type' | 'condition' | 'availability' | 'sort'>(
    label: string,
    name: Name,
    options: Choices<ListingFilters[Name]>,
  ) => (
    <Select
      aria-label={label}
      options={options}
      value={filters[name]}
      onChange={(value) => onChange({ [name]: value })}
    />
  )
  // The funds checkbox below isn't made with tick, because whether it is checked depends on the
  // buyer too.
  const { field, tick } = inputsFor(filters, onChange)
  return (
    <div className="property-tools">
      <FilterLine
        search={
          <SearchField label="Search properties" placeholder="Search a keep, town or feature…" {...field('search')} />
        }
      >
        <div className="w-42">
          <SearchSelect
            label="Listing location"
            {...field('locationId')}
            options={[...everywhere, ...locationOptions(market)]}
          />
        </div>
        {choice('Listing property type', 'type', { '': 'All property types', ...propertyTypeLabels })}
        <label className="property-up-to">
          Asking price up to
          <MoneyInput placeholder="1000 gp" {...field('upTo')} />
        </label>
        <div className="property-sort">{choice('Sort properties', 'sort', sorts)}</div>
        <FoldButton className="chip" isOpen={isOpen} aria-controls={isOpen ? moreId : undefined} onFold={setOpen}>
          More filters
        </FoldButton>
      </FilterLine>
      {isOpen && (
        <div id={moreId} className="property-more">
          <FormField label="Listing condition">
            {choice('Listing condition', 'condition', { '': 'Any condition', ...propertyConditionLabels })}
          </FormField>
          <FormField label="Listing availability">
            {choice('Listing availability', 'availability', isDm ? availabilitiesForDm : availabilities)}
          </FormField>
          <SearchSelectField
            label="Property buyer"
            hint={buyer && `${buyer.name}: ${formatCopper(coinsToCopper(buyer.coins))}`}
            value={buyer?.id ?? ''}
            options={purses}
            placeholder="Choose a purse"
            disabled={purses.length === 0}
            onChange={onBuyer}
          />
          <div>
            {isDm && <CheckboxRow label="Available at the party's location" {...tick('isWithinReach')} />}
            <CheckboxRow
              label="Within buyer's funds"
              disabled={!buyer}
              checked={buyer !== undefined && filters.isAffordable}
              onChange={(isAffordable) => onChange({ isAffordable })}
            />
          </div>
        </div>
      )}
      {children}
    </div>
  )
}
