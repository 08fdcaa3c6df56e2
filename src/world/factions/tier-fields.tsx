/*
 * Draws two groups of inputs for a faction's form: the ladder of tiers, and the price percentages
 * that single shops charge instead. Neither component keeps state of its own; both draw the drafts
 * they are given and answer an edit by handing a whole new list to onChange. The two are tied by
 * tier id: a shop's entry holds its percentages under those ids, so renaming a tier leaves them
 * attached. Starts and percentages pass through here as text, not as numbers.
 */
import { findById } from '#model/base/index-of-id.ts'
import type { Shop } from '#model/records/shops/shop.ts'
import { Button } from '#ui/controls/button.tsx'
import { SelectField } from '#ui/controls/select.tsx'
import { NumberTextField } from '#ui/controls/number-input.tsx'
import { TextField } from '#ui/controls/text-field.tsx'
import { factionRanges, type ShopPricesDraft, type TierDraft } from './faction-form.ts'

interface TierFieldsProps {
  /**
   * Lowest first: the place in this list decides which tier is the bottom one.
   */
  tiers: readonly TierDraft[]
  onChange: (tiers: readonly TierDraft[]) => void
}

/** The steps of a faction's ladder, and what its shops charge on each. */
export function TierFields({ tiers, onChange }: TierFieldsProps) {
  // Replaces the one tier with this id and keeps the order and the other objects. With tiers a and
  // b, set('b', { min: '50' }) gives a as it was and a copy of b that starts at 50. It builds on
  // the tiers of this render, so what belongs together must go in one call.
  const set = (id: string, change: Partial<TierDraft>) =>
    onChange(tiers.map((tier) => (tier.id === id ? { ...tier, ...change } : tier)))
  // The first tier has no start to choose: its field is locked and shows −1000 whatever its draft
  // holds, so that the ladder has a bottom. A tier without a name is announced by its place, the
  // first as "Tier 1".
  return (
    <>
      <p className="small hint">
        Each tier runs from its start up to the next one. The price change applies at the shops it controls: −10 is 10%
        cheaper.
      </p>
      <div className="max-w-120">
        {tiers.map(({ id, name, min, percent }, place) => (
          <div key={id} role="group" aria-label={name || `Tier ${place + 1}`} className="faction-tier">
            <TextField label="Tier" maxLength={40} value={name} onChange={(name) => set(id, { name })} />
            <NumberTextField
              label="Starts at"
              className="figure"
              value={place === 0 ? '−1000' : min}
              disabled={place === 0}
              {...factionRanges.renown}
              onChange={(text) => set(id, { min: text })}
            />
            <NumberTextField
              label="Price %"
              className="figure"
              value={percent}
              {...factionRanges.percent}
              onChange={(text) => set(id, { percent: text })}
            />
          </div>
        ))}
      </div>
    </>
  )
}

interface ShopPriceFieldsProps {
  tiers: readonly TierDraft[]
  /**
   * At most one entry for a shop, since the shop's id is the React key and the handle for edits
   * and removal.
   */
  overrides: readonly ShopPricesDraft[]
  shops: readonly Shop[]
  onChange: (overrides: readonly ShopPricesDraft[]) => void
}

/** Shops whose prices follow the party's standing in their own way. */
export function ShopPriceFields({ tiers, overrides, shops, onChange }: ShopPriceFieldsProps) {
  // Leaving out shops that have an entry is what keeps a shop from being added twice. With shops
  // a, b and c and an entry for b, the select offers a and c.
  const others = shops.filter(({ id }) => !findById(overrides, id))
  // Changes one percentage of one shop. Clearing a field stores an empty text under the tier's id,
  // which looks the same as no entry: the tier's own percentage shows through as the placeholder.
  const set = (shopId: string, tierId: string, percent: string) =>
    onChange(
      overrides.map((prices) =>
        prices.id === shopId ? { ...prices, percents: { ...prices.percents, [tierId]: percent } } : prices,
      ),
    )
  // The select's value stays empty, so it is ready for the next shop after each choice. A new
  // entry starts without percentages, and removing one puts the shop back among the choices.
  return (
    <>
      {overrides.map(({ id: shopId, percents }) => {
        const shop = findById(shops, shopId)
        // One that was removed since has no prices to set; saving drops it.
        if (!shop) return null
        return (
          <div key={shopId} role="group" aria-label={shop.name}>
            <div className="section-head">
              <h3 className="faction-name">{shop.name}</h3>
              <Button variant="remove" onClick={() => onChange(overrides.filter((prices) => prices.id !== shopId))}>
                Remove shop prices
              </Button>
            </div>
            <div className="faction-percents">
              {tiers.map(({ id, name, percent }) => (
                <NumberTextField
                  key={id}
                  label={`${name} %`}
                  className="figure"
                  placeholder={percent}
                  value={percents[id] ?? ''}
                  {...factionRanges.percent}
                  onChange={(text) => set(shopId, id, text)}
                />
              ))}
            </div>
          </div>
        )
      })}
      {others.length > 0 && (
        <div>
          <SelectField
            label="Add a shop's own prices"
            hint="Its prices replace the tier prices above at that shop; blank tiers keep them."
            none="Choose a shop"
            options={others}
            value=""
            onChange={(id) => onChange([...overrides, { id, percents: {} }])}
          />
        </div>
      )}
    </>
  )
}
