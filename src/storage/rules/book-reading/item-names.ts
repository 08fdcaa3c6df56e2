import { collapseSpaces } from './collapse-spaces.ts'

const dice = /\b\d*d(?:4|6|8|10|12|20|100)\b/gi

/** A found name as it would stand in a price list. */
export function cleanItemName(found: string): string {
  const name = collapseSpaces(
    collapseSpaces(found)
      .replace(/^(?:an?|the) /i, '')
      .replace(/ (?:costs?|priced at|worth|price(?: of)?)$/i, '')
      .replace(dice, '')
      .replace(/^[\s,.;:–—-]+/, '')
      .replace(/[,.;:–—-]+$/, ''),
  )
  const isShouted = /[A-Z]/.test(name) && name === name.toUpperCase()
  const plain = isShouted ? name.toLowerCase() : name
  return plain.replace(/^[a-z]/, (first) => first.toUpperCase())
}

const words = (list: string) => new Set(list.split(' '))

const smallWords = words('a an the of and or to in on for with from by at as per its his her their your our')

/** They speak of money or of rarity, not of goods. */
const moneyWords = words(
  'cost costs price total sum fee fine tax reward bounty treasure gold silver copper platinum electrum payment amount value worth wage salary level chapter page figure table round turn common uncommon rare very legendary',
)

/** They make a sentence of what would be a name. */
const sentenceVerbs =
  /\b(?:is|are|was|were|be|been|being|has|have|had|paid|pays?|offer(?:ed)?|gave|gives?|took|takes?|said|says|contains?|holds|found|finds?|earned|earns|receives?|deals|makes|made|will|would|could|should|bought|sold|spends|spent|owes|attacks|casts)\b/i

const gameTerms =
  /\b(?:damage|saving throw|ability check|experience|hit points|challenge rating|spell slot|bonus action|dice|reward|bounty|salary|wage|treasure|hoard)\b/i

const people = /\b(?:your?|party|adventurers?)\b/i

const containers = /\b(?:chest|coffer|pouch|strongbox|hoard)\b/i
const filling = /\b(?:contain|holds?|filled|full of|inside)\b/i

const wages = /\b(?:per|each) (?:day|week|month|year|hour)\b/i
const lodging = /\b(?:room|meal|night|stable|stabling|board|lodging|ration)\b/i

/** Whether a name and the passage that prices it speak of something to buy. */
export function isItemCandidate(name: string, quote: string): boolean {
  if (name.length < 3 || name.length > 48 || /^\d|\?/.test(name)) return false
  if ([sentenceVerbs, gameTerms, people].some((pattern) => pattern.test(name))) return false
  const all = name.split(/\s+/)
  const telling = all.map((word) => word.toLowerCase().replace(/[^a-z]/g, '')).filter((word) => !smallWords.has(word))
  if (all.length > 7 || !telling.some((word) => word.length >= 3)) return false
  if (telling.every((word) => moneyWords.has(word))) return false
  if (quote.length > 120 && all.length > 3) return false
  if (containers.test(quote) && filling.test(quote)) return false
  if (wages.test(quote) && !lodging.test(name)) return false
  // The row of a weapon tells its damage.
  return all.length >= 2 || !/^\D*\d*d(?:4|6|8|10|12|20|100)\b(?! (?:slashing|piercing|bludgeoning))/i.test(quote)
}
