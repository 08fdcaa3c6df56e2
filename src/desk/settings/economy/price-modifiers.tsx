/*
 * Shows and changes the season, the realm's troubles, inflation and the dollar value of a gold
 * piece. All of them go through the working realm: sliders call slide while they move and commit
 * when released, and chips commit at once. Chips offer a few usual values, and the slider beside
 * them keeps the exact one, so a chip can be pressed for a value that is merely near it.
 */
import type { RealmConditions } from '#model/records/realm.ts'
import { realmTroubles, seasonNames, troubleLevel } from '#model/rules/prices/realm-conditions.ts'
import { examplePricesText, percentText, realmSummary } from '#model/rules/prices/realm-text.ts'
import { ChipButton, ChipGroup } from '#ui/controls/chips.tsx'
import { RangeField } from '#ui/controls/range-field.tsx'
import { useShowDollars } from '#ui/money/use-dollar-estimate.ts'
import type { WorkingRealm } from './use-working-realm.ts'

const dollarPresets = [100, 250, 500, 1000]

/**
 * The values have to be the ones inflationPreset returns, or no chip would show as pressed.
 */
const inflationChips = [
  { value: 0.75, label: 'Soft' },
  { value: 1, label: 'Even' },
  { value: 1.5, label: 'Hot' },
]

/** What every price rule reads: the season and the realm's troubles. */
export function PriceModifiers({ working }: { working: WorkingRealm }) {
  // The realm here includes values that were moved but not yet saved, and isSaved tells whether
  // there are any.
  const { realm, isSaved, slide, commit } = working
  const dollars = useShowDollars()
  // A trouble's levels are numbered by their place in the list, and that number is the value
  // saved: the third chip commits 2, the top of the range. A dollar preset is pressed only when
  // the rounded amount equals it, so 275 presses none.
  return (
    <div className="grid gap-6">
      <div>
        <p className="font-semibold">{realmSummary(realm, { dollars })}</p>
        <p className="small hint">{examplePricesText(realm, { dollars })}</p>
        <p className="small hint">{isSaved ? 'Saved.' : 'Release the slider to keep this.'}</p>
      </div>
      <ChipGroup
        label="Season"
        value={Math.round(realm.season)}
        options={seasonNames.map((label, value) => ({ value, label }))}
        onChange={(season) => commit({ season })}
      />
      <div className="realm-conditions">
        {realmTroubles.map(({ label, field, levels }) => (
          <Condition
            key={field}
            label={label}
            field={field}
            working={working}
            range={[0, 2]}
            chosen={troubleLevel(realm[field])}
            options={levels.map((level, value) => ({ value, label: level }))}
          />
        ))}
        <Condition
          label="Inflation"
          field="inflation"
          working={working}
          range={[0.5, 2.5]}
          chosen={inflationPreset(realm.inflation)}
          options={inflationChips}
        />
        <div className="grid content-start gap-2">
          <p className="label">Value of 1 gp</p>
          <div role="group" aria-label="Dollar presets" className="flex flex-wrap gap-2">
            {dollarPresets.map((gpDollars) => (
              <ChipButton
                key={gpDollars}
                pressed={Math.round(realm.gpDollars) === gpDollars}
                onClick={() => commit({ gpDollars })}
              >
                ${gpDollars}
              </ChipButton>
            ))}
          </div>
          <RangeField
            label="Dollar amount"
            min={25}
            max={2000}
            step={25}
            value={realm.gpDollars}
            display={`$${Math.round(realm.gpDollars)}`}
            onChange={(gpDollars) => slide({ gpDollars })}
            onCommit={(gpDollars) => commit({ gpDollars })}
          />
          <p className="small hint">
            How many dollars one gold piece is shown as. This does not change the coin values.
          </p>
        </div>
      </div>
    </div>
  )
}

interface ConditionProps {
  label: string
  /**
   * Also used as the key of what is written, so label and field must belong together; the types
   * can't check that.
   */
  field: keyof RealmConditions
  working: WorkingRealm
  range: readonly [least: number, most: number]
  /**
   * The chip to press, already rounded by the caller to one of the options. It is for display and
   * is never saved by itself.
   */
  chosen: number
  options: readonly { value: number; label: string }[]
}

/** A few usual values, and every one between them. */
function Condition({ label, field, working, range: [min, max], chosen, options }: ConditionProps) {
  // With a war of 1.2 the chip for level 1 is pressed while the slider stands at 1.2. Pressing a
  // chip saves its round value and moves the slider there.
  const { realm, slide, commit } = working
  return (
    <div className="grid content-start gap-2">
      <ChipGroup label={label} value={chosen} options={options} onChange={(value) => commit({ [field]: value })} />
      <RangeField
        label={`${label} amount`}
        min={min}
        max={max}
        step={0.05}
        value={realm[field]}
        display={percentText(realm[field])}
        onChange={(value) => slide({ [field]: value })}
        onCommit={(value) => commit({ [field]: value })}
      />
    </div>
  )
}

/**
 * Finds the inflation chip nearest to a value. The middle between 0.75 and 1 is 0.875, which falls
 * between two stops of the slider, so 0.85 gives 0.75 and 0.9 gives 1. The middle between 1 and
 * 1.5 is 1.25, and that tie goes to 1.
 */
export function inflationPreset(value: number): number {
  if (value < 0.9) return 0.75
  return value > 1.25 ? 1.5 : 1
}
