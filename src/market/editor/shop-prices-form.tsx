import { useState } from 'react'
import { useLedgerActions, useLedgerValue } from '#ledger/use-ledger.ts'
import { marketCategoryOptions, shopCategoryOptions, wealthOptions } from '#model/records/option-lists.ts'
import type { Shop, ShopCategory } from '#model/records/shops/shop.ts'
import { rarityPriceText, realmSummary } from '#model/rules/prices/realm-text.ts'
import { CheckboxRow } from '#ui/controls/checkbox-row.tsx'
import { ChipGroup } from '#ui/controls/chips.tsx'
import { FormField } from '#ui/controls/form-field.tsx'
import { RangeField } from '#ui/controls/range-field.tsx'
import { Select } from '#ui/controls/select.tsx'
import { useShowDollars } from '#ui/money/use-dollar-estimate.ts'
import { MerchantPurseForm, type usePurseDraft } from './merchant-purse-form.tsx'

const rates = [
  { field: 'priceScale', label: 'Base price multiplier', min: 0.5, max: 2.5 },
  { field: 'sellRate', label: 'Sells at', min: 0.5, max: 2 },
  { field: 'buyRate', label: 'Buys at', min: 0.1, max: 1 },
] as const

type Rates = Pick<Shop, (typeof rates)[number]['field']>

interface ShopPricesFormProps {
  shop: Shop
  purse: ReturnType<typeof usePurseDraft>
}

/** What a shop asks and pays. Each choice counts at once. */
export function ShopPricesForm({ shop, purse }: ShopPricesFormProps) {
  const { updateShop, applyShop } = useLedgerActions()
  const realm = useLedgerValue((table) => table.realm)
  const dollars = useShowDollars()
  /** What a slider shows while it is held. */
  const [held, setHeld] = useState<Partial<Rates>>({})
  const change = (fields: Partial<Shop>) => updateShop({ ...shop, ...fields }, shop)
  const commit = async (field: keyof Rates, value: number) => {
    if (value !== shop[field]) {
      const next = { ...shop, ...held, [field]: value }
      // Only the base price moves what is on the shelves already.
      await (field === 'priceScale' ? applyShop(next, shop) : change({ [field]: value }))
    }
    setHeld(({ [field]: _, ...others }) => others)
  }
  const bought = shop.acceptedCategories ?? [shop.category]
  return (
    <section aria-label="Prices and trade" className="shop-section shop-section--live">
      <h2 className="caps">Prices and trade</h2>
      <p className="small hint">These settings apply as soon as you change them.</p>
      <FormField label="Type of shop">
        <Select
          value={shop.category}
          onChange={({ currentTarget }) => void change({ category: currentTarget.value as ShopCategory })}
        >
          {marketCategoryOptions.map(({ value, label }) => (
            <option key={value} value={value}>
              {label}
            </option>
          ))}
        </Select>
      </FormField>
      <CheckboxRow
        label="DM exception: buy all item categories"
        checked={shop.acceptAnyCategory === true}
        onChange={(acceptAnyCategory) => void change({ acceptAnyCategory })}
      />
      <fieldset>
        <legend className="label">Additional categories this merchant buys</legend>
        <div className="shop-kinds">
          {shopCategoryOptions.map(({ value, label }) => (
            <CheckboxRow
              key={value}
              label={label}
              checked={bought.includes(value)}
              onChange={(isBought) =>
                void change({
                  acceptedCategories: isBought ? [...bought, value] : bought.filter((kind) => kind !== value),
                })
              }
            />
          ))}
        </div>
      </fieldset>
      <ChipGroup
        label="Shop wealth"
        value={shop.wealth}
        options={wealthOptions}
        onChange={(wealth) => void applyShop({ ...shop, ...held, wealth }, shop)}
      />
      {rates.map(({ field, label, min, max }) => {
        const value = held[field] ?? shop[field]
        return (
          <RangeField
            key={field}
            label={label}
            min={min}
            max={max}
            step={0.05}
            value={value}
            display={`${Math.round(value * 100)}%`}
            onChange={(next) => setHeld({ ...held, [field]: next })}
            onCommit={(next) => void commit(field, next)}
          />
        )
      })}
      <MerchantPurseForm shop={shop} draft={purse} />
      {realm && (
        <p className="small hint">
          {realmSummary(realm, { dollars })} {rarityPriceText(realm.scarcity)} Updating prices uses the modifiers above.
          Dollars are a comparison for one gold piece, not a second price.
        </p>
      )}
    </section>
  )
}
