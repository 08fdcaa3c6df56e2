/*
 * Edits three of the device's preferences: how rolls are made, the color of the dice and whether
 * 3D dice are shown. It holds no state of its own: the controls read from `prefs` and write
 * through `setPrefs`, so there is no save button.
 */
import { usePreferences } from '#platform/preferences/preferences-provider.tsx'
import { diceColorThemes } from '#shell/dice/dice-themes.ts'
import { inputsFor } from '#ui/controls/inputs-for.ts'
import { SelectField } from '#ui/controls/select.tsx'
import { SwitchRow } from '#ui/controls/switch-row.tsx'
import './settings.css'

/** Whose dice decide, and how the application's own look. */
export function RollModeSettings() {
  const { prefs, setPrefs } = usePreferences()
  // Both helpers take the name of a preference and return props to spread on a control, `field`
  // for the selects and `tick` for the switch.
  const { field, tick } = inputsFor(prefs, setPrefs)
  // The dice color can't be changed while 3D dice are switched off, as it is `diceAnimation` that
  // enables its select.
  return (
    <div className="grid gap-4">
      <div className="settings-fields">
        <SelectField
          label="Roll mode"
          options={{ manual: 'Pen & Paper mode', virtual: 'Virtual Mode' }}
          {...field('rollMode')}
        />
        <SelectField
          label="Dice color"
          disabled={!prefs.diceAnimation}
          options={diceColorThemes}
          {...field('diceColor')}
        />
      </div>
      <SwitchRow
        label="Show 3D dice"
        hint="Character rolls throw 3D dice that land on the result the app recorded, so the dice always match the roll log. Saved on this device; off when your system asks for reduced motion. Pen & Paper totals have no dice to show."
        {...tick('diceAnimation')}
      />
      <p className="small hint">
        Pen &amp; Paper mode records your physical dice totals. Virtual Mode rolls dice in the app. Applies to character
        actions, custom dice, encounters and loot tables; saved on this device.
      </p>
      <p className="small hint">
        Shared campaigns still follow the DM’s manual-roll permission. Enter final totals including modifiers; the app
        does not add them twice.
      </p>
    </div>
  )
}
