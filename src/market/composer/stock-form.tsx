/*
 * Turns the stock settings into controls and reports each change as a partial patch. It keeps no
 * state of its own, so what it shows is whatever the owner passes back in stock. The fields for
 * item count, units and quantity level appear only when the chosen mode uses them, while their
 * values stay in the draft when hidden. The cap limits which rarities can be ticked, without
 * altering the stored flags.
 */
import { marketCategoryOptions, optionLabel, rarityOptions, wealthOptions } from '#model/records/option-lists.ts'
import type { ShopWealth } from '#model/records/shops/shop.ts'
import type { Rarity } from '#model/records/shops/stock-line.ts'
import { rarityWithinCap } from '#model/rules/settlements/settlement-limits.ts'
import { CheckboxRow } from '#ui/controls/checkbox-row.tsx'
import { ChipGroup } from '#ui/controls/chips.tsx'
import { inputsFor } from '#ui/controls/inputs-for.ts'
import { RangeField } from '#ui/controls/range-field.tsx'
import { SelectField } from '#ui/controls/select.tsx'
import { NumberField } from '#ui/controls/number-input.tsx'
import type { StockDraft } from './use-new-shop.ts'

interface StockFormProps {
  stock: StockDraft
  /** How rare goods may be where the shop is. */
  cap: { rarity: Rarity; source: string } | undefined
  /**
   * Gets only the fields that changed; the receiver has to merge them into the stock it holds.
   */
  onChange: (fields: Partial<StockDraft>) => void
  /** Also moves what the shop pays. */
  onWealth: (wealth: ShopWealth) => void
  /** How many goods there are to choose from. */
  count: string
}

/** What kind of goods the shop has, and how many. */
export function StockForm({ stock, cap, onChange, onWealth, count }: StockFormProps) {
  // The depth picks the word beside its slider: 0.6 reads Low, 0.7 and 1.2 read Standard, 1.3
  // reads High, as both bounds belong to the middle.
  const { wealth, flags, selection, quantities, depth } = stock
  const { field } = inputsFor(stock, onChange)
  return (
    <>
      <div className="composer-wide">
        <ChipGroup label="Type of shop" {...field('category')} options={marketCategoryOptions} />
      </div>
      <div className="composer-wide">
        <ChipGroup label="Wealth" value={wealth} options={wealthOptions} onChange={onWealth} />
      </div>
      <fieldset className="composer-wide">
        <legend className="label">What it carries</legend>
        <div className="flex flex-wrap gap-x-6">
          {rarityOptions.map(({ value, label }) => {
            // A rarity the cap rules out shows unticked and disabled, but its flag isn't touched:
            // once the shop moves to a place that allows it, an earlier tick is back. A change
            // sends the whole flags object, since patches are merged one level deep and a lone
            // flag would replace the others.
            const isAllowed = rarityWithinCap(value, cap?.rarity)
            return (
              <CheckboxRow
                key={value}
                label={label}
                checked={isAllowed && flags[value]}
                disabled={!isAllowed}
                onChange={(isCarried) => onChange({ flags: { ...flags, [value]: isCarried } })}
              />
            )
          })}
        </div>
        {cap && (
          <p className="small hint">
            {cap.source}: generated stock here goes up to {optionLabel(rarityOptions, cap.rarity).toLowerCase()}. Add
            rarer items by hand after opening the shop, or change the cap under Manage regions, cities, towns and areas.
          </p>
        )}
      </fieldset>
      <SelectField
        label="Item variety"
        hint={`${count} Choose Mixed market to include every shop category.`}
        options={{
          suggested: 'Suggested assortment',
          count: 'Choose number of item types',
          all: 'Every matching catalog item',
        }}
        {...field('selection')}
      />
      {selection === 'count' && (
        <NumberField label="Number of item types" min={1} max={10_000} {...field('itemCount')} />
      )}
      <SelectField
        label="Stock quantities"
        options={{ suggested: 'Suggested units per item', fixed: 'Set units per item', unlimited: 'Unlimited stock' }}
        {...field('quantities')}
      />
      {quantities === 'suggested' && (
        <RangeField
          label="Suggested quantity level"
          min={0.4}
          max={1.6}
          step={0.1}
          {...field('depth')}
          display={depth < 0.7 ? 'Low' : depth > 1.2 ? 'High' : 'Standard'}
        />
      )}
      {quantities === 'fixed' && (
        <NumberField label="Units per item" hint="Services remain unlimited." max={100_000} {...field('units')} />
      )}
    </>
  )
}
