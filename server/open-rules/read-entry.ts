/*
 * Turns one raw record of the service into an entry with a price, short facts and a plain
 * description. The record is untyped, so each field passes through a small reader that gives an
 * empty text for what is missing or unusable. The table factsOf picks the facts by kind, and
 * readEntry then drops the empty ones, so a gap in the data costs a line and not the entry.
 */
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
  const [key, name, text, more] = ['key', 'name', 'desc', 'higher_level'].map((field) => textOf(record[field]).trim())
  // The edition is checked on the record itself, whatever the request asked for. Key and name are
  // trimmed before, so a name of blanks counts as none.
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
    facts: factsOf[kind](record).flatMap(([label, fact]) => (fact === true ? label : fact ? `${label}: ${fact}` : [])),
    description: plainText([text, more && `At higher levels: ${more}`, abilities].filter(Boolean).join('\n\n')),
    url: `${settings.origin}/v2/${kind}/${encodeURIComponent(key)}/`,
    attribution: open5eCredit(books[edition], settings),
  }
}

/** Whole copper of gold with its fraction, "0.29". By its digits: as a number, it would come to 28.999 copper. */
function copperOf(cost: unknown): number | null {
  // "0.1" gives gold "0" and copper "1", which is padded to "10" and read as 10 copper; "1500"
  // gets "00" and becomes 150000. Text that does not match leaves all parts empty.
  const [, gold = '', copper = '', rest = ''] = /^(\d{1,9})(?:\.(\d{0,2})(\d*))?$/.exec(String(cost).trim()) ?? []
  // "0.005" leaves the rest "5", less than a copper, and gives null, while "15.000" passes. A sum
  // of zero becomes null too, and so does a cost that did not match.
  return Number(rest) === 0 ? Number(gold + copper.padEnd(2, '0')) || null : null
}

/** Some say all with their label. */
type Fact = [label: string, fact: string | boolean]

/**
 * A fact that is true shows its label alone, one with text shows "label: text", and an empty or
 * false one is left out.
 */
const goodsFacts = (record: Fields): Fact[] => [
  ['Type', sentenceCase(nameOf(record['category']))],
  ['Rarity', sentenceCase(nameOf(record['rarity']))],
  // Where an item's notes have a line that begins so, its character can attune to it.
  ['Requires attunement', record['requires_attunement'] === true && (attunedBy(record) || true)],
  ['Weight', withUnit(record['weight'], 'lb.')],
]

/**
 * The detail may repeat the label: "requires attunement by a druid" becomes "by a druid". If
 * nothing is left, goodsFacts falls back to true.
 */
const attunedBy = (record: Fields): string =>
  textOf(record['attunement_detail'])
    .replace(/^\s*requires attunement/i, '')
    .trim()

const factsOf: Record<Open5eKind, (record: Fields) => Fact[]> = {
  items: goodsFacts,
  magicitems: goodsFacts,
  spells: ({ duration, concentration, ...record }) => [
    ['Spell level', numberOf(record['level'])],
    ['School', nameOf(record['school'])],
    ['Casting time', castingTimeOf(record)],
    ['Range', sentenceCase(textOf(record['range_text']))],
    ['Components', componentsOf(record)],
    [
      'Duration',
      sentenceCase([concentration === true ? 'concentration' : '', textOf(duration)].filter(Boolean).join(', ')),
    ],
    ['Classes', namesOf(record['classes'])],
  ],
  creatures: (record) => [
    ['Type', nameOf(record['type'])],
    ['Size', nameOf(record['size'])],
    ['Armor class', numberOf(record['armor_class'])],
    ['Hit points', numberOf(record['hit_points'])],
    ['Challenge rating', ratingOf(record['challenge_rating'])],
    ['XP', numberOf(record['experience_points'])],
    ['Found in', namesOf(record['environments'])],
  ],
  conditions: () => [],
}

/** "Reaction, which you take when you are hit", "1 minute or ritual". */
function castingTimeOf({ casting_time: time, reaction_condition: condition, ritual }: Fields): string {
  const told = [sentenceCase(spaced(textOf(time))), textOf(condition).trim()].filter(Boolean).join(', ')
  // "1 minute" with a ritual becomes "1 minute or ritual". Where the text already speaks of a
  // ritual nothing is added, and without a time "ritual" stands alone.
  return ritual === true && !/ritual/i.test(told) ? [told, 'ritual'].filter(Boolean).join(' or ') : told
}

/** "V, S, M (a pearl worth at least 100 gp)". */
function componentsOf({ verbal, somatic, material, material_specified: specified }: Fields): string {
  const of = textOf(specified).trim().replace(/\.$/, '')
  const parts = [verbal === true && 'V', somatic === true && 'S', material === true && (of ? `M (${of})` : 'M')]
  return parts.filter(Boolean).join(', ')
}

const namesOf = (value: unknown): string => listOf(value).map(nameOf).filter(Boolean).join(', ')

/** What the service names with a record, or with a text. */
function nameOf(value: unknown): string {
  // Only null or undefined passes on to the next choice, so an empty name stays empty and does not
  // fall back to the key.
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
  // The digit is kept and only looks ahead to a letter, so "10minutes" splits once, before the
  // "m".
  return text.replaceAll('-', ' ').replaceAll(/(\d)(?=[a-z])/gi, '$1 ')
}

function numberOf(value: unknown): string {
  // Number would turn null, false and blank text into 0, so these are sorted out first. Otherwise
  // a missing armor class would read as 0.
  const isGiven = typeof value === 'number' || (typeof value === 'string' && value.trim() !== '')
  return isGiven && Number.isFinite(Number(value)) ? String(Number(value)) : ''
}

function withUnit(value: unknown, unit: string): string {
  const number = numberOf(value)
  // A weight of zero is left out like a missing one; numberOf has already brought "0.000" to "0".
  return number && number !== '0' ? `${number} ${unit}` : ''
}

/** 0.25 as "1/4". */
function ratingOf(value: unknown): string {
  const rating = numberOf(value)
  // 0.125 gives 1 / 0.125 = 8 and so "1/8". Zero, whole ratings and an empty text pass unchanged.
  return Number(rating) > 0 && Number(rating) < 1 ? `1/${Math.round(1 / Number(rating))}` : rating
}
