/*
 * Picks the small picture for a record by trying three sources in turn: a portrait for people, a
 * fixed emblem for the kinds in the table, and otherwise an icon looked up by the record's own
 * name and category.
 */
import type { LibraryRecord } from '#shell/records/library-record.ts'
import { FantasyIcon } from '#ui/icons/fantasy-icon.tsx'
import type { NavigationIcon } from '#ui/icons/navigation-icons.ts'
import { Person } from '#ui/icons/person.tsx'

/**
 * Partial makes a kind without an emblem come out as undefined, which sends the record on to the
 * lookup by name.
 */
const emblems: Partial<Record<string, NavigationIcon>> = {
  Location: 'Place',
  Shop: 'store',
  'Black market': 'Black market',
  Property: 'House',
  Map: 'Maps',
  'Map marker': 'Marker',
  Name: 'Names',
  'Property template': 'Deed',
  'Source reference': 'book',
  'Source location': 'Place',
  'Source shop': 'store',
  'Source npc': 'Character',
}

/** What a record looks like in a list: somebody's face, a thing's own emblem, or its kind's. */
export function RecordPicture({ record }: { record: LibraryRecord }) {
  const { name, kind, image, fields } = record
  if (kind === 'NPC' || kind === 'Character') return <Person name={name} portrait={image} small />
  const emblem = emblems[kind]
  if (emblem) return <FantasyIcon ui={emblem} size={28} />
  const category = fields.find(([label]) => label === 'Category')?.[1]
  return <FantasyIcon entry={{ name, category, kind: kind === 'Monster' ? 'creatures' : 'items' }} size={28} />
}
