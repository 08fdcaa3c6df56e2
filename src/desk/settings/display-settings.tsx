import { usePreferences } from '#platform/preferences/preferences-provider.tsx'
import { SwitchRow } from '#ui/controls/switch-row.tsx'
import { useShowDollars } from '#ui/money/use-dollar-estimate.ts'

export function DisplaySettings() {
  const { prefs, setPrefs } = usePreferences()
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
        hint="Applies to accounts, items, catalog entries, names, and single shop lines. Deleting a whole shop always asks."
        checked={prefs.confirmRemoves}
        onChange={(confirmRemoves) => setPrefs({ confirmRemoves })}
      />
    </div>
  )
}
