/*
 * Makes up item names from an adjective and a noun, with the nouns chosen by market category and
 * the adjectives by whether the item is magic. It draws again while a name is taken, up to a
 * limit, and then turns to a longer form with a family name. The set of taken names is only read
 * here, so a caller who wants several names adds each one before asking for the next.
 */
import type { Rarity } from '../../records/shops/stock-line.ts'
import type { MarketCategory } from '../../records/trade/market-category.ts'
import { pickRandom, type RandomSource } from './random-source.ts'

const adjectives = 'ash river old fine rough pale ember salt iron quiet oat mended copper'.split(' ')
const magicAdjectives = 'warded oathbound whispering true unburnt last'.split(' ')

/**
 * Eight nouns for each category make 104 names with the 13 plain adjectives, and 48 with the 6
 * magic ones.
 */
const nouns: Readonly<Record<MarketCategory, readonly string[]>> = {
  provisions: 'loaf crock ration cheese honey salt biscuit cask'.split(' '),
  smith: 'hinge nail blade hook tongs helm buckle poker'.split(' '),
  cloth: 'cloak hood gloves belt hem mantle shirt boots'.split(' '),
  apothecary: 'vial salve draught poultice tincture herb jar tea'.split(' '),
  inn: 'supper room ale breakfast pallet stew tap key'.split(' '),
  general: 'rope lantern pot tinderbox sack needle soap blanket'.split(' '),
  curios: 'cameo charm reliquary clasp tooth glass idol locket'.split(' '),
  stable: 'bridle nosebag harness shoe blanket comb bit halter'.split(' '),
  scribe: 'velto ink map seal ledger quill charter margin'.split(' '),
  jewels: 'ring brooch chain setting pearl band pin bead'.split(' '),
}

export const familyNames =
  'Ash Barrow Cole Dunn Ell Flint Grey Hale Kett Marsh Nye Oak Pell Reed Sallow Tanner Vale Wick Yarn Crowe'.split(' ')

const mostTries = 12

/** Makes up a name for an item that isn't among the taken ones, which are in lower case. */
export function uniqueItemName(
  category: MarketCategory,
  rarity: Rarity,
  taken: ReadonlySet<string>,
  random: RandomSource,
): string {
  const words = rarity === 'magic' ? magicAdjectives : adjectives
  // Every call draws afresh, the adjective before the noun.
  const draw = () => titleCase(`${pickRandom(words, random)} ${pickRandom(nouns[category], random)}`)
  for (let round = 0; round < mostTries; round += 1) {
    const name = draw()
    if (!taken.has(name.toLowerCase())) return name
  }
  // After twelve taken names, a thirteenth is drawn and lengthened: with every draw at 0, an
  // ordinary inn item becomes 'Ash Supper of Ash'.
  return `${draw()} of ${pickRandom(familyNames, random)}`
}

/**
 * Raises each small letter at the start of a word. One after an apostrophe would be raised too,
 * but the word lists have none.
 */
function titleCase(text: string): string {
  return text.replace(/\b[a-z]/g, (letter) => letter.toUpperCase())
}
