/*
 * Turns the emblem tables into lookup maps once, when the module loads. Names on one table line
 * share a record, which is then filed under a key for either edition of the rules and under its
 * normalized name within a section. Items and magic items use the same list, so an item is found
 * in both sections.
 */
import type { IconLookup, IconRecord } from '../icon-lookup.ts'
import { normalizeIconName } from '../icon-rules.ts'
import { creatureEmblems } from './creature-emblems.ts'
import { itemEmblems } from './item-emblems.ts'
import { schoolsOf2024, spellEmblems } from './spell-emblems.ts'

type NamedRecord = readonly [name: string, record: IconRecord]

function readEmblems(table: Readonly<Record<string, string>>): NamedRecord[] {
  return Object.entries(table).flatMap(([category, text]) =>
    text
      .trim()
      .split('\n')
      .flatMap((line) => {
        // Semicolons part the names because commas occur inside them: "Sling Bullet; Bullets,
        // Sling (20)" is two names.
        const [emblem = '', names = ''] = line.split(': ')
        const record = { icon: `${emblem}.svg`, category }
        return names.split('; ').map((name) => [name, record] as const)
      }),
  )
}

const spells = readEmblems(spellEmblems)
const items = readEmblems(itemEmblems)
const sections = { items, magicitems: items, spells, creatures: readEmblems(creatureEmblems) }

/**
 * Looked up by the exact spelling in the spell table; a name that differs keeps its old school.
 */
const newSchools = new Map(
  Object.entries(schoolsOf2024).flatMap(([school, names]) => names.map((name) => [name, school])),
)

/** "Hunter’s Mark" is "hunters-mark" in the keys of the open rules. */
function slugOf(name: string): string {
  // Punctuation goes before spaces become hyphens: "Bullets, Firearm (10)" gives
  // "bullets-firearm-10", "Enlarge/Reduce" gives "enlargereduce".
  return name
    .toLowerCase()
    .replace(/[^\w\s-]/g, '')
    .replace(/[\s-]+/g, '-')
}

const keys = Object.entries(sections).flatMap(([section, records]) =>
  records.flatMap(([name, record]) => {
    const slug = slugOf(name)
    const school = section === 'spells' ? newSchools.get(name) : undefined
    return [
      [`${section}:srd_${slug}`, record] as const,
      [`${section}:srd-2024_${slug}`, school ? { ...record, category: school } : record] as const,
    ]
  }),
)

/** The emblems of what the open rules tell of, by key and by name. */
export const iconReference: IconLookup = {
  records: new Map(keys),
  names: new Map(
    Object.entries(sections).map(([section, records]) => [
      section,
      new Map(records.map(([name, record]) => [normalizeIconName(name), record])),
    ]),
  ),
}
