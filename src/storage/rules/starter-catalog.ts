/*
 * Holds the starter goods by category and rarity, and flattens them into catalog items. An item's
 * id comes from its name through catalogSlug, and its service mark from a lookup of the same name.
 * The older prices are keyed by those ids as well, so a good's name ties the tables together:
 * renaming one here means looking at the others too.
 */
import type { MarketCategory } from '#model/records/trade/market-category.ts'
import type { Rarity } from '#model/records/shops/stock-line.ts'
import type { CatalogItem } from './catalog-item.ts'

/**
 * The price is in copper, and category and rarity are not repeated here, because the place in the
 * table gives them.
 */
type Good = readonly [name: string, baseCopper: number]

/** What every campaign's catalog begins with: everyday goods, and a few that are not, at their base prices. */
const goods: Readonly<Record<MarketCategory, Partial<Record<Rarity, readonly Good[]>>>> = {
  provisions: {
    common: [
      ['Barley loaf', 2],
      ['Hard tack', 4],
      ['Salt fish', 8],
      ['Tallow candle', 1],
      ['Beeswax candle', 2],
      ["Day's trail rations", 5],
      ['Sack of flour', 8],
      ['Dozen eggs', 4],
      ['Sack of dried beans', 6],
      ['Bunch of onions', 2],
      ['Round of butter', 6],
      ['Firewood, bundle', 2],
      ['Cooking salt', 3],
    ],
    uncommon: [
      ['Wheel of pale cheese', 40],
      ['Jar of honey', 80],
    ],
    rare: [
      ['Cask of cider', 300],
      ['Saffron thread', 1500],
    ],
  },
  smith: {
    common: [
      ['Bag of iron nails', 5],
      ['Iron hinge', 10],
      ['Belt knife', 20],
      ['Whetstone', 2],
      ['Dozen arrows', 10],
      ['Horseshoe', 8],
      ['Wood axe', 80],
    ],
    uncommon: [
      ['Hand axe', 200],
      ['Ash spear', 100],
    ],
    rare: [
      ['Mail shirt', 7500],
      ['Steel longblade', 1500],
    ],
    magic: [['Bonded hinge', 20_000]],
  },
  cloth: {
    common: [
      ['Wool cloak', 50],
      ['Linen shirt', 20],
      ['Wool blanket', 30],
      ['Leather belt', 10],
      ['Pair of socks', 4],
      ['Cloth cap', 8],
    ],
    uncommon: [['Leather boots', 100]],
    rare: [['Fur mantle', 2000]],
    magic: [['Quiet boots', 25_000]],
  },
  apothecary: {
    common: [
      ['Bundle of willow', 5],
      ['Spirit of camphor', 30],
      ['Clean bandage', 3],
      ['Vial of vinegar', 4],
    ],
    uncommon: [
      ['Fever tea', 40],
      ["Healer's kit", 500],
    ],
    rare: [['Tincture of poppy', 2000]],
    magic: [["Mender's salve", 12_000]],
  },
  inn: {
    common: [
      ['Night in the common room', 8],
      ['Hot supper', 8],
      ['Mug of ale', 4],
      ['Breakfast', 6],
    ],
    uncommon: [
      ['Private room', 200],
      ['Bottle of the house red', 80],
    ],
    rare: [['Named vintage', 1500]],
  },
  general: {
    common: [
      ['Lamp oil, flask', 4],
      ['Hempen rope, 50 ft', 20],
      ['Iron pot', 40],
      ['Waterskin', 10],
      ['Backpack', 50],
      ['Bedroll', 20],
      ['Tinderbox', 30],
      ['Empty sack', 1],
      ['Wooden bowl', 2],
      ['Iron spoon', 3],
      ['Cake of soap', 2],
      ['Ball of twine', 2],
      ['Stick of chalk', 1],
      ['Brass lantern', 100],
      ['Iron piton', 2],
      ['Wooden bucket', 5],
      ['Needle and thread', 4],
    ],
    uncommon: [
      ['Canvas tent', 80],
      ['Lock and key', 100],
    ],
    rare: [['Spyglass', 10_000]],
  },
  curios: {
    common: [['Odd tooth on a string', 20]],
    uncommon: [['Cracked cameo', 300]],
    rare: [['Map with the edges burned', 2500]],
    magic: [
      ['Salt-circle chalk', 8000],
      ['Ember clasp', 30_000],
      ['Pale-glass ward', 40_000],
    ],
  },
  stable: {
    common: [
      ['Nosebag of oats', 8],
      ['Day of stabling', 20],
      ['Armload of hay', 3],
    ],
    uncommon: [['Pack mule', 800]],
    rare: [
      ['War harness', 4000],
      ['Riding horse', 7500],
    ],
  },
  scribe: {
    common: [
      ['Sheet of paper', 4],
      ['Quill knife', 20],
      ['Stick of sealing wax', 8],
    ],
    uncommon: [
      ['Pot of ink', 80],
      ['Blank journal', 200],
    ],
    rare: [['Survey map', 3000]],
    magic: [['Ink that will not fade', 15_000]],
  },
  jewels: {
    common: [['Copper ring', 50]],
    uncommon: [['Silver brooch', 800]],
    rare: [
      ['River pearl', 5000],
      ['Blank signet', 8000],
    ],
    magic: [['True-weight chain', 25_000]],
  },
}

