/*
 * Builds the list of goods that a campaign can start with from small text tables, one for each
 * market category. When the module loads, each table is split into lines and cells, and each line
 * goes through the commodity schema, so a row that the schema refuses fails the import of this
 * module instead of a later trade. The result follows the order of marketCategories and then that
 * of the rows; the order of the tables themselves doesn't matter. The record type demands a table
 * for each category, so a new category doesn't compile until it has one.
 */
import { type Commodity, commoditySchema } from '../../records/trade/commodity.ts'
import { marketCategories } from '../../records/trade/market-category.ts'

/** By category: key, name, price in copper, pounds and unit. */
const goods: Record<(typeof marketCategories)[number], string> = {
  provisions: `
    wheat | Wheat | 100 | 50 | 50 lb sack
    barley | Barley | 80 | 50 | 50 lb sack
    oats | Oats | 75 | 50 | 50 lb sack
    rice | Rice | 200 | 50 | 50 lb sack
    flour | Flour | 150 | 25 | 25 lb sack
    salt | Salt | 250 | 10 | 10 lb sack
    honey | Honey | 300 | 5 | 5 lb jar
    dried-fruit | Dried fruit | 150 | 5 | 5 lb bundle
    salted-fish | Salted fish | 200 | 10 | 10 lb crate
    cooking-oil | Cooking oil | 200 | 8 | 1 gallon jar
    pepper | Pepper | 2000 | 1 | 1 lb pouch
    cinnamon | Cinnamon | 3000 | 1 | 1 lb pouch`,
  smith: `
    iron-ore | Iron ore | 150 | 25 | 25 lb sack
    iron-ingots | Iron ingots | 1000 | 10 | 10 lb bundle
    copper-ingots | Copper ingots | 500 | 10 | 10 lb bundle
    tin-ingots | Tin ingots | 600 | 10 | 10 lb bundle
    steel-ingots | Steel ingots | 2000 | 10 | 10 lb bundle
    silver-bullion | Silver bullion | 500 | 1 | 1 lb bar
    gold-bullion | Gold bullion | 5000 | 1 | 1 lb bar
    coal | Coal | 200 | 25 | 25 lb sack
    mithral | Mithral ingots | 50000 | 1 | 1 lb bar
    adamantine | Adamantine ingots | 100000 | 1 | 1 lb bar`,
  cloth: `
    wool | Raw wool | 200 | 10 | 10 lb bale
    linen | Linen cloth | 500 | 3 | 10 yard roll
    cotton | Cotton cloth | 400 | 3 | 10 yard roll
    silk | Silk cloth | 5000 | 2 | 10 yard roll
    leather | Tanned leather | 1000 | 5 | hide
    furs | Furs | 1500 | 5 | bundle
    dye | Cloth dye | 500 | 2 | jar`,
  apothecary: `
    healing-herbs | Medicinal herbs | 500 | 1 | 1 lb bundle
    alchemical-salts | Alchemical salts | 1000 | 1 | 1 lb jar
    sulfur | Sulfur | 500 | 1 | 1 lb pouch
    quicksilver | Quicksilver | 2000 | 1 | sealed 1 lb flask
    night-bloom | Night-bloom petals | 2500 | 0.25 | sealed pouch
    mandrake | Mandrake root | 1500 | 1 | root`,
  inn: `
    ale | Ale | 500 | 40 | 5 gallon keg
    wine | Wine | 1000 | 40 | 5 gallon keg
    spirits | Distilled spirits | 1500 | 8 | 1 gallon jug`,
  general: `
    timber | Building timber | 500 | 50 | 50 lb bundle
    hardwood | Seasoned hardwood | 1000 | 50 | 50 lb bundle
    stone | Dressed stone | 300 | 50 | 50 lb crate
    clay | Potter's clay | 100 | 25 | 25 lb sack
    glass | Glass blanks | 1000 | 10 | 10 lb crate
    beeswax | Beeswax | 300 | 5 | 5 lb block
    resin | Tree resin | 200 | 5 | 5 lb jar`,
  curios: `
    dragon-scales | Dragon scales | 10000 | 1 | 1 lb bundle
    wyvern-venom | Wyvern venom | 25000 | 0.25 | sealed vial
    phoenix-ash | Phoenix ash | 50000 | 0.25 | sealed vial
    ghost-orchid | Ghost orchid | 5000 | 0.25 | bloom
    elemental-crystal | Elemental crystal | 10000 | 1 | crystal
    enchanted-resin | Enchanted resin | 7500 | 1 | 1 lb jar`,
  stable: `
    hay | Hay | 100 | 50 | 50 lb bale
    animal-feed | Animal feed | 150 | 25 | 25 lb sack`,
  scribe: `
    parchment | Parchment | 1000 | 2 | 20 sheet bundle
    paper | Paper | 500 | 2 | 20 sheet bundle
    ink | Writing ink | 1000 | 0.25 | bottle
    arcane-ink | Arcane ink | 10000 | 0.25 | bottle`,
  jewels: `
    quartz | Quartz | 500 | 1 | 1 lb parcel
    amber | Amber | 2500 | 1 | 1 lb parcel
    gem-rough | Uncut gemstones | 10000 | 1 | 1 lb parcel`,
}

/** Trade goods for a campaign to begin with. */
export const starterCommodities: readonly Commodity[] = marketCategories.flatMap((category) =>
  goods[category]
    .trim()
    .split('\n')
    .map((line) => {
      // Cells are told apart by position alone, so a row needs its five in this order, and no cell
      // can contain the separator itself. A sixth cell would be dropped without a word. The outer
      // trim has already removed the line break after the opening backtick, which would otherwise
      // count as a row of its own.
      const [key, name, copper, pounds, unit] = line.split('|').map((cell) => cell.trim())
      // The wheat row becomes the id starter.wheat with a baseCopper of 100, a weight of 50 and
      // the unit "50 lb sack". The price and weight are for one whole unit, not for one pound. The
      // id comes from the key, so renaming a key makes another commodity, while the name can
      // change freely. A cell that is no number turns into NaN here and is left to the schema.
      return commoditySchema.parse({
        id: `starter.${key}`,
        name,
        category,
        baseCopper: Number(copper),
        weight: Number(pounds),
        unit,
        active: true,
        description: `Trade goods supplied as one ${unit}. Coinreckoner homebrew reference value; the DM defines availability, quality and any special properties.`,
      })
    }),
)
