/*
 * Puts shops, goods, trade and prices into a campaign, with the secret text and amounts in what
 * Ana's player must not learn. Shops, stock, listings and holdings are pushed onto the draft's
 * lists, while the trade economy, the shop lists, the market events, the factions and the
 * settlements are set as a whole and replace what was there. The parts share ids: the port comes
 * from unknownPlaces, and the shops den and far turn up again under the factions that control
 * them.
 */
import { emptyTradeEconomy } from '../../records/trade/trade-economy.ts'
import type { FavorMarketEntry, FavorRequest } from '../../records/factions/favor-market.ts'
import { shopListItemFromStock } from '../../rules/market/shop-lists.ts'
import { faction, holding, marketEvent, purse, shop, stockLine } from '../campaign.ts'
import { wheat, wheatOffer } from '../fair.ts'
import type { Secret } from './secret.ts'

/** Vendors whom players don't see, though the DM trades with them on the players' behalf. */
export const hiddenShops: Secret = ({ shops, stock }, { text, extra }) => {
  const hidden = { name: text, keeper: text, notes: text, place: text }
  shops.push(shop({ id: 'den', ...hidden, blackMarket: true, acceptAnyCategory: true }))
  shops.push(shop({ id: 'far', ...hidden, locationId: 'port', acceptAnyCategory: true }))
  stock.push(stockLine({ id: 'vial', shopId: 'far', name: 'Vial', quantity: 9 }))
  // One campaign has a shop and a stock line more. That line belongs to the den, which both
  // campaigns have.
  if (!extra) return
  shops.push(shop({ id: 'secret', ...hidden, locationId: 'port' }))
  stock.push(stockLine({ id: 'secret', shopId: 'den', name: text }))
}

/** Offers that are out of reach, withdrawn or sold; nobody could pay them, or their buyer would learn what they are. */
export const hiddenListings: Secret = ({ listings }, { text, copper, extra }) => {
  // The secret amount is added to nine billion, so 700 makes 9,000,000,700. That is out of reach
  // for buyers and still a number that JavaScript holds exactly.
  const offer = { name: text, kind: 'property', copper: 9_000_000_000 + copper, quantity: 1, notes: text } as const
  listings.push(
    { ...offer, id: 'far-offer', locationId: 'port' },
    { ...offer, id: 'withdrawn', status: 'withdrawn' },
    { ...offer, id: 'sold', quantity: 0 },
  )
  if (extra)
    listings.push({ ...offer, id: 'more', status: 'withdrawn' }, { ...offer, id: 'further', locationId: 'port' })
}

/** A merchant who always can pay, from a purse that nobody may count. */
export const merchantPurse: Secret = ({ shops }, { copper }) => {
  // With an amount of 700, both the purse and its refill are 90,000,700.
  const money = { merchantPurse: 90_000_000 + copper, merchantPurseRefill: 90_000_000 + copper }
  shops.push(shop({ id: 'guild', name: 'The Guild', acceptAnyCategory: true, ...money }))
}

/** Goods that the DM keeps for later, and which of them a shop has. */
export const shopLists: Secret = ({ journal }, { text, extra }) => {
  const list = { id: 'winter', name: text, note: text, items: [shopListItemFromStock(stockLine({ name: text }))] }
  // The winter list is the active one in both campaigns; the second list is a copy under another
  // id.
  journal.shopLists = { lists: extra ? [list, { ...list, id: 'siege' }] : [list], active: { shop: 'winter' } }
}

/**
 * Things that Ana and the fund hold without knowing what they are. The real name, notes and price
 * stand on the holding itself, and what players are told stands under unidentified.
 */
export const unidentifiedItems: Secret = ({ holdings }, { text, copper }) => {
  const truth = { name: text, notes: `${text}\nRequires attunement`, unitCopper: copper, category: 'curios' }
  const told = { name: 'Old ring', description: 'It hums.' }
  holdings.push(holding({ id: 'hum', purseId: 'ana', ...truth, quantity: 3, unidentified: { ...told, value: 40 } }))
  holdings.push(holding({ id: 'hush', purseId: 'fund', ...truth, quantity: 4, unidentified: told }))
  // Here the commodity is the secret: an amount of 700 makes it jade, and 500 or less makes it
  // silk. hiddenTrade enters both among the commodities.
  holdings.push(
    holding({ id: 'jade', purseId: 'ana', commodityId: copper > 500 ? 'jade' : 'silk', unidentified: told }),
  )
}

