import { usePreferences } from '#platform/preferences/preferences-provider.tsx'
import { SwitchRow } from '#ui/controls/switch-row.tsx'

export function DisplaySettings() {
  const { prefs, setPrefs } = usePreferences()
  return (
    <SwitchRow
      label="Ask before removing a line"
      hint="Applies to accounts, items, catalog entries, names, and single shop lines. Deleting a whole shop always asks."
      checked={prefs.confirmRemoves}
      onChange={(confirmRemoves) => setPrefs({ confirmRemoves })}
    />
  )
}
