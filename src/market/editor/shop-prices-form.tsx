/*
 * Shows what a shop charges, pays and trades in, and saves each choice without a draft. A slider
 * is the one control that waits: its value lives in local state while it is held and is written on
 * commit. Base price and wealth go through applyShop, the other fields through updateShop, and
 * both calls get the wanted shop together with the one it was made from.
 */
import { useState } from 'react'
import { useLedgerActions } from '#ledger/ledger-actions.ts'
import { useLedgerValue } from '#ledger/use-ledger.ts'
import { marketCategoryOptions, optionLabel, shopCategoryOptions, wealthOptions } from '#model/records/option-lists.ts'
import type { Shop } from '#model/records/shops/shop.ts'
import { rarityPriceText, realmSummary } from '#model/rules/prices/realm-text.ts'
import { TickRows } from '#ui/controls/tick-rows.tsx'
import { ChipGroup } from '#ui/controls/chips.tsx'
import { FoldSection } from '#ui/controls/fold-section.tsx'
import { RangeField } from '#ui/controls/range-field.tsx'
import { SelectField } from '#ui/controls/select.tsx'
import { SwitchRow } from '#ui/controls/switch-row.tsx'
import { useShowDollars } from '#ui/money/use-dollar-estimate.ts'

/**
 * Factors, not percentages: 0.5 to 2.5 is shown as 50% to 250%. Because of “as const”, the field
 * names stay literal and Rates is derived from them, so another row here adds a slider and widens
 * that type too.
 */
const rates = [
  { field: 'priceScale', label: 'Base price multiplier', min: 0.5, max: 2.5 },
  { field: 'sellRate', label: 'Sells at', min: 0.5, max: 2 },
  { field: 'buyRate', label: 'Buys at', min: 0.1, max: 1 },
] as const

type Rates = Pick<Shop, (typeof rates)[number]['field']>

/** What a shop asks and pays. Each choice counts at once. */
export function ShopPricesForm({ shop }: { shop: Shop }) {
  const { updateShop, applyShop } = useLedgerActions()
  const realm = useLedgerValue((table) => table.realm)
  const dollars = useShowDollars()
  /** What a slider shows while it is held. */
  const [held, setHeld] = useState<Partial<Rates>>({})
  // The shop as it was last rendered goes along as the second argument, so the call can tell which
  // fields were changed.
  const change = (fields: Partial<Shop>) => updateShop({ ...shop, ...fields }, shop)
  // The held value stays until the save is done, as the shop still has the old one and the slider
  // would jump back. Afterwards it goes only if it is the one just saved: with 1.2 saved and 1.2
  // held, the shop's value takes over, while a 1.3 set in the meantime stays.
  const commit = async (field: keyof Rates, value: number) => {
    // A slider let go where it began writes nothing, but its held value is still cleared below.
    if (value !== shop[field]) {
      // The other held sliders are taken along for the base price, while the other two rates send
      // just their own field.
      const next = { ...shop, ...held, [field]: value }
      // Only the base price moves what is on the shelves already.
      await (field === 'priceScale' ? applyShop(next, shop) : change({ [field]: value }))
    }
    // The slider may have moved on while this was saved.
    setHeld(({ [field]: now, ...others }) =>
      now === value || now === undefined ? others : { ...others, [field]: now },
    )
  }
  // Without a list of its own, a merchant buys the kind it sells. An empty list is kept as it is,
  // because ?? steps in for null and undefined only.
  const bought = shop.acceptedCategories ?? [shop.category]
  // A choice of wealth sends the held rates along, so it is applied with the sliders as they are
  // shown at that moment.
  return (
    <>
      <h2 className="caps shop-part-name">Prices and trade</h2>
      <p className="small hint">These settings apply as soon as you change them.</p>
      <div className="shop-rates">
        {rates.map(({ field, label, min, max }) => {
          // What is held goes before what is stored. The display rounds, since 1.1 × 100 gives
          // 110.00000000000001 in floating point.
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
        <ChipGroup
          label="Shop wealth"
          value={shop.wealth}
          options={wealthOptions}
          onChange={(wealth) => void applyShop({ ...shop, ...held, wealth }, shop)}
        />
        {realm && (
          <p className="small hint">
            {realmSummary(realm, { dollars })} {rarityPriceText(realm.scarcity)} Updating prices uses the modifiers
            above. Dollars are a comparison for one gold piece, not a second price.
          </p>
        )}
      </div>
      <FoldSection look="line" title="What it sells and buys" hint={tradeText(shop, bought)}>
        <SelectField
          label="Type of shop"
          options={marketCategoryOptions}
          value={shop.category}
          onChange={(category) => void change({ category })}
        />
        <SwitchRow
          label="DM exception: buy all item categories"
          checked={shop.acceptAnyCategory === true}
          onChange={(acceptAnyCategory) => void change({ acceptAnyCategory })}
        />
        <fieldset>
          <legend className="label">Additional categories this merchant buys</legend>
          <div className="shop-kinds">
            <TickRows
              rows={shopCategoryOptions.map(({ value, label }) => ({ id: value, name: label }))}
              ticked={bought}
              onTick={(ticked) => void change({ acceptedCategories: ticked })}
            />
          </div>
        </fieldset>
      </FoldSection>
    </>
  )
}

/** "General · buys Smith, General" */
function tradeText(shop: Shop, bought: readonly string[]): string {
  const type = optionLabel(marketCategoryOptions, shop.category)
  // The exception and the type “mixed” each outweigh the list, so the ticked categories aren't
  // mentioned then.
  if (shop.acceptAnyCategory || shop.category === 'mixed') return `${type} · buys every kind`
  // Filtering the options, not the list, gives the kinds in the order of the options and leaves
  // out values that have no label there.
  const kinds = shopCategoryOptions.filter(({ value }) => bought.includes(value)).map(({ label }) => label)
  // With nothing ticked, the type stands alone instead of ending in an empty “buys”.
  return kinds.length > 0 ? `${type} · buys ${kinds.join(', ')}` : type
}
