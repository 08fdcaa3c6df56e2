/*
 * Offers the mode, the ready-made looks, the two free colours and the background scenery. It keeps
 * no state of its own: each control shows what prefs holds and writes through setPrefs, so
 * choosing a look also moves the mode chip and both colour inputs. The chips, the looks and the
 * reset replace appearance, accent and ground together, while the colour inputs write just what
 * they touch.
 */
import { relativeLuminance } from '#platform/preferences/colours.ts'
import { usePreferences } from '#platform/preferences/preferences-provider.tsx'
import { defaultPreferences } from '#platform/preferences/preferences.ts'
import { type Appearance, fantasyThemes, type Look, themePresets } from '#platform/preferences/theme-presets.ts'
import { Button } from '#ui/controls/button.tsx'
import { ChipGroup } from '#ui/controls/chips.tsx'
import { FormField } from '#ui/controls/form-field.tsx'
import { SwitchRow } from '#ui/controls/switch-row.tsx'
import './settings.css'

/**
 * Picks out the three fields that make a look. A preset also carries an id and a label, and
 * defaultPreferences holds unrelated settings; without this, a reset would overwrite those as
 * well.
 */
const lookOf = ({ appearance, accent, ground }: Look): Look => ({ appearance, accent, ground })

/** The look of the application: one of those that come with it, or the user's own two colours. */
export function ColorSettings() {
  const { prefs, setPrefs } = usePreferences()
  // All three values have to agree, so changing one colour by hand unpresses the look it came
  // from. Colours are compared as plain strings, which makes the case of the hex digits count.
  const isChosen = ({ appearance, accent, ground }: Look) =>
    prefs.appearance === appearance && prefs.accent === accent && prefs.ground === ground
  // A mode chip puts the whole fantasy theme in place, custom colours included. The page colour
  // decides the mode by its luminance: 0.54 gives dark, while 0.55 and above give light, so that
  // the mode follows the ground it has to suit. The accent leaves the mode alone.
  return (
    <div className="grid gap-5">
      <div className="grid gap-2">
        <ChipGroup<Appearance>
          label="Mode"
          value={prefs.appearance}
          onChange={(appearance) => setPrefs(lookOf(fantasyThemes[appearance]))}
          options={[
            { value: 'dark', label: 'Dark · Ironbound Dragon' },
            { value: 'light', label: 'Light · Adventurer’s Ledger' },
          ]}
        />
        <p className="small hint">
          Adventurer’s Ledger brings parchment and dark ink to light mode. Ironbound Dragon uses dark iron and antique
          brass. Your choice is saved on this device; custom colors are still available.
        </p>
      </div>
      <fieldset className="field">
        <legend className="label">Looks</legend>
        <div className="grid grid-cols-[repeat(auto-fill,minmax(min(9.5rem,45%),1fr))] gap-2">
          {themePresets.map((look) => (
            <button
              key={look.id}
              type="button"
              className="settings-look"
              aria-pressed={isChosen(look)}
              onClick={() => setPrefs(lookOf(look))}
            >
              <span aria-hidden style={{ background: look.ground, color: look.accent }} />
              {look.label}
            </button>
          ))}
        </div>
      </fieldset>
      <div className="flex flex-wrap items-end gap-4">
        <FormField label="Accent">
          <input
            type="color"
            className="input w-20 p-1"
            aria-label="Accent color"
            value={prefs.accent}
            onChange={({ currentTarget }) => setPrefs({ accent: currentTarget.value })}
          />
        </FormField>
        <FormField label="Page">
          <input
            type="color"
            className="input w-20 p-1"
            aria-label="Page color"
            value={prefs.ground}
            onChange={({ currentTarget: { value: ground } }) =>
              setPrefs({ ground, appearance: relativeLuminance(ground) < 0.55 ? 'dark' : 'light' })
            }
          />
        </FormField>
        <Button variant="ghost" onClick={() => setPrefs(lookOf(defaultPreferences))}>
          Reset theme colors
        </Button>
      </div>
      <SwitchRow
        label="Show fantasy backgrounds"
        hint="Day and night scenery in submenus for these two fantasy themes. Turn off for a simpler display."
        checked={prefs.fantasyBackgrounds}
        onChange={(fantasyBackgrounds) => setPrefs({ fantasyBackgrounds })}
      />
    </div>
  )
}
