/*
 * Draws a market in which many influences on a price can meet: the shop's rates, the buyer's
 * charisma, events, factions, the size of a town and the black market. Locations and shop ids are
 * fixed first, and stock, events, factions and settlements then pick from them, so that what they
 * refer to exists. Many settings are left undefined about half the time, which tests their absence
 * as much as their values.
 */
import type { CampaignTable } from '../../records/campaign-table.ts'
import { blankCharacterSheet } from '../../records/characters/blank-sheet.ts'
import { normalizeImportedSheet } from '../../records/characters/imported-sheet.ts'
import { emptyFinance } from '../../records/finance/finance-state.ts'
import { rarities } from '../../records/shops/stock-line.ts'
import { marketCategories } from '../../records/trade/market-category.ts'
import { emptyWorld } from '../../records/world/world-state.ts'
import { settlementLadderPresets } from '../../rules/settlements/settlement-ladders.ts'
import { campaign, faction, holding, marketEvent, position, purse, shop, stockLine } from '../campaign.ts'
import type { Chance } from './chance.ts'

const place = (id: string, kind: 'region' | 'city' | 'town' | 'area', parentId: string | null) => ({
  id,
  kind,
  parentId,
  name: id,
  description: '',
})
/**
 * Three levels deep: the docks lie in the port and the port on the coast, with the mill as a
 * second town beside the port. A parent has to be listed under the very id its children name.
 */
const locations = [
  place('coast', 'region', null),
  place('port', 'city', 'coast'),
  place('docks', 'area', 'port'),
  place('mill', 'town', 'coast'),
]
/**
 * A shop may also be nowhere, hence the undefined.
 */
const places = [undefined, ...locations.map(({ id }) => id)]
/**
 * Today; the events below are placed around it.
 */
const day = 20

/**
 * A few shops, and all that may move what they charge and pay: events, factions, towns, and odd rates. Everybody who
 * buys there can pay.
 */
