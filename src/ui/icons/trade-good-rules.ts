/*
 * Holds the data from which traded goods get their emblems. In the rules, each line has an icon
 * before the colon and the phrases that lead to it after. `TradeGoodIcon` gives them to
 * `iconOfName` first: `steel ingots` holds phrases of both `anvil` and `metal-bar`, and the one
 * with the greater weight wins. Where no phrase matches, the icon of the category stands in, while
 * the colour comes from the category in either case. The record type demands an entry for every
 * `MarketCategory`, so a new one won't compile without its icon and colour.
 */
import type { MarketCategory } from '#model/records/trade/market-category.ts'
import { iconRules } from './icon-rules.ts'

/** What the name of a trade good tells about its emblem. */
export const tradeGoodRules = iconRules(`
wheat: wheat
grain: barley, rye, grain
oat: oats, oat
bowl-of-rice: rice
powder-bag: flour, sugar
grain-bundle: feed, fodder, straw
round-straw-bale: hay
salt-shaker: salt
honeypot: honey
fruiting: fruit
double-fish: fish
oil-can: oil
cool-spices: pepper, spice
hot-spices: cinnamon, saffron
stone-pile: ore
metal-bar: ingots, ingot, iron, copper, tin
anvil: steel ingots, steel
gold-bar: bullion, gold, silver
coal-pile: coal, charcoal
crystal-bars: mithral ingots, mithral
metal-scales: adamantine ingots, adamantine
wool: wool
rolled-cloth: linen, cloth, canvas, sailcloth
cotton-flower: cotton cloth, cotton
cape: silk cloth, silk
animal-hide: leather, hide
fur-shirt: fur
paint-bucket: cloth dye, dye, pigment
herbs-bundle: herb
powder: alchemical salts
minerals: sulfur
round-bottom-flask: quicksilver
lotus-flower: petals, blossom
plant-roots: root, mandrake
barrel: ale, beer, mead
wine-bottle: wine
jug: spirits, brandy
log: timber, wood
planks: hardwood, planks
stone-block: stone, marble, granite
clay-brick: clay, brick
glass-ball: glass
honeycomb: beeswax, wax
covered-jar: resin, pitch, tar
fish-scales: scales
poison-bottle: venom, poison
burning-embers: ash
spoted-flower: orchid
crystal-cluster: elemental crystal, crystal
honey-jar: enchanted resin
scroll-unfurled: parchment, vellum
paper: paper
ink-swirl: ink
magic-potion: arcane ink
crystal-growth: quartz
amber-mosquito: amber
gems: gemstone, gem`)

/** The emblem and the colour of each category. */
export const tradeCategoryIcons: Record<MarketCategory, readonly [icon: string, color: string]> = {
  provisions: ['sliced-bread.svg', '#ddbd7d'],
  smith: ['anvil.svg', '#edaa7b'],
  cloth: ['rolled-cloth.svg', '#ceb18a'],
  apothecary: ['remedy.svg', '#dd8fb9'],
  inn: ['beer-stein.svg', '#ddbd7d'],
  general: ['knapsack.svg', '#ceb18a'],
  curios: ['crystal-ball.svg', '#c7a0ee'],
  stable: ['horse-head.svg', '#ddbd7d'],
  scribe: ['quill-ink.svg', '#aac4d6'],
  jewels: ['gems.svg', '#75d9d0'],
}

/**
 * Shown where there is neither a category nor a name that matches a phrase. No colour belongs to
 * it, so the emblem sets none.
 */
export const allGoodsIcon = 'cargo-crate.svg'
