/*
 * Draws the form for a new shop beside a preview of its goods, and opens that shop on request. The
 * draft hook holds the shop's terms and the stock settings; the stock generator turns those
 * settings, the catalog, the place's rarity cap and a seed into lines, and the ledger gets no shop
 * until the open button is pressed. Opening checks the fields, sends the shop with the very lines
 * the preview shows, settles the draft and then moves to the new shop's page. The preview may lag
 * behind a moving slider, so opening waits until the two agree.
 */
import { useNavigate } from '@tanstack/react-router'
import { Dices } from 'lucide-react'
import { useDeferredValue, useMemo, useRef, useState } from 'react'
import { useDeviceGoods } from '#ledger/device-goods.ts'
import { tellSaved } from '#ledger/run.ts'
import { useLedgerActions } from '#ledger/ledger-actions.ts'
import { useLedgerValue } from '#ledger/use-ledger.ts'
import { formatCopper } from '#model/base/money/money-text.ts'
import { countOf } from '#model/base/text.ts'
import { optionLabel, wealthOptions } from '#model/records/option-lists.ts'
import { seededRandom } from '#model/rules/names/seeded-random.ts'
import { settlementRarityCap } from '#model/rules/settlements/settlement-limits.ts'
import { type NewShopDefaults, settlementShopDefaults } from '#model/rules/settlements/settlement-profile.ts'
import { onePress } from '#platform/one-press.ts'
import { DraftNotice } from '#shell/drafts/draft-notice.tsx'
import { FootBar } from '#shell/frame/foot-bar.tsx'
import { LocationImageField } from '#shell/location-image-field.tsx'
import { useAction } from '#shell/use-action.ts'
import { StockGenerator, matchingGoods } from '#storage/rules/stock-generator.ts'
import { Button } from '#ui/controls/button.tsx'
import { inputsFor } from '#ui/controls/inputs-for.ts'
import { reportFault } from '#ui/controls/report-fault.ts'
import { RangeField } from '#ui/controls/range-field.tsx'
import { ShopPlaceField } from '../places/shop-place-field.tsx'
import { NewShopHead } from './new-shop-head.tsx'
import { RollField } from './roll-field.tsx'
import { StockForm } from './stock-form.tsx'
import { StockPreview } from './stock-preview.tsx'
import { useNewShop } from './use-new-shop.ts'

/**
 * One shared array, so that catalog and lexicon keep their identity from render to render while
 * the goods are still being read. A fresh [] as the default would make the stock memo below run on
 * each render.
 */
const none: readonly never[] = []
/**
 * Rounds because such products can miss the whole number: 1.15 * 100 gives 114.99999999999999,
 * shown as 115%.
 */
const percent = (rate: number) => `${Math.round(rate * 100)}%`