/** Exchanges that aren't open to players, though the DM trades there for them, and how the seasons will turn out. */
export const hiddenTrade: Secret = ({ purses, journal }, { text, copper, extra }) => {
  const commodity = { unit: 'bale', description: text, category: 'cloth', baseCopper: copper, weight: 1 } as const
  // Both exchanges below name this purse as theirs.
  purses.push(purse({ id: 'till', name: text, control: 'npc', nonParty: true }))
  const exchange = { name: text, purseId: 'till', open: true, notes: text, offers: [] }
  const receipt = { id: 'r', at: 5, epoch: 0, exchangeId: 'x', commodityId: 'silk', name: text, unit: 'bale' } as const
  // The settings are spread from an empty economy a second time, because an object with just these
  // two fields would drop all the other settings.
  journal.tradeEconomy = {
    ...emptyTradeEconomy(),
    settings: { ...emptyTradeEconomy().settings, enabled: true, hardshipChance: extra ? 7 : 17 },
    commodities: [wheat, ...['silk', 'jade'].map((id) => ({ ...commodity, id, name: text, active: true }))],
    exchanges: [
      { ...exchange, id: 'x', locationId: 'city', visible: false, offers: [wheatOffer] },
      { ...exchange, id: 'y', locationId: 'port', visible: true },
    ],
    receipts: [{ ...receipt, purseId: 'ben', direction: 'buy', quantity: 1, copper, origin: 'exchange' }],
  }
  journal.nextSeason = { draws: [{ epoch: 1, key: 'hardship', roll: extra ? 7 : 70, source: 'local' }] }
  const past = { id: 'autumn', at: 5, day: copper, epoch: 0, season: 4, source: 'manual', reason: text } as const
  // Without extra the list is empty, not absent.
  journal.pastSeasons = extra ? [{ ...past, snapshot: text }] : []
}

/** Why things cost what they cost, and what the DM knows of factions and towns. The prices are the same. */
export const priceSecrets: Secret = ({ journal }, { text, copper, extra }) => {
  const secret = { name: text, note: text, secret: true } as const
  const far = { locationIds: ['port'], shopIds: ['far', 'den'] }
  // With an amount of 700 the plan runs from day 700 to 709. Its permille differs between the
  // campaigns, so prices can be the same only while that day is still to come.
  journal.marketEvents = [
    marketEvent({ note: text }),
    marketEvent({ ...secret, id: 'blight', scope: { kind: 'shop', shopId: 'smith' }, permille: 700 }),
    marketEvent({ id: 'siege', name: text, scope: { kind: 'location', locationId: 'port' } }),
    marketEvent({ id: 'plan', name: text, startDay: copper, endDay: copper + 9, permille: extra ? 100 : 9000 }),
  ]
  if (extra) journal.marketEvents.push(marketEvent({ ...secret, id: 'over', endDay: 0 }))
  // Ana's standing is the same in both campaigns, whereas the second number of Ben's is the secret
  // amount.
  const known = faction({ standing: { ana: [700, 5], ben: [700, copper] }, note: text, favorMarket: [favor(text)] })
  journal.factions = [
    { ...known, controls: { locationIds: ['port'], shopIds: ['shop', 'far'] }, favorRequests: [request(text)] },
    faction({ id: 'ring', name: text, hidden: true, standing: { ana: [-700, copper] } }),
    faction({ id: 'watch', name: text, description: text, hidden: true, controls: far }),
  ]
  if (extra) journal.factions.push(faction({ id: 'gone', name: text, deleted: true }))
  journal.settlements = {
    places: {
      city: { tier: 'village', purse: copper, refill: copper, wealth: extra ? 'rich' : 'poor' },
      port: { tier: 'village', population: text, saleLimit: copper },
    },
  }
}

/**
 * Stands below the code that uses it, which works because priceSecrets calls it only when a
 * campaign is being filled, after the module has loaded. The entry isn't hidden, but its secret
 * and its note are the secret text.
 */
const favor = (text: string): FavorMarketEntry => ({
  id: 'boon',
  name: 'A boon',
  description: '',
  kind: 'secret',
  cost: 5,
  available: true,
  hidden: false,
  secret: text,
  note: text,
})

const request = (text: string): FavorRequest => {
  // Takes out the three fields that the request leaves behind and keeps the rest. The request then
  // gets its own id and points back to the entry through entryId.
  const { description: _, available: _a, hidden: _h, ...asked } = favor(text)
  return { ...asked, id: 'asked', entryId: 'boon', characterId: 'ben', at: 5, status: 'approved' }
}
