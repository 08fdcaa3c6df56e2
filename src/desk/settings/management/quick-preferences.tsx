/*
 * Offers a short choice of device preferences: theme, reading size, dollar estimates and sound.
 * Each control writes to the preferences as soon as it changes. The dollar checkbox writes
 * showDollars but takes its state from useShowDollars, not from prefs directly.
 */
import { usePreferences } from '#platform/preferences/preferences-provider.tsx'
import { type Appearance, fantasyThemes } from '#platform/preferences/theme-presets.ts'
import { CheckboxRow } from '#ui/controls/checkbox-row.tsx'
import { SelectField } from '#ui/controls/select.tsx'
import { useShowDollars } from '#ui/money/use-dollar-estimate.ts'
import { SoundSettings } from '../sound-effects-settings.tsx'

/** What most people change about the looks and the sounds of this device. */
export function QuickPreferences() {
  const { prefs, setPrefs } = usePreferences()
  // A theme is more than its name. Choosing "light" also stores the accent and ground of
  // fantasyThemes.light, in one call, so colors that were set before are replaced. With appearance
  // alone, the old colors would stay under the new theme.
  const choose = (appearance: Appearance) => {
    const { accent, ground } = fantasyThemes[appearance]
    setPrefs({ appearance, accent, ground })
  }
  return (
    <>
      <div className="grid gap-4 sm:grid-cols-2">
        <SelectField
          label="Theme"
          options={{ dark: 'Dark · Ironbound Dragon', light: 'Light · Adventurer’s Ledger' }}
          value={prefs.appearance}
          onChange={choose}
        />
        <SelectField
          label="PDF reading size"
          aria-label="Reading size"
          options={[
            { value: 0, label: 'Compact' },
            { value: 1, label: 'Standard' },
            { value: 2, label: 'Large' },
            { value: 3, label: 'Extra large' },
          ]}
          value={prefs.readScale}
          onChange={(readScale) => setPrefs({ readScale })}
        />
      </div>
      <CheckboxRow
        label="Show dollar estimates"
        checked={useShowDollars()}
        onChange={(showDollars) => setPrefs({ showDollars })}
      />
      <SoundSettings />
      <p className="small hint">Motion follows your device’s reduced-motion preference.</p>
    </>
  )
}
