/*
 * Keeps a new shop's draft in component state and tells whether it differs from a baseline. The
 * start values come from the preferences and the current location and are worked out once; from
 * then on the changers patch shop and stock separately. Wealth pulls the buying rate along until
 * that rate is chosen by hand. Rolls and shuffles use seeds that count up, so the same steps from
 * the same start draw from the same seeds.
 */
import { useRef, useState } from 'react'
import { useLedgerValue } from '#ledger/use-ledger.ts'
import { sameCanonical } from '#model/base/canonical-json.ts'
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
import type { StockWish } from '#storage/rules/stock-generator.ts'

/** What decides the goods on the shelves. */
export interface StockDraft extends Omit<StockWish, 'maxRarity' | 'quantity' | 'realm'> {
  quantities: 'suggested' | 'fixed' | 'unlimited'
  units: number
  /** The same seed gives the same goods. */
  seed: number
}

/** The shop around them. */
export interface ShopDraft extends Pick<Shop, 'name' | 'keeper' | 'place' | 'image' | 'sellRate' | 'buyRate'> {
  /** Empty: everywhere. */
  locationId: string
}

type SavedNames = readonly { kind: string; name: string }[]

/** A new shop as the DM puts it together, beginning with this device's usual terms and what the place gives. */
export function useShopDraft(lexicon: SavedNames) {
  const { prefs } = usePreferences()
  const journal = useLedgerValue((table) => table.journal) ?? {}
  // The initializer runs at mount alone, so later changes to preferences or journal don't
  // overwrite what has been put together.
  const [start] = useState(() => newDraft(prefs, journal))
  // Shop and stock are compared with this by content, so setting a value back makes isDirty false
  // again. The flag for a chosen buying rate is left out of the comparison.
  const [baseline, setBaseline] = useState<{ shop: ShopDraft; stock: StockDraft }>(start)
  const [shop, setShop] = useState(start.shop)
  const [stock, setStock] = useState(start.stock)
  const [isBuyRateChosen, setBuyRateChosen] = useState(start.isBuyRateChosen)
  // A ref, since a new seed alone needs no render: the first roll uses 11, the next 12.
  const nameSeed = useRef(11)

  const changeShop = (fields: Partial<ShopDraft>) => setShop((last) => ({ ...last, ...fields }))
  const changeStock = (fields: Partial<StockDraft>) => setStock((last) => ({ ...last, ...fields }))
  const chooseWealth = (wealth: ShopWealth) => {
    changeStock({ wealth })
    if (!isBuyRateChosen) changeShop({ buyRate: defaultBuyRates[wealth] })
  }
  const names = {
    // The place can be passed in because shuffle names the shop after a place that this render's
    // shop doesn't hold yet.
    name: (random: RandomSource, place = shop.place) =>
      pickNameOfKind('shop', lexicon, (source) => randomShopName(stock.category, place, source), random),
    keeper: (random: RandomSource) => pickNameOfKind('person', lexicon, randomPersonName, random),
    place: (random: RandomSource) => pickNameOfKind('place', lexicon, randomTownName, random),
  }
  return {
    shop,
    stock,
    changeShop,
    changeStock,
    chooseWealth,
    chooseBuyRate: (buyRate: number) => {
      setBuyRateChosen(true)
      changeShop({ buyRate })
    },
    chooseLocation: (locationId: string) => {
      changeShop({ locationId })
      const defaults = settlementShopDefaults(journal, locationId)
      // A place without defaults leaves wealth and buying rate as they are.
      if (defaults) chooseWealth(defaults.wealth)
    },
    /** Another name for one field. */
    roll: (field: keyof typeof names) => {
      changeShop({ [field]: names[field](seededRandom(nameSeed.current)) })
      nameSeed.current += 1
    },
    /** Another shop altogether. */
    shuffle: () => {
      const seed = stock.seed + 1
      // From the start seed 3 the first shuffle gives 4 for the goods and 101 for the names.
      // Place, keeper and name draw from this one source in turn, so their order is part of the
      // result.
      const random = seededRandom(seed + 97)
      const place = names.place(random)
      const keeper = names.keeper(random)
      changeShop({ place, keeper, name: names.name(random, place) })
      changeStock({ seed })
    },
    isDirty: !sameCanonical({ shop, stock }, { shop: baseline.shop, stock: baseline.stock }),
    /** The shop stands open: nothing would be lost. */
    settle: () => setBaseline({ shop, stock }),
  }
}

function newDraft(prefs: Preferences, journal: Pick<Journal, 'market' | 'settlements'>) {
  const locationId = readMarket(journal.market).currentLocationId ?? ''
  const defaults = settlementShopDefaults(journal, locationId)
  // Within 0.02 of the table's rate the preference counts as unchosen, and the place's own rate
  // may replace it below; beyond that it holds against both place and wealth.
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
    seed: 3,
  }
  return { shop, stock, isBuyRateChosen }
}
