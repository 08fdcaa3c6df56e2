/*
 * Sets how prices, removals, articles and lists are shown. Most controls are bound to a preference
 * by name through the helpers of inputsFor, which supply both the value and the change handler, so
 * a new setting needs little more than its key and its range.
 */
import { usePreferences } from '#platform/preferences/preferences-provider.tsx'
import { RangeField } from '#ui/controls/range-field.tsx'
import { inputsFor } from '#ui/controls/inputs-for.ts'
import { SwitchRow } from '#ui/controls/switch-row.tsx'
import { useShowDollars } from '#ui/money/use-dollar-estimate.ts'

/** How large articles are set, from the least. */
const typeSizeLabels = ['Small', 'Standard', 'Large', 'Broadsheet']

export function DisplaySettings() {
  const { prefs, setPrefs } = usePreferences()
  // The dollar switch does without tick, because its shown state comes from useShowDollars and may
  // differ from the bare preference: it is off for players until they turn it on. The type size is
  // stored as an index into typeSizeLabels, so 0 reads Small and 3 Broadsheet. The slider's
  // maximum follows the length of that list, and an index outside it shows an empty text.
  const { field, tick } = inputsFor(prefs, setPrefs)
  return (
    <div className="grid gap-4">
      <SwitchRow
        label="Show a modern estimated dollar equivalent"
        hint="Prices stay in copper, silver, and gold. Dollars (≈ $ modern) are only a comparison for one gold piece. Off for players until they turn it on."
        checked={useShowDollars()}
        onChange={(showDollars) => setPrefs({ showDollars })}
      />
      <SwitchRow
        label="Ask before removing a line"
        hint="Applies to characters, items, catalog entries, names, and single shop lines. Deleting a whole shop always asks."
        {...tick('confirmRemoves')}
      />
      <SwitchRow
        label="Read entries on a dark page"
        hint="Changes the article page only. Off is a light page. On is a dark page."
        {...tick('nightReading')}
      />
      <div className="settings-fields">
        <RangeField
          label="Type size"
          min={0}
          max={typeSizeLabels.length - 1}
          step={1}
          {...field('readScale')}
          display={typeSizeLabels[prefs.readScale] ?? ''}
        />
        <RangeField
          label="Recent transactions in Home activity"
          min={4}
          max={24}
          step={1}
          {...field('ledgerRows')}
          display={String(prefs.ledgerRows)}
        />
        <RangeField
          label="Items generated per batch"
          min={1}
          max={12}
          step={1}
          {...field('inventCount')}
          display={String(prefs.inventCount)}
        />
      </div>
    </div>
  )
}
