/*
 * Edits the preferences that a new shop starts from: wealth, the rarities it carries, and four
 * rates. Every control shows a value straight from the device's preferences and writes a change of
 * one field back through setPrefs, so nothing waits here for a save. The chips and the sliders are
 * drawn from tables that name the preference behind each, and carryPreferences is exported for
 * other code that needs the same link.
 */
import { rarityOptions, wealthOptions } from '#model/records/option-lists.ts'
import type { Rarity } from '#model/records/shops/stock-line.ts'
import { usePreferences } from '#platform/preferences/preferences-provider.tsx'
import type { Preferences } from '#platform/preferences/preferences.ts'
import { ChipButton, ChipGroup } from '#ui/controls/chips.tsx'
import { RangeField } from '#ui/controls/range-field.tsx'
import { percentText } from '#model/rules/prices/realm-text.ts'

/** Whether new shops have goods of a rarity. */
export const carryPreferences = {
  common: 'carryCommon',
  uncommon: 'carryUncommon',
  rare: 'carryRare',
  magic: 'carryMagic',
} as const satisfies Record<Rarity, keyof Preferences>

/**
 * Each row becomes one slider: field picks the preference, and the rest is spread into RangeField
 * as it stands. The literal types from "as const" let prefs[field] be read as a number.
 */
const rates = [
  { label: 'Base price multiplier', field: 'defaultScale', min: 0.5, max: 2.5, step: 0.05 },
  { label: 'Stock level', field: 'defaultDepth', min: 0.4, max: 1.6, step: 0.1 },
  { label: 'Sells at', field: 'defaultSell', min: 0.5, max: 2, step: 0.05 },
  { label: 'Buys at', field: 'defaultBuy', min: 0.1, max: 1, step: 0.05 },
] as const

/** What this device puts into a new shop. */
export function ShopDefaults() {
  const { prefs, setPrefs } = usePreferences()
  return (
    <div className="grid gap-5">
      <p className="small hint">
        Used by New shop and by Create a shop. Which rarities to stock, and how full the shop is, apply only when you
        create a shop.
      </p>
      <ChipGroup
        label="Wealth"
        value={prefs.defaultWealth}
        options={wealthOptions}
        onChange={(defaultWealth) => setPrefs({ defaultWealth })}
      />
      <fieldset className="field">
        <legend className="label">What a new shop stocks</legend>
        <div className="flex flex-wrap gap-2">
          {rarityOptions.map(({ value, label }) => {
            // The rarity leads to its own switch: "rare" gives carryRare, and if that is true, a
            // press sends { carryRare: false } and leaves the other rarities alone.
            const field = carryPreferences[value]
            return (
              <ChipButton key={value} pressed={prefs[field]} onClick={() => setPrefs({ [field]: !prefs[field] })}>
                {label}
              </ChipButton>
            )
          })}
        </div>
      </fieldset>
      <div className="realm-conditions">
        {rates.map(({ field, ...range }) => (
          <RangeField
            key={field}
            {...range}
            value={prefs[field]}
            display={percentText(prefs[field])}
            onChange={(value) => setPrefs({ [field]: value })}
          />
        ))}
      </div>
    </div>
  )
}
