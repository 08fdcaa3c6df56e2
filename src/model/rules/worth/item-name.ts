const article = /^(?:an?|the|some|one)\s+/
const measure = /^\d+\s*(?:feet|foot|ft|days?)\s+of\s+/
const container =
  /^(flask|vial|bottle|bag|pouch|set|pair|day|bundle|quiver|case|jar|pot|piece|sheet|boxe?|stick|ball)s?\s+of\s+/

/** Names that say the same, with all the ways to write them, as one text: "2 Flasks of Oil" as "2 flask of oil". */
export function normalizeItemName(text: string): string {
  const words = text
    .toLowerCase()
    .normalize('NFKD')
    .replace(/[\u0300-\u036F‘’ʼ`']/g, '')
    .replaceAll('&', ' and ')
    .replace(/[^a-z0-9+]+/g, ' ')
    .trim()
    .replace(article, '')
    .replace(measure, '')
    .replace(container, '')
    .split(' ')
  const isBonus = (word: string) => /^\+\d$/.test(word)
  return [...words.filter((word) => !isBonus(word)).map(singularWord), ...words.filter(isBonus)].join(' ')
}

/** "bag" of "A bag of salt". */
export function containerOf(name: string): string | undefined {
  return container.exec(name.trim().toLowerCase().replace(article, ''))?.[1]
}

const alwaysSo = new Set(
  'glass gas dress mass boss chess bless bliss pass brass moss class grass compass lens caltrops pants tongs manacles robes goggles scales bellows'.split(
    ' ',
  ),
)

export function singularWord(word: string): string {
  if (word.length <= 3 || /(?:ss|us)$/.test(word) || alwaysSo.has(word)) return word
  if (word.endsWith('ies')) return `${word.slice(0, -3)}y`
  if (word.endsWith('axes')) return word.slice(0, -1)
  if (/(?:ch|sh|x|ss)es$/.test(word)) return word.slice(0, -2)
  if (word.endsWith('ves') && word.length > 5) return `${word.slice(0, -3)}f`
  return word.endsWith('s') ? word.slice(0, -1) : word
}

export function withoutDetails(name: string): string {
  return name
    .replace(/\([^()]*\)/g, ' ')
    .replace(/\s+/g, ' ')
    .trim()
}

const fillers = new Set('of the and armor weapon musical instrument gaming set artisan'.split(' '))
const spellings = new Map([
  ['armour', 'armor'],
  ['traveller', 'traveler'],
  ['jeweller', 'jeweler'],
  ['grey', 'gray'],
])

/** The words alone, however they stand: "Healing Potion" and "Potion of Healing" have the same. */
export function sortedWords(key: string): string {
  const words = key.split(' ').map((word) => spellings.get(word) ?? word)
  return [...new Set(words)]
    .filter((word) => !fillers.has(word))
    .toSorted()
    .join(' ')
}