/**
 * Looked up by the exact name, so an entry must be spelled as it is in the goods. A name that
 * matches nothing raises no error: the item simply becomes an ordinary good with units to count.
 * Being sold at the inn is not enough, since the bottle of the house red is not in the set.
 */
const services = new Set([
  'Night in the common room',
  'Hot supper',
  'Mug of ale',
  'Breakfast',
  'Private room',
  'Day of stabling',
])

/** Raised when starter goods come or change, so that older catalogs get what they lack. */
export const catalogRevision = 2

/** What starter goods cost before the second revision. */
export const earlierPrices: Readonly<Partial<Record<string, number>>> = {
  'cat:hempen-rope-50-ft': 100,
  'cat:lamp-oil-flask': 10,
  'cat:iron-pot': 80,
  'cat:hand-axe': 500,
  'cat:night-in-the-common-room': 50,
  'cat:hot-supper': 15,
  'cat:canvas-tent': 200,
  'cat:lock-and-key': 400,
}

/**
 * Lowercases the name and turns each run of other characters into one hyphen, so 'Hempen rope, 50
 * ft' becomes 'hempen-rope-50-ft': the comma and the space after it give a single hyphen. "Day's
 * trail rations" becomes 'day-s-trail-rations'. Because runs are already joined, there is at most
 * one hyphen to trim at either end. Two names that differ only in punctuation or case would get
 * the same id.
 */
function catalogSlug(name: string): string {
  return name
    .toLowerCase()
    .replace(/[^a-z0-9]+/g, '-')
    .replace(/^-|-$/g, '')
}

/**
 * Makes a new list of new objects on each call, in the order of the table: by category, then by
 * rarity, then as the goods are listed. Nothing here checks that ids are unique.
 */
export function starterCatalogItems(): CatalogItem[] {
  // Object.entries gives its keys as plain strings, hence the casts below; the type of `goods` is
  // what makes them hold. A category without some rarity, such as provisions without magic, just
  // adds nothing. The rope listed under general and common at 20 comes out as
  // 'cat:hempen-rope-50-ft' with a baseCopper of 20 and service false.
  return Object.entries(goods).flatMap(([category, byRarity]) =>
    Object.entries(byRarity).flatMap(([rarity, list]) =>
      list.map(([name, baseCopper]) => ({
        id: `cat:${catalogSlug(name)}`,
        name,
        category: category as MarketCategory,
        rarity: rarity as Rarity,
        baseCopper,
        notes: '',
        origin: 'stock' as const,
        service: services.has(name),
      })),
    ),
  )
}
