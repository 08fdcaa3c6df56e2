/*
 * Draws ready-made names for people, towns and shops, and mixes the DM's saved names with made-up
 * ones. Every function takes its random source from the caller and moves it on by one number per
 * draw, so how many draws a call makes also decides what later calls on the same source give.
 */
import type { ShopCategory } from '../../records/shops/shop.ts'
import { pickRandom, type RandomSource } from './random-source.ts'
import { familyNames } from './unique-item-name.ts'

const firstNames =
  'Ada Bram Cress Dain Elspeth Fenn Galva Holt Isen Joren Kestrel Lira Moss Nim Orla Perrin Quill Rowan Sable Tamsin Ulric Vesper Wren Ysolde Cade Maret Osric Bryn Hesta Leif'.split(
    ' ',
  )

/**
 * Split at commas, since names such as 'Lower market' hold a space.
 */
const townNames =
  'Brine,Hollowford,Redwick,Marrow,Larkspur,Ostlen,Graymere,Pellam,Silt,Harrowgate,Cinderford,Yarrow,Lower market,River gate,Dock road'.split(
    ',',
  )

const shopNames: Readonly<Record<ShopCategory, readonly string[]>> = {
  mixed: ['The Open Counter', 'Crossing Goods', "Whatever's Left", 'The Shared Stall'],
  provisions: ['Salt & Crumb', 'The Second Loaf', 'Barrel Row', 'Dry Goods'],
  smith: ['Cinder & Nail', 'The Sparrow Anvil', 'Last Bell Forge', 'Hinge & Hammer'],
  cloth: ['Wool & Hem', 'The Mended Cloak', 'Second Skin', 'Threadmarket'],
  apothecary: ['Bitter Cup', 'The Green Jar', 'Fever & Fennel', 'Stillroom'],
  inn: ['The Late Lamp', 'The Long Table', 'Ash & Ale', 'Common Room'],
  general: ['Rope & Tallow', 'The Useful', 'Pack & Pocket', 'Oddment'],
  curios: ['Pale Window', 'The Unlabeled Box', 'Relic & Rumor', 'Glass Oddities'],
  stable: ['Hay & Harness', 'The Far Yard', 'Slow Hoof', 'Tack Room'],
  scribe: ['Ink & Margin', 'The Quiet Desk', 'Copyhouse', 'Quill Lane'],
  jewels: ['Small Bright', 'The Locked Case', 'Wire & Stone', 'Second Setting'],
}

// The same seed gives the same names only as long as these draw in the same order.

export function randomPersonName(random: RandomSource): string {
  // Drawn in a statement of its own, ahead of the family name.
  const first = pickRandom(firstNames, random)
  return `${first} ${pickRandom(familyNames, random)}`
}

export function randomTownName(random: RandomSource): string {
  return pickRandom(townNames, random) ?? ''
}

/** Some shops tell their town. */
export function randomShopName(category: ShopCategory, town: string, random: RandomSource): string {
  const name = pickRandom(shopNames[category], random) ?? ''
  const place = town.trim()
  // A blank town stops the test before `random()` is called: such a shop uses one draw, and a shop
  // with a town uses two. About four in ten shops with a town show it.
  return place && random() < 0.4 ? `${name} · ${place}` : name
}

/** A name of the DM's own list more often than a made-up one. */
export function pickNameOfKind(
  kind: string,
  saved: readonly { kind: string; name: string }[],
  makeUp: (random: RandomSource) => string,
  random: RandomSource,
): string {
  const own = saved.filter((entry) => entry.kind === kind)
  // Without saved names of this kind nothing is drawn before `makeUp`. With some, a draw below 0.6
  // leads to a second one that picks among them. A saved name that is empty falls through to
  // `makeUp` as well.
  return (own.length > 0 && random() < 0.6 && pickRandom(own, random)?.name) || makeUp(random)
}
