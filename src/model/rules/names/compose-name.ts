/*
 * Puts made-up names for people, shops, continents, countries, regions and places together from
 * short word lists. `composeName` takes the word parts from the style and the pattern from the
 * kind, and draws each part from the random source it is given. `generateNames` calls it
 * repeatedly and gathers the different results in a set. No state is kept here between calls, so
 * the same arguments and the same run of random numbers give the same names.
 */
import { clamp } from '../../base/clamp.ts'
import { ownField } from '../../base/own-field.ts'
import type { Option } from '../../records/option-lists.ts'
import { pickRandom, type RandomSource } from './random-source.ts'

export const nameStyleOptions = [
  { value: 'frontier', label: 'Frontier folk' },
  { value: 'northern', label: 'Northern sagas' },
  { value: 'sylvan', label: 'Sylvan courts' },
  { value: 'stone', label: 'Stone halls' },
  { value: 'shadow', label: 'Shadow & candle' },
] as const satisfies readonly Option[]

/**
 * Splits at every single space, so a doubled space in a list would become an empty word that can
 * be drawn.
 */
const words = (text: string): readonly string[] => text.split(' ')

interface NameParts {
  /** They open the names of people and continents. */
  start: readonly string[]
  /** They end first names. */
  end: readonly string[]
  family: readonly string[]
  /** They open the names of places, shops, regions and countries. */
  land: readonly string[]
}

/**
 * The keys come from `nameStyleOptions`, so a style added there doesn't compile until it has its
 * parts here.
 */
const namePartsByStyle: Readonly<Record<(typeof nameStyleOptions)[number]['value'], NameParts>> = {
  frontier: {
    start: words('Bel Cor Dar El Fen Har Jes Mar Nor Ros Tal Wen'),
    end: words('a en in ra is ley on ren'),
    family: words('Ashbrook Copperfield Wrenwell Mossgate Dawnford Barleycross Reedvale Flintwood'),
    land: words('Barley Moss Clover Ash Willow Reed Copper Hazel'),
  },
  northern: {
    start: words('Arn Bjor Dag Eir Gunn Hal Ing Rag Siv Tor Ulf Yr'),
    end: words('a ar dis rik run vald vi mund'),
    family: words('Frostwake Stormoath Rimehand Snowmantle Emberhelm Greyseal Winteroak Ironfjord'),
    land: words('Frost Storm Rime Winter Seal Pine Wolf North'),
  },
  sylvan: {
    start: words('Aer Cael El Fae Ith Lau Leth Mir Nae Syl Thal Vael'),
    end: words('iel ara ion eth wyn ora ian is'),
    family: words('Dewsong Moonbranch Silvermoss Stillbloom Starwillow Mistpetal Dawnglade Leafwhisper'),
    land: words('Moon Dew Star Silver Mist Fern Lily Dawn'),
  },
  stone: {
    start: words('Bal Brom Dur Gar Hild Karn Kor Mor Rud Thra Tor Varr'),
    end: words('in a dan ra rik na grim dis'),
    family: words('Bronzevein Flintbrow Deepchisel Graniteward Coppermantle Ironroot Coalhand Emberpick'),
    land: words('Granite Copper Basalt Bronze Flint Iron Coal Deep'),
  },
  shadow: {
    start: words('Ash Cor Drev Es Mal Mor Ner Or Ser Val Ves Ys'),
    end: words('a en ith ora is ren ian eth'),
    family: words('Candlewick Thornveil Duskward Blackfen Hollowbell Ashvigil Rookgrave Paleglass'),
    land: words('Dusk Thorn Rook Candle Ash Pale Hollow Black'),
  },
}

const signs = words('Lantern Stag Quill Kettle Crown Sparrow Anvil Fox Cup Rose Key Cask')
const continentEndings = words('oria avara ereth undra alas emora athis ovia')
const countryForms = words('Kingdom Marches Freeholds Dominion Confederacy Principality')
const countryEndings = words('mere mark vale reach haven gard')
const landforms = words('Highlands Coast Marshes Wilds Downs Valley Wastes Isles')
const placeEndings = words('ford haven bridge wick mere gate holm stead watch fall brook crest')

/** Makes up a name. A style that isn't known speaks like the frontier, and a kind like a place. */
export function composeName(kind: string, style: string, random: RandomSource): string {
  // Only the table's own keys count: the style 'constructor' gets the frontier's parts and not
  // something that every object inherits.
  const { start, end, family, land } = ownField(namePartsByStyle, style) ?? namePartsByStyle.frontier
  const pick = (list: readonly string[]) => pickRandom(list, random) ?? ''
  // Parts are drawn from left to right, three for a person or a country and two for the other
  // kinds. Changing that order changes what a seed gives. With every draw at 0, the northern style
  // gives 'Arn', 'a' and 'Frostwake', so 'Arna Frostwake'.
  if (kind === 'person') return `${pick(start)}${pick(end)} ${pick(family)}`
  if (kind === 'shop') return `The ${pick(land)} ${pick(signs)}`
  if (kind === 'continent') return pick(start) + pick(continentEndings)
  if (kind === 'country') return `${pick(countryForms)} of ${pick(land)}${pick(countryEndings)}`
  if (kind === 'region') return `The ${pick(land)} ${pick(landforms)}`
  return pick(land) + pick(placeEndings)
}

/**
 * Ends the search when the random source keeps giving names that are already there.
 */
const mostDraws = 200

/** Several names, each of them once; fewer where chance finds no others. */
export function generateNames(kind: string, style: string, random: RandomSource, count = 6): string[] {
  // NaN and anything that truncates to 0 count as 6, before the limits apply: 4.9 gives 4, -3
  // gives 1 and 20 gives 12.
  const wanted = clamp(Math.trunc(count) || 6, 1, 12)
  const names = new Set<string>()
  // A repeated name leaves the set's size as it was, so it costs a draw but doesn't count towards
  // the wanted number.
  for (let draws = 0; draws < mostDraws && names.size < wanted; draws += 1) names.add(composeName(kind, style, random))
  return [...names]
}