export function randomMarket(chance: Chance): CampaignTable {
  // Between none and `most` entries, both included, hence the + 1.
  const list = <T>(most: number, make: (index: number) => T) =>
    Array.from({ length: chance.below(most + 1) }, (_, index) => make(index))
  // The value is worked out before the call, so its own draws are made even if it is then dropped.
  // Nested, as in the value of an unidentified holding, it leaves out either the whole or just
  // that part.
  const maybe = <T>(value: T) => (chance.below(2) ? value : undefined)
  // Goods may have no category, a mixed one, or "spices", which is added by hand to the listed
  // ones.
  const category = () => chance.pick([undefined, 'mixed', 'spices', ...marketCategories])
  const shopIds = ['a', 'b', 'c']
  const tiers = settlementLadderPresets.pf1.tiers.map(({ id }) => id)
  // Only charisma differs from a blank sheet; the other scores are spread first so that they stay.
  const sheet = (cha: number) => {
    const blank = blankCharacterSheet()
    return { ...blank, scores: { ...blank.scores, cha } }
  }
  // Ben's charisma comes from an imported sheet, where the score is text, while Ana and Mira have
  // theirs in the purse. Both ways are thus covered.
  const imported = normalizeImportedSheet({ edition: '2014', purseId: 'ben', abilities: { cha: { score: '17' } } })
  // Purses hold 10 ** 11 cp, far more than ordinary goods cost. One stock line in nine costs 9 *
  // 10 ** 15, just below the largest integer that a number holds exactly, so a markup takes it
  // beyond. Two shops in three sell at rate 1 and the others between 0.1 and 3.09; they buy at 0
  // to 1.99, so a shop may pay nothing, or more than the thing is worth. The black market asks
  // 1.01 to 4 times the price.
  return campaign({
    purses: [
      purse({ id: 'ana', copper: 10 ** 11, sheet: sheet(1 + chance.below(30)) }),
      purse({ id: 'ben', copper: 10 ** 11 }),
      purse({ id: 'fund', kind: 'party', copper: 10 ** 11 }),
      purse({ id: 'mira', copper: 10 ** 11, control: 'npc', sheet: sheet(20) }),
    ],
    sheets: imported ? [imported] : [],
    shops: shopIds.map((id) =>
      shop({
        id,
        name: id,
        locationId: chance.pick(places),
        sellRate: chance.below(3) ? 1 : (10 + chance.below(300)) / 100,
        buyRate: chance.below(200) / 100,
        category: chance.pick(['mixed', ...marketCategories]) ?? 'mixed',
        acceptAnyCategory: maybe(true),
        acceptedCategories: maybe(chance.some([...marketCategories, 'spices'], 4)),
        offListPercent: maybe(chance.below(101)),
        purchaseLimit: chance.below(4) ? undefined : chance.below(5000),
        merchantPurse: maybe(chance.below(90_000)),
        blackMarket: chance.below(4) ? undefined : true,
        blackMarketPremium: (101 + chance.below(300)) / 100,
      }),
    ),
    stock: shopIds.flatMap((shopId) =>
      list(3, (index) =>
        stockLine({
          id: `${shopId}${index}`,
          shopId,
          name: 'Thing',
          category: category(),
          // Now and then more than any purse holds.
          copper: chance.below(9) ? chance.below(9000) : 9 * 10 ** 15,
          rarity: chance.pick(rarities) ?? 'common',
        }),
      ),
    ),
    holdings: ['ana', 'ben', 'fund', 'mira'].flatMap((purseId) =>
      list(2, (index) =>
        holding({
          id: `${purseId}${index}`,
          purseId,
          category: category(),
          unitCopper: chance.below(20_000),
          quantity: 1 + chance.below(3),
          unidentified: maybe({ name: 'Old', value: maybe(chance.below(900)), category: maybe('jewels') }),
        }),
      ),
    ),
    journal: {
      market: { locations, currentLocationId: chance.pick([null, 'docks', 'port']) ?? null },
      finance: { ...emptyFinance(), day },
      blackMarketMarkup: maybe('percentages'),
      world: {
        ...emptyWorld(),
        blackMarketActive: true,
        characterPositions: [position({ purseId: 'mira', sheetVisible: chance.below(2) === 0 })],
      },
      marketEvents: list(9, (index) => {
        // Starts on day 17 to 21 and ends up to six days later, so on day 20 some events are over,
        // some run and some are still to come: 17 to 18 is past, 21 to 25 begins tomorrow.
        const startDay = day - 3 + chance.below(5)
        // One event in three has 1000 permille, which leaves a price as it is; the others range
        // from a tenth to almost ten times.
        return marketEvent({
          id: `e${index}`,
          scope: chance.pick([
            { kind: 'realm' },
            { kind: 'shop', shopId: chance.pick(shopIds) ?? '' },
            { kind: 'location', locationId: chance.pick(locations)?.id ?? '' },
          ]),
          category: maybe(chance.pick(marketCategories)),
          permille: chance.below(3) ? 100 + chance.below(9900) : 1000,
          startDay,
          endDay: startDay + chance.below(7),
          secret: maybe(true),
        })
      }),
      factions: list(4, (index) =>
        faction({
          id: `f${index}`,
          hidden: maybe(true),
          deleted: chance.below(5) ? undefined : true,
          controls: {
            locationIds: chance.some(locations, 1).map(({ id }) => id),
            shopIds: chance.below(2) ? [] : chance.some(shopIds, 2),
          },
          shopPriceByTier: maybe({ a: { neutral: chance.below(300) - 90 } }),
          standing: { ana: [chance.below(2000) - 1000, 0], ben: [chance.below(2000) - 1000, 0] },
        }),
      ),
      settlements: {
        places: Object.fromEntries(
          chance
            .some(['port', 'mill'], 2)
            .map((id) => [id, { tier: chance.pick(tiers) ?? '', saleLimit: maybe(1 + chance.below(3000)) }]),
        ),
        limits: { sale: chance.pick(['refuse', 'pay-limit', undefined]) },
      },
    },
  })
}
