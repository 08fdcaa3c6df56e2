/*
 * Holds the draft of a new shop and the rules by which one choice moves another. Location leads to
 * wealth, wealth leads to the buying rate unless that was set by hand, and a changed category or
 * town can rename what was drawn rather than typed. One draft object takes the patches, while refs
 * beside it remember the last drawn names and the next name seed. A shuffle is a step of the stock
 * seed, not a fresh throw.
 */
import { useRef } from 'react'
import { useLedgerValue } from '#ledger/use-ledger.ts'
import { findById } from '#model/base/index-of-id.ts'
import type { Journal } from '#model/records/journal/journal.ts'
import { readMarket } from '#model/records/places/market-state.ts'
import type { Shop, ShopWealth } from '#model/records/shops/shop.ts'
import { pickNameOfKind, randomPersonName, randomShopName, randomTownName } from '#model/rules/names/random-names.ts'
import type { RandomSource } from '#model/rules/names/random-source.ts'
import { seededRandom } from '#model/rules/names/seeded-random.ts'
import { defaultBuyRates } from '#model/rules/prices/price-tables.ts'
import { settlementShopDefaults } from '#model/rules/settlements/settlement-profile.ts'
import type { Preferences } from '#platform/preferences/preferences.ts'
import { usePreferences } from '#platform/preferences/preferences-provider.tsx'
import { random32 } from '#platform/random.ts'
import { useDraft } from '#shell/drafts/use-draft.ts'
import type { StockWish } from '#storage/rules/stock-generator.ts'
import { locationOfAddress } from '../shop-address.ts'

/** What decides the goods on the shelves. */
export interface StockDraft extends Omit<StockWish, 'maxRarity' | 'quantity' | 'realm'> {
  quantities: 'suggested' | 'fixed' | 'unlimited'
  units: number
  /** The same seed gives the same goods. */
  seed: number
}

/** The shop around them. */
interface ShopDraft extends Pick<Shop, 'name' | 'keeper' | 'place' | 'image' | 'sellRate' | 'buyRate'> {
  /** Empty: everywhere. */
  locationId: string
}

type SavedNames = readonly { kind: string; name: string }[]