/** Puts a stocked shop together: a roll of the dice gives one, and every part of it can be changed. */
export function CreateShopPanel() {
  const { openShelf } = useLedgerActions()
  const navigate = useNavigate()
  const goods = useDeviceGoods()
  const { catalog = none, lexicon = none } = goods ?? {}
  // Two things depend on this: the draft hook is told that an image is under way, and the open
  // button stays disabled until it's done.
  const [isImageBusy, setImageBusy] = useState(false)
  const draft = useNewShop(lexicon, isImageBusy)
  const { shop, stock, changeShop } = draft
  const { locationId } = shop
  const realm = useLedgerValue((table) => table.realm)
  // This and the cap below follow the draft's location, so choosing another place brings new
  // defaults and a new rarity limit without any other signal.
  const defaults = useLedgerValue(({ journal }) => settlementShopDefaults(journal, locationId))
  const cap = useLedgerValue(({ journal }) => settlementRarityCap(journal, locationId))
  const maxRarity = cap?.rarity

  // Ten thousand goods take a moment: a slider moves on meanwhile.
  const wish = useDeferredValue(stock)
  // Works from the deferred wish and not from stock. The shop isn't among the dependencies, so
  // typing a name or moving the selling rate reuses the lines; cap and realm are, since both go
  // into the generator.
  const { lines, matching } = useMemo(() => {
    const { quantities, units, seed } = wish
    // Three settings become one value: suggested gives undefined, fixed gives units (10 stays 10),
    // unlimited gives null. Null and undefined mean different things here, so they mustn't be
    // folded together; the preview prints a null quantity as "always".
    const quantity = { suggested: undefined, fixed: units, unlimited: null }[quantities]
    // The random source is made anew from the seed on each run. One kept between runs would have
    // moved on, and the same settings would then give other goods.
    return {
      lines: StockGenerator(catalog, { ...wish, quantity, maxRarity, realm }, seededRandom(seed)),
      matching: matchingGoods(catalog, { ...wish, maxRarity }).length,
    }
  }, [catalog, wish, maxRarity, realm])

  const preview = useRef<HTMLElement>(null)
  const { isBusy: isOpening, report } = useAction()
  const fields = useRef<HTMLFieldSetElement>(null)
  const open = async () => {
    // A fault in the fields ends it here, before the action starts and before anything is sent.
    if (reportFault(fields.current)) return
    await report(async () => {
      // These come from stock, while lines came from wish. They belong together only because the
      // button is disabled while wish !== stock; without that test a shop could open as one
      // category with the goods of another.
      const { wealth, category, priceScale } = stock
      // A place without defaults leaves both undefined, and the spreads below then leave the keys
      // out altogether. They test for undefined, so a purse of 0 is still passed on.
      const { merchantPurse, merchantPurseRefill } = defaults ?? {}
      const shopId = await openShelf({
        ...shop,
        notes: '',
        wealth,
        category,
        priceScale,
        lines,
        ...(merchantPurse !== undefined && { merchantPurse }),
        ...(merchantPurseRefill !== undefined && { merchantPurseRefill }),
      })
      // Comes after openShelf has resolved: if that call fails, neither this nor the navigation
      // runs, and the draft stays unsettled with all that was put together.
      draft.edit.settle()
      // The way back leads to the market, not to the form of a shop that is open by now.
      await navigate({ to: '/shop/$shopId', params: { shopId }, replace: true })
      // Messages leave with their screen: this one is for the next.
      tellSaved('Shop opened.')
    }, 'The shop could not be opened.')
  }
  const savedNames = (...kinds: string[]) => lexicon.filter(({ kind }) => kinds.includes(kind)).map(({ name }) => name)

  // Serves the fields that change nothing but themselves. Place, location and buying rate call the
  // draft's own functions instead, because each of those also moves or marks something else;
  // binding them here would skip that.
  const { field } = inputsFor(shop, changeShop)
  return (
    <>
      <NewShopHead>
        <Button
          variant="secondary"
          aria-label="Shuffle the shop"
          onClick={() => {
            draft.shuffle()
            // With "nearest" the page moves only as far as it must to show the preview, and not at
            // all if it's already in view.
            preview.current?.scrollIntoView({ block: 'nearest' })
          }}
        >
          <Dices className="ico" aria-hidden />
          Shuffle
        </Button>
      </NewShopHead>
      <div className="content composer">
        <fieldset ref={fields} disabled={isOpening} className="grid grid-cols-1 gap-7 min-w-0">
          <section aria-labelledby="composer-who" className="composer-part">
            <h2 id="composer-who" className="caps">
              Whose and where
            </h2>
            <RollField
              label="Shop"
              {...field('name')}
              onRoll={() => draft.roll('name')}
              rollLabel="Random shop name"
              saved={{ label: 'Saved shop names', prompt: 'Saved shop names', names: savedNames('shop') }}
            />
            <RollField
              label="Shopkeeper"
              placeholder="NPC"
              {...field('keeper')}
              onRoll={() => draft.roll('keeper')}
              rollLabel="Random keeper"
              saved={{ label: 'Saved people', prompt: 'Assign a saved person', names: savedNames('person') }}
            />
            <RollField
              label="Shop location"
              placeholder="Shop location"
              value={shop.place}
              onChange={draft.changePlace}
              onRoll={() => draft.roll('place')}
              rollLabel="Random place"
              saved={{
                label: 'Saved places',
                prompt: 'Use a saved place',
                names: savedNames('place', 'region', 'country', 'continent'),
              }}
            />
            <ShopPlaceField
              hint={defaults && defaultsText(defaults)}
              aria-label="New shop availability"
              value={locationId}
              onChange={draft.chooseLocation}
            />
            <div className="composer-two">
              <LocationImageField label="New shop image" {...field('image')} onBusyChange={setImageBusy} />
            </div>
          </section>
          <section aria-labelledby="composer-goods" className="composer-part">
            <h2 id="composer-goods" className="caps">
              What it sells
            </h2>
            <StockForm
              stock={stock}
              cap={cap}
              onChange={draft.changeStock}
              onWealth={draft.chooseWealth}
              count={`${countOf(lines.length, 'item type')} selected from ${countOf(matching, 'matching catalog item')}.`}
            />
          </section>
          <section aria-labelledby="composer-prices" className="composer-part">
            <h2 id="composer-prices" className="caps">
              What it asks and pays
            </h2>
            <RangeField
              label="Base price multiplier"
              min={0.5}
              max={2.5}
              step={0.05}
              value={stock.priceScale}
              display={percent(stock.priceScale)}
              onChange={(priceScale) => draft.changeStock({ priceScale })}
            />
            <RangeField
              label="Sells at"
              min={0.5}
              max={2}
              step={0.05}
              {...field('sellRate')}
              display={percent(shop.sellRate)}
            />
            <RangeField
              label="Buys at"
              min={0.1}
              max={1}
              step={0.05}
              value={shop.buyRate}
              display={percent(shop.buyRate)}
              onChange={draft.chooseBuyRate}
            />
          </section>
        </fieldset>
        <div className="composer-beside">
          <StockPreview
            lines={lines}
            shop={shop}
            ref={preview}
            empty={goods ? 'No items match. Check the catalog, or turn a rarity on.' : 'Reading the catalog…'}
          />
          <FootBar label="The new shop" data-tone="paper" className="composer-sign">
            <DraftNotice of={draft.edit} />
            <Button
              disabled={isOpening || isImageBusy || lines.length === 0 || wish !== stock}
              onClick={() => void onePress(open)}
            >
              {isOpening ? 'Opening…' : 'Open this shop'}
            </Button>
          </FootBar>
        </div>
      </div>
    </>
  )
}

/**
 * Puts the place's defaults into one hint. The refill text is nested in the purse text, so a
 * refill without a purse goes unmentioned; without a purse the first sentence ends right after the
 * wealth.
 */
function defaultsText({
  source,
  wealth,
  merchantPurse,
  merchantPurseRefill,
}: NewShopDefaults & { source: string }): string {
  const refill = merchantPurseRefill === undefined ? '' : ` (refills to ${formatCopper(merchantPurseRefill)})`
  const purse = merchantPurse === undefined ? '' : `, with a merchant purse of ${formatCopper(merchantPurse)}${refill}`
  return `${source}: new shops here start at ${optionLabel(wealthOptions, wealth)} wealth${purse}. Change the wealth here and the purse later under the shop's Edit; shops already open keep their own settings.`
}
