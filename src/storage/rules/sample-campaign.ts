/*
 * Builds the records of a small ready-made campaign: a party fund, characters with empty purses,
 * two belongings of the fund, and one stocked shop. The caller supplies the id maker, and
 * sampleCampaign ties the records together through the ids it draws. Nothing is stored here; the
 * four lists are only returned.
 */
import { type Coins, emptyCoins } from '#model/base/money/coins.ts'
import type { Purse } from '#model/records/characters/purse.ts'
import type { Holding } from '#model/records/items/holding.ts'
import { blankShop, type Shop } from '#model/records/shops/shop.ts'
import type { StockLine } from '#model/records/shops/stock-line.ts'
import { sampleNames } from '#model/rules/party/sample-characters.ts'

/**
 * A null quantity means without end. The optional last part holds fields that differ from the
 * usual ones: it is spread last into the line, so the healer's kit ends up uncommon although each
 * line starts as common.
 */
const goods: readonly [name: string, copper: number, quantity: number | null, more?: Partial<StockLine>][] = [
  ['Day-old loaf', 2, 20],
  ['Lamp oil, flask', 4, 12],
  ['Hempen rope, 50 ft', 20, 6],
  ['Iron pot', 40, 3],
  ['Wool cloak', 50, 4],
  ["Healer's kit", 500, 2, { rarity: 'uncommon' }],
  ['Night in the common room', 8, null, { service: true }],
]

/** Says it to the DM: the shop's printed price list leaves it out. */
export const sampleShopNotes = 'A sample shop. Change the items, the rates, or delete it.'

/** What its party fund holds at first. */
export const sampleCoins: Coins = { ...emptyCoins(), cp: 30, sp: 18, gp: 45 }
/**
 * The order matters: sampleCampaign takes the first as a property worth 8000 copper and the second
 * as an item worth 800.
 */
export const sampleHoldings = ['Rooms above the tannery', 'Pack mule'] as const

interface SampleCampaign {
  purses: Purse[]
  holdings: Holding[]
  shops: Shop[]
  stock: StockLine[]
}

/** What a first campaign begins with: enough to buy, give and split something within a minute. */
export function sampleCampaign(newId: () => string): SampleCampaign {
  // These two ids are drawn ahead of the records because holdings point to the fund by purseId and
  // stock lines point to the shop by shopId.
  const fundId = newId()
  const shopId = newId()
  const [rooms, mule] = sampleHoldings
  const belongings = { purseId: fundId, quantity: 1 }
  return {
    purses: [
      { id: fundId, name: 'Party fund', kind: 'party', coins: sampleCoins },
      ...sampleNames.map((name): Purse => ({
        id: newId(),
        name,
        kind: 'character',
        control: 'player',
        coins: emptyCoins(),
      })),
    ],
    holdings: [
      {
        ...belongings,
        id: newId(),
        name: rooms,
        kind: 'property',
        unitCopper: 8000,
        notes: 'Two rooms, a lock, and a smell the neighbors already know.',
      },
      { ...belongings, id: newId(), name: mule, kind: 'item', unitCopper: 800, notes: '' },
    ],
    shops: [
      {
        ...blankShop,
        id: shopId,
        name: 'Hearth & Nail',
        keeper: 'Nedda Pell',
        place: 'Lower market',
        notes: sampleShopNotes,
      },
    ],
    stock: goods.map(([name, copper, quantity, more]) => ({
      id: newId(),
      shopId,
      name,
      copper,
      quantity,
      notes: '',
      baseCopper: copper,
      rarity: 'common',
      ...more,
    })),
  }
}
