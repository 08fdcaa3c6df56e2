/*
 * Offers the campaign's locations in a select field, plus an entry for none. An empty value from
 * the field becomes null, so callers get either a location id or null.
 */
import type { MarketState } from '#model/records/places/market-state.ts'
import { locationChoices } from '#shell/location-options.tsx'
import { SelectField } from '#ui/controls/select.tsx'

interface PlaceFieldProps {
  label: string
  market: MarketState
  value: string | null
  disabled?: boolean
  onChange: (locationId: string | null) => void
}

/** A place of the campaign for a character, or none. */
export function PlaceField({ label, market, value, disabled, onChange }: PlaceFieldProps) {
  return (
    <SelectField
      label={label}
      none="Unassigned / NPC list"
      options={locationChoices(market)}
      value={value}
      disabled={disabled}
      onChange={(value) => onChange(value || null)}
    />
  )
}