/** A new shop as the DM puts it together, beginning with this device's usual terms and what the place gives. */
export function useNewShop(lexicon: SavedNames, isImageBusy: boolean) {
  const { prefs } = usePreferences()
  const journal: Pick<Journal, 'market' | 'settlements'> = useLedgerValue((table) => table.journal) ?? {}
  // Chance enters here alone: from then on, the same draft gives the same shop.
  const edit = useDraft({
    form: 'shop/new',
    subject: 'shop configuration',
    blank: () => newDraft(prefs, journal, random32()),
    isHolding: isImageBusy,
  })
  const { setDraft } = edit
  const { shop, stock, isBuyRateChosen } = edit.draft
  // Goes up by one with each roll, so a field rolled twice draws from two seeds: starting at 40,
  // the rolls use 40, 41, 42.
  const nameSeed = useRef(stock.seed)
  /** What was drawn, and isn't from the DM's own hand. */
  const drawnName = useRef(shop.name)
  const drawnPlace = useRef('')

  // Patches the last draft and not the one of this render, because callers change shop and stock
  // in one go: a copy taken from the render would undo the call before it.
  const changeShop = (fields: Partial<ShopDraft>) =>
    setDraft((last) => ({ ...last, shop: { ...last.shop, ...fields } }))
  const changeStock = (fields: Partial<StockDraft>) =>
    setDraft((last) => ({ ...last, stock: { ...last.stock, ...fields } }))
  const chooseWealth = (wealth: ShopWealth) => {
    changeStock({ wealth })
    // The table's rate follows the wealth only until a buying rate has been chosen; after that the
    // DM's figure survives a change of wealth.
    if (!isBuyRateChosen) changeShop({ buyRate: defaultBuyRates[wealth] })
  }
  const moveTo = (locationId: string) => {
    changeShop({ locationId })
    const defaults = settlementShopDefaults(journal, locationId)
    if (defaults) chooseWealth(defaults.wealth)
  }
  const changePlace = (place: string) => {
    const market = readMarket(journal.market)
    const locationId = locationOfAddress(market, shop, place, market.currentLocationId ?? '')
    changeShop({ place })
    // Moves only if the address points elsewhere. Calling moveTo on each keystroke would put the
    // place's default wealth back over one chosen by hand.
    if (locationId !== shop.locationId) moveTo(locationId)
  }
  /** A name that differs from the last one, as far as there are others. */
  const another = (last: string, draw: () => string) => {
    let name = draw()
    // At most ten draws in all. A list with a single name can only repeat it, and the limit keeps
    // that from looping for ever.
    for (let tries = 0; name === last && tries < 9; tries += 1) name = draw()
    return name
  }
  const names = {
    // Place and category can be passed in because shop and stock here are those of the current
    // render: a value just handed to changeShop isn't in them yet.
    name: (random: RandomSource, place = shop.place, { category } = stock) => {
      const makeUp = (source: RandomSource) => randomShopName(category, place, source)
      drawnName.current = another(shop.name, () => pickNameOfKind('shop', lexicon, makeUp, random))
      return drawnName.current
    },
    keeper: (random: RandomSource) =>
      another(shop.keeper, () => pickNameOfKind('person', lexicon, randomPersonName, random)),
    place: (random: RandomSource) =>
      another(shop.place, () => pickNameOfKind('place', lexicon, randomTownName, random)),
  }
  return {
    shop,
    stock,
    changeShop,
    changeStock: (fields: Partial<StockDraft>) => {
      changeStock(fields)
      // Or the smith and the inn of a town are both called after the rope that neither sells.
      if (fields.category && fields.category !== stock.category && shop.name === drawnName.current) {
        // The stock here is still the one from before the change, so the new fields are laid over
        // it for the name. A name typed over the drawn one doesn't get this far and stays.
        changeShop({ name: names.name(seededRandom(nameSeed.current), shop.place, { ...stock, ...fields }) })
        nameSeed.current += 1
      }
    },
    changePlace,
    chooseWealth,
    chooseBuyRate: (buyRate: number) => {
      edit.change({ isBuyRateChosen: true })
      changeShop({ buyRate })
    },
    chooseLocation: (locationId: string) => {
      const town = townName(journal, locationId)
      // Worked out once, before the ref changes. A town written in by a shuffle gives way when
      // another town is chosen, while a different address typed by hand stays; an empty place
      // counts as not drawn.
      const isDrawn = shop.place !== '' && shop.place === drawnPlace.current
      if (town && isDrawn) drawnPlace.current = town
      if (town && isDrawn) changeShop({ place: town })
      moveTo(locationId)
    },
    /** Another name for one field. */
    roll: (field: keyof typeof names) => {
      changeShop({ [field]: names[field](seededRandom(nameSeed.current)) })
      nameSeed.current += 1
    },
    /** Another shop altogether. */
    shuffle: () => {
      const seed = stock.seed + 1
      // Names use another seed than the goods: a stock seed of 3 becomes 4 for the goods and 101
      // for the names. One source serves the names in turn, so changing the order of the draws
      // changes the results.
      const random = seededRandom(seed + 97)
      // A shop already set in a town keeps that town's name; only without one is a place drawn.
      const place = townName(journal, shop.locationId) ?? names.place(random)
      drawnPlace.current = place
      const keeper = names.keeper(random)
      changeShop({ place, keeper, name: names.name(random, place) })
      changeStock({ seed })
    },
    edit,
  }
}

/** What a shop in this place has for an address; a whole region tells too little. */
function townName({ market }: Pick<Journal, 'market'>, locationId: string): string | undefined {
  const location = findById(readMarket(market).locations, locationId)
  return location?.kind === 'region' ? undefined : location?.name
}

function newDraft(prefs: Preferences, journal: Pick<Journal, 'market' | 'settlements'>, seed: number) {
  const locationId = readMarket(journal.market).currentLocationId ?? ''
  const defaults = settlementShopDefaults(journal, locationId)
  // A preference more than 0.02 off the table counts as the DM's own rate. If the table gave 0.5,
  // a preference of 0.51 would still follow wealth and place, and 0.6 would stay put.
  const isBuyRateChosen = Math.abs(prefs.defaultBuy - defaultBuyRates[prefs.defaultWealth]) > 0.02
  const shop: ShopDraft = {
    locationId,
    name: 'Rope & Tallow',
    keeper: '',
    place: '',
    sellRate: prefs.defaultSell,
    buyRate: defaults && !isBuyRateChosen ? defaults.buyRate : prefs.defaultBuy,
  }
  const stock: StockDraft = {
    category: 'general',
    wealth: defaults?.wealth ?? prefs.defaultWealth,
    flags: {
      common: prefs.carryCommon,
      uncommon: prefs.carryUncommon,
      rare: prefs.carryRare,
      magic: prefs.carryMagic,
    },
    priceScale: prefs.defaultScale,
    depth: prefs.defaultDepth,
    selection: 'suggested',
    itemCount: 50,
    quantities: 'suggested',
    units: 10,
    seed,
  }
  return { shop, stock, isBuyRateChosen }
}
