import { containerOf, normalizeItemName, sortedWords, withoutDetails } from './item-name.ts'
import type { SrdEdition, SrdItem } from './srd-items.ts'

/** Items by a key of their name; null where several with that key are worth or weigh something else. */
type ItemsByKey = Map<string, SrdItem | null>

interface EditionIndex {
  exact: ItemsByKey
  variant: ItemsByKey
  sorted: ItemsByKey
}

export type SrdItemIndex = Record<SrdEdition, EditionIndex>

export interface SrdItemMatch {
  /** As the System Reference Document has it. */
  name: string
  edition: SrdEdition
  /** Of one piece, as the weight. */
  copper: number
  weightLb: number
  basis: 'price' | 'rarity'
  rarity?: string
  /** What is sold together, where one piece is worth less than a copper. */
  bundle?: { count: number; copper: number; weightLb: number }
}

/** What people call things beside their names. */
const otherNames = new Map([
  ['Amulet', ['holy symbol']],
  ['Pouch', ['belt pouch']],
  ['Rope, hempen (50 feet)', ['rope', 'hemp rope']],
  ['Shield', ['wooden shield', 'steel shield']],
  ['Splint Armor', ['splint mail']],
  ['Plate Armor', ['plate mail', 'full plate']],
  ['Oil (flask)', ['lamp oil']],
  ['Rations (1 day)', ['trail rations']],
  ['Playing Card Set', ['deck of cards', 'deck of playing cards']],
  ['Ink Pen', ['quill']],
  ['Potion of Healing', ['health potion']],
  ['Donkey or Mule', ['donkey']],
  ['Flask or Tankard', ['tankard']],
  ['Jug or Pitcher', ['pitcher']],
  ['Case, Map or Scroll', ['map case', 'scroll case']],
  ['Case, Crossbow Bolt', ['bolt case']],
  ['Hammer, Sledge', ['sledgehammer']],
  ['Tent, Two-Person', ['tent']],
  ['Mirror, Steel', ['mirror']],
])

export function buildSrdIndex(items: readonly SrdItem[]): SrdItemIndex {
  const emptyIndex = (): EditionIndex => ({ exact: new Map(), variant: new Map(), sorted: new Map() })
  const index = { '2014': emptyIndex(), '2024': emptyIndex() }
  for (const item of items) {
    const { exact, variant, sorted } = index[item.edition]
    const full = normalizeItemName(item.name)
    const base = hasBonus(item.name) ? full : normalizeItemName(withoutDetails(item.name))
    put(exact, full, item)
    if (base.endsWith(' armor')) put(variant, base.slice(0, -' armor'.length), item)
    if (base !== full) put(variant, base, item)
    const others = (otherNames.get(item.name) ?? []).map(normalizeItemName)
    for (const key of others) put(variant, key, item)
    for (const key of new Set([full, base, ...others])) {
      put(sorted, sortedWords(key), item)
      put(variant, joined(key), item)
    }
  }
  return index
}

function put(items: ItemsByKey, key: string, item: SrdItem): void {
  if (key === '') return
  const known = items.get(key)
  if (known === undefined) items.set(key, item)
  else if (known?.copper !== item.copper || known.weightLb !== item.weightLb) items.set(key, null)
}

/** "Long sword" is a longsword. */
function joined(key: string): string {
  return key.replace(/ armor$/, '').replaceAll(' ', '')
}

function hasBonus(name: string): boolean {
  return /\(\+\d\)/.test(name)
}

const length = /(\d+)[\s-]*(?:feet\b|foot\b|ft\b\.?|['’′](?!\w))/i

/** Details that make something worth more or less than its name says. */
const changesWorth = new RegExp(
  String.raw`\((?:[^()]*[\s,])?(?:\+\s?\d|${[
    'of|silver(?:ed)?|gold(?:en)?|cold iron|adamantine|mithral|elven|dwarven|greater|superior|supreme',
    'magic(?:al)?|enchanted|flaming|vorpal|sentient|cursed|masterwork|poison(?:ed)?',
    'broken|damaged|ruined|rusty|rotten|empty|half|left|remaining|arrows|bolts|bullets|quivers',
    // Amounts in another measure than the price's.
    'worth|dozen|weeks?|days|pounds|kg|pints|ounces|sq|square|yards|pages|leaves|sticks',
  ].join('|')})\b`,
  'i',
)

/** One of each is armour, or a sheet. */
const meansOthers = /^(?:hides|papers|plates)$/i

/** Finds an item by what somebody calls it: in the sheet's edition first, then in the other one. */
export function findSrdItem(
  index: SrdItemIndex,
  name: string,
  edition: SrdEdition | 'custom',
): SrdItemMatch | undefined {
  const plain = name.replace(length, ' ')
  const bare = changesWorth.test(name) ? plain : withoutDetails(plain)
  if (meansOthers.test(bare)) return undefined
  const editions = edition === '2024' ? [index['2024'], index['2014']] : [index['2014'], index['2024']]
  // Only what no edition knows with its details is looked for without them.
  for (const key of [name, plain, bare].map(normalizeItemName))
    for (const { exact, variant, sorted } of editions) {
      const item = exact.get(key) ?? variant.get(key) ?? sorted.get(sortedWords(key)) ?? variant.get(joined(key))
      if (item && isOfLength(item, name) && isContained(item, name)) return srdRowMatch(item)
    }
  return undefined
}

function isOfLength(item: SrdItem, name: string): boolean {
  const written = length.exec(name)?.[1]
  return written === undefined || written === length.exec(item.name)?.[1]
}

const forLiquids = new Set(['flask', 'vial', 'bottle'])

/** A quiver of arrows isn't one arrow, and beans are no Bag of Beans. */
function isContained({ name }: SrdItem, written: string): boolean {
  const [own, container] = [containerOf(name), containerOf(written)]
  if (own || !container) return own === container
  if (forLiquids.has(container) || name.toLowerCase().includes(container)) return true
  const lastWord = written.trim().toLowerCase().split(' ').at(-1) ?? ''
  return !name.includes('(') && name.toLowerCase().includes(lastWord)
}

const ammunition =
  /^(?:arrow|bolt|crossbow bolt|bullet|sling bullet|needle|blowgun needle|firearm bullet|bullets, sling|bullets, firearm)s?\s*\((\d+)\)$/i

function srdRowMatch({ name, edition, copper, weightLb, kind }: SrdItem): SrdItemMatch {
  const count = Number(ammunition.exec(name)?.[1] ?? 1)
  const rarity = kind.startsWith('m:') ? kind.slice(2) : undefined
  return {
    name,
    edition,
    copper: Math.max(1, Math.round(copper / count)),
    weightLb: Math.round((weightLb / count) * 1000) / 1000,
    basis: rarity ? 'rarity' : 'price',
    ...(rarity && { rarity }),
    ...(copper < count && { bundle: { count, copper, weightLb } }),
  }
}
