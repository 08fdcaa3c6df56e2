import { creatureAbilities, fieldsOf, listOf, textOf } from '#contract/open-rules/open5e-fields.ts'
import type { Open5eEdition, Open5eEntry, Open5eKind } from '#contract/open-rules/open5e-search.ts'
import { open5eCredit, type OpenRulesSettings } from '#contract/open-rules/open5e.ts'
import { plainText } from './plain-text.ts'
import { sellerOf } from './seller-of.ts'

type Fields = ReturnType<typeof fieldsOf>

const books: Record<Open5eEdition, string> = { 'srd-2014': 'SRD 5.1', 'srd-2024': 'SRD 5.2' }

/** An entry for people to read; undefined where it has no name, or belongs to another book. */
export function readEntry(
  value: unknown,
  edition: Open5eEdition,
  kind: Open5eKind,
  settings: OpenRulesSettings,
): Open5eEntry | undefined {
  const record = fieldsOf(value)
  const [key, name, text] = ['key', 'name', 'desc'].map((field) => textOf(record[field]).trim())
  if (!key || !name || fieldsOf(record['document'])['key'] !== edition) return undefined
  const isGoods = kind === 'items' || kind === 'magicitems'
  const abilities = kind === 'creatures' ? creatureAbilities(record) : ''
  return {
    edition,
    kind,
    key,
    name,
    source: books[edition],
    copper: isGoods ? copperOf(record['cost']) : null,
    ...(isGoods && { category: sellerOf(nameOf(record['category']), name) }),
    facts: factsOf[kind](record).flatMap(([label, fact]) => (fact ? `${label}: ${fact}` : [])),
    description: plainText([text, abilities].filter(Boolean).join('\n\n')),
    url: `${settings.origin}/v2/${kind}/${encodeURIComponent(key)}/`,
    attribution: open5eCredit(books[edition], settings),
  }
}

/** Whole copper of gold with its fraction, "0.29". By its digits: as a number, it would come to 28.999 copper. */
function copperOf(cost: unknown): number | null {
  const [, gold = '', copper = '', rest = ''] = /^(\d{1,9})(?:\.(\d{0,2})(\d*))?$/.exec(String(cost).trim()) ?? []
  return Number(rest) === 0 ? Number(gold + copper.padEnd(2, '0')) || null : null
}

type Fact = [label: string, fact: string]

const goodsFacts = (record: Fields): Fact[] => [
  ['Type', sentenceCase(nameOf(record['category']))],
  ['Rarity', sentenceCase(nameOf(record['rarity']))],
  ['Weight', withUnit(record['weight'], 'lb.')],
]

const factsOf: Record<Open5eKind, (record: Fields) => Fact[]> = {
  items: goodsFacts,
  magicitems: goodsFacts,
  spells: ({ level, school, casting_time: castingTime, range_text: range, duration, concentration }) => [
    ['Spell level', numberOf(level)],
    ['School', nameOf(school)],
    ['Casting time', sentenceCase(spaced(textOf(castingTime)))],
    ['Range', sentenceCase(textOf(range))],
    [
      'Duration',
      sentenceCase([concentration === true ? 'concentration' : '', textOf(duration)].filter(Boolean).join(', ')),
    ],
  ],
  creatures: (record) => [
    ['Type', nameOf(record['type'])],
    ['Size', nameOf(record['size'])],
    ['Armor class', numberOf(record['armor_class'])],
    ['Hit points', numberOf(record['hit_points'])],
    ['Challenge rating', ratingOf(record['challenge_rating'])],
    ['XP', numberOf(record['experience_points'])],
    ['Found in', listOf(record['environments']).map(nameOf).filter(Boolean).join(', ')],
  ],
  conditions: () => [],
}

/** What the service names with a record, or with a text. */
function nameOf(value: unknown): string {
  const { name, key } = fieldsOf(value)
  return textOf(name ?? key ?? value).trim()
}

/** "Adventuring Gear" as "Adventuring gear". */
function sentenceCase(text: string): string {
  const plain = text.trim()
  return plain.charAt(0).toUpperCase() + plain.slice(1).toLowerCase()
}

/** "bonus-action" and "10minutes" in words. */
function spaced(text: string): string {
  return text.replaceAll('-', ' ').replaceAll(/(\d)(?=[a-z])/gi, '$1 ')
}

function numberOf(value: unknown): string {
  const isGiven = typeof value === 'number' || (typeof value === 'string' && value.trim() !== '')
  return isGiven && Number.isFinite(Number(value)) ? String(Number(value)) : ''
}

function withUnit(value: unknown, unit: string): string {
  const number = numberOf(value)
  return number && number !== '0' ? `${number} ${unit}` : ''
}

/** 0.25 as "1/4". */
function ratingOf(value: unknown): string {
  const rating = numberOf(value)
  return Number(rating) > 0 && Number(rating) < 1 ? `1/${Math.round(1 / Number(rating))}` : rating
}
