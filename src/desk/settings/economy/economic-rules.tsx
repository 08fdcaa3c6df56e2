/*
 * Gathers the rules behind the campaign's prices into folding sections, each of which tells its
 * present state in its heading. One working realm is shared by the modifiers, their summary and
 * the price preview, so the preview follows a slider while it is still being moved. The realm is
 * changed through that working copy, whereas the handling of open shops and the defaults for new
 * ones are preferences.
 */
import type { ReactNode } from 'react'
import { useLedger } from '#ledger/whole-ledger.ts'
import { optionLabel, rarityOptions, shopCategoryOptions, wealthOptions } from '#model/records/option-lists.ts'
import type { RealmConditions } from '#model/records/realm.ts'
import type { Rarity } from '#model/records/shops/stock-line.ts'
import type { MarketCategory } from '#model/records/trade/market-category.ts'
import { listPrice } from '#model/rules/prices/list-price.ts'
import { activeMarketEvents } from '#model/rules/prices/market-events.ts'
import { realmSummary } from '#model/rules/prices/realm-text.ts'
import { toggleBlackMarketMarkup } from '#model/rules/visibility/toggle-commands.ts'
import { usePreferences } from '#platform/preferences/preferences-provider.tsx'
import { Button } from '#ui/controls/button.tsx'
import { FoldSection } from '#ui/controls/fold-section.tsx'
import { SwitchRow } from '#ui/controls/switch-row.tsx'
import { MarketEventsManager } from '#market/events/market-events-manager.tsx'
import { MarkupDisplaySetting } from '#market/events/markup-display-setting.tsx'
import { useMarketEventData } from '#market/events/use-market-event-data.ts'
import { FactRow } from '#ui/lists/fact-row.tsx'
import { PriceModifiers } from './price-modifiers.tsx'
import { ResetPriceModifiers } from './reset-price-modifiers.tsx'
import { carryPreferences, ShopDefaults } from './shop-defaults.tsx'
import { useWorkingRealm } from './use-working-realm.ts'
import './economy.css'

/** What moves the prices of the whole campaign, and how new shops begin. */
export function EconomicRules() {
  // Called once here and passed down. A second call in a child would hold its own unsaved values,
  // and the headings would no longer match the sliders.
  const working = useWorkingRealm()
  const { prefs, setPrefs } = usePreferences()
  const { journal } = useLedger()
  const { events, today } = useMarketEventData()
  // Events that are not active on the campaign's present day drop out here, so the heading counts
  // and names just those in force.
  const running = activeMarketEvents(events, today)
  // The rarities whose own preference is switched on, looked up through carryPreferences. With
  // common and rare on, the heading below ends in “common, rare stock”; with none on, the joined
  // text is empty and becomes “no stock”.
  const stocked = rarityOptions.filter(({ value }) => prefs[carryPreferences[value]])
  // For the black-market heading, toggleBlackMarketMarkup serves merely to read the present state
  // from the journal: its “before” is what players see now. The reset gets working.drop, so that
  // values moved but not saved disappear with the saved ones.
  return (
    <section aria-labelledby="economic-rules" className="mt-2">
      <div className="section-head pb-1">
        <h2 id="economic-rules" className="heading">
          Economic rules
        </h2>
        <ResetPriceModifiers onReset={working.drop} />
      </div>
      <div className="economy-rules">
        <Rule
          title="Price modifiers"
          now={realmSummary(working.realm, { dollars: false })}
          about="Season, shortages, war, and the value of a gold piece."
          anchorId="economy"
        >
          <PriceModifiers working={working} />
        </Rule>
        <Rule title="Price preview" now={previewText(working.realm)}>
          <PricePreview realm={working.realm} />
        </Rule>
        <Rule
          title="Open shops"
          now={prefs.repriceOnRealm ? 'Follow when prices change' : 'Keep their prices'}
          about="Recalculate shop prices when the modifiers change."
        >
          <SwitchRow
            label="Update open shops when prices change"
            hint="Shop prices are recalculated when you release a slider or choose a modifier."
            checked={prefs.repriceOnRealm}
            onChange={(repriceOnRealm) => setPrefs({ repriceOnRealm })}
          />
          <Button variant="secondary" className="justify-self-start" onClick={working.repriceNow}>
            Reprice open shops now
          </Button>
        </Rule>
        <Rule
          title="Market events"
          now={
            running.length > 0
              ? `${running.length} running: ${running.map(({ name, endDay }) => `${name}, until day ${endDay}`).join('; ')}`
              : 'None running'
          }
          about="Named, timed price changes: a blight, a festival."
          anchorId="market-events"
        >
          <MarketEventsManager />
        </Rule>
        <Rule
          title="Black-market markup"
          now={`Players see ${toggleBlackMarketMarkup(journal).before}`}
          about="Descriptions or percentages for players."
          anchorId="black-market-markup"
        >
          <MarkupDisplaySetting />
        </Rule>
        <Rule
          title="Defaults for the next shop"
          now={`${optionLabel(wealthOptions, prefs.defaultWealth)} wealth, ${
            stocked.map(({ label }) => label.toLowerCase()).join(', ') || 'no'
          } stock`}
          about="Wealth, stock, and prices used when you create a shop."
        >
          <ShopDefaults />
        </Rule>
      </div>
    </section>
  )
}

interface RuleProps {
  title: string
  /** What holds at present. */
  now: string
  /** What it is for. */
  about?: string
  /**
   * The name by which a link's hash reaches the section. The tests start at “/#economy” to get to
   * the price modifiers.
   */
  anchorId?: string
  children: ReactNode
}

function Rule({ title, now, about, anchorId, children }: RuleProps) {
  // Without an anchorId the prop is left out altogether, not handed over as undefined.
  return (
    <FoldSection look="plain" title={title} hint={now} {...(anchorId && { anchorId })}>
      {about && <p className="small hint">{about}</p>}
      {children}
    </FoldSection>
  )
}

/**
 * The three kinds that stand for the rest in the heading. The opened section lists all of
 * shopCategoryOptions.
 */
const previewed: readonly MarketCategory[] = ['inn', 'smith', 'apothecary']

/**
 * Quotes common goods only, to keep the heading short; rare ones appear in PricePreview.
 */
function previewText(realm: RealmConditions): string {
  const prices = previewed.map(
    (kind) => `${optionLabel(shopCategoryOptions, kind)} ${percentOfList(kind, 'common', realm)}%`,
  )
  return `${prices.join(', ')} of the list price`
}

/** A thing that is listed at a hundred coppers costs as many of them as it has percent. */
function percentOfList(category: MarketCategory, rarity: Rarity, realm: RealmConditions): number {
  // Wealth and price scale are held at fixed values, so differences between two results come from
  // the category, the rarity or the realm. The price needs no conversion: a result of 125 for a
  // list price of 100 is 125 percent.
  return listPrice(100, { wealth: 'modest', priceScale: 1, category, rarity, realm })
}

/**
 * Works out both rarities for each category anew at every render, so it needs no effect to stay in
 * step with the realm it is given.
 */
function PricePreview({ realm }: { realm: RealmConditions }) {
  return (
    <>
      <p className="small hint mb-3">
        What an average shop would charge now, as a percent of the list price. Common and rare both follow the controls
        above.
      </p>
      <dl className="price-preview">
        {shopCategoryOptions.map(({ value, label }) => (
          <FactRow key={value} label={label} className="figure">
            <strong>{percentOfList(value, 'common', realm)}% common</strong>
            <br />
            <span className="small hint">{percentOfList(value, 'rare', realm)}% rare</span>
          </FactRow>
        ))}
      </dl>
    </>
  )
}
