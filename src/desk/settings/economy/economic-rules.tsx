import { shopCategoryOptions } from '#model/records/option-lists.ts'
import type { RealmConditions } from '#model/records/realm.ts'
import type { Rarity } from '#model/records/shops/stock-line.ts'
import type { MarketCategory } from '#model/records/trade/market-category.ts'
import { listPrice } from '#model/rules/prices/list-price.ts'
import { usePreferences } from '#platform/preferences/preferences-provider.tsx'
import { Button } from '#ui/controls/button.tsx'
import { FoldSection } from '#ui/controls/fold-section.tsx'
import { SwitchRow } from '#ui/controls/switch-row.tsx'
import { MarketEventsManager } from '../../../market/events/market-events-manager.tsx'
import { MarkupDisplaySetting } from '../../../market/events/markup-display-setting.tsx'
import { PriceModifiers } from './price-modifiers.tsx'
import { ResetPriceModifiers } from './reset-price-modifiers.tsx'
import { ShopDefaults } from './shop-defaults.tsx'
import { useWorkingRealm } from './use-working-realm.ts'
import './economy.css'

/** What moves the prices of the whole campaign, and how new shops begin. */
export function EconomicRules() {
  const working = useWorkingRealm()
  const { prefs, setPrefs } = usePreferences()
  return (
    <section aria-labelledby="economic-rules" className="mt-8">
      <h2 id="economic-rules" className="heading">
        Economic rules
      </h2>
      <FoldSection
        title="Price modifiers"
        hint="Season, shortages, war, and the value of a gold piece."
        anchorId="economy"
      >
        <PriceModifiers working={working} />
      </FoldSection>
      <FoldSection title="Price preview" hint="What an average shop would charge now.">
        <PricePreview realm={working.realm} />
      </FoldSection>
      <FoldSection title="Open shops" hint="Recalculate shop prices when the modifiers change.">
        <div className="grid gap-4">
          <SwitchRow
            label="Update open shops when prices change"
            hint="Shop prices are recalculated when you release a slider or choose a modifier."
            checked={prefs.repriceOnRealm}
            onChange={(repriceOnRealm) => setPrefs({ repriceOnRealm })}
          />
          <Button variant="secondary" className="justify-self-start" onClick={working.repriceNow}>
            Reprice open shops now
          </Button>
        </div>
      </FoldSection>
      <FoldSection
        title="Market events"
        hint="Named, timed price changes: a blight, a festival."
        anchorId="market-events"
      >
        <MarketEventsManager />
      </FoldSection>
      <FoldSection
        title="Black-market markup"
        hint="Descriptions or percentages for players."
        anchorId="black-market-markup"
      >
        <MarkupDisplaySetting />
      </FoldSection>
      <FoldSection title="Defaults for the next shop" hint="Wealth, stock, and prices used when you create a shop.">
        <ShopDefaults />
      </FoldSection>
      <div className="py-4">
        <ResetPriceModifiers onReset={working.drop} />
      </div>
    </section>
  )
}

/** A thing that is listed at a hundred coppers costs as many of them as it has percent. */
function percentOfList(category: MarketCategory, rarity: Rarity, realm: RealmConditions): number {
  return listPrice(100, { wealth: 'modest', priceScale: 1, category, rarity, realm })
}

function PricePreview({ realm }: { realm: RealmConditions }) {
  return (
    <>
      <p className="small hint mb-3">
        What an average shop would charge now, as a percent of the list price. Common and rare both follow the controls
        above.
      </p>
      <dl className="price-preview">
        {shopCategoryOptions.map(({ value, label }) => (
          <div key={value}>
            <dt>{label}</dt>
            <dd className="figure">
              <strong>{percentOfList(value, 'common', realm)}% common</strong>
              <br />
              <span className="small hint">{percentOfList(value, 'rare', realm)}% rare</span>
            </dd>
          </div>
        ))}
      </dl>
    </>
  )
}
