/*
 * Describes a pack of book entries and checks what the shape of one field can't tell: that ids are
 * unique and that references stay inside the pack. The schema checks the fields of each entry by
 * its `kind`, then hands the whole list to `entryFaults`, whose messages become issues of the
 * pack. A pack's identity is made of its id and revision together, so another revision counts as
 * another pack.
 */
import { z } from '../../base/schema.ts'
import { allDistinct, copper, trimmed } from '../fields.ts'
import { fitsInPlace, marketLocationKinds } from '../places/market-location.ts'

const entryId = trimmed(1, 120)

const sourceSchema = z.strictObject({
  book: trimmed(1, 200),
  pdfPage: z.int().min(1),
  printedPage: z.string().max(30).nullable(),
})

/**
 * Spread into every kind of entry. The objects are strict, so a field that is missing here or in
 * its kind refuses the entry.
 */
const commonFields = {
  id: entryId,
  name: trimmed(1, 120),
  text: z.string().max(14_000),
  sources: z.array(sourceSchema).min(1).max(30),
  /** What a reader of the entry should check. */
  warnings: z.array(z.string().max(500)).max(30),
  tags: z.array(z.string().max(80)).max(30),
  relatedIds: z.array(entryId).max(50).optional(),
}

/** Null: the book doesn't tell. */
const creatureStatsSchema = z.strictObject({
  ac: z.int().min(0).max(100).nullable(),
  hp: z.int().min(1).max(1_000_000).nullable(),
  cr: z.number().min(0).max(30).nullable(),
  xp: z.int().min(0).max(1_000_000).nullable(),
  initiativeBonus: z.int().min(-100).max(100).nullable(),
})

/**
 * Null is an entry that lies in no other. The key itself must be there.
 */
const parentId = entryId.nullable()

/**
 * `kind` picks the one shape that an entry is held against: `stats` on an item is refused.
 */
const resourcePackEntrySchema = z.discriminatedUnion('kind', [
  z.strictObject({ ...commonFields, kind: z.literal('reference') }),
  z.strictObject({ ...commonFields, kind: z.literal('creature'), stats: creatureStatsSchema }),
  z.strictObject({
    ...commonFields,
    kind: z.literal('item'),
    category: z.string().max(80),
    rarity: z.string().max(80),
    baseCopper: copper.nullable(),
  }),
  z.strictObject({
    ...commonFields,
    kind: z.literal('location'),
    locationKind: z.enum(marketLocationKinds),
    parentId,
  }),
  z.strictObject({ ...commonFields, kind: z.literal('shop'), parentId }),
  z.strictObject({ ...commonFields, kind: z.literal('npc'), parentId }),
])

export type ResourcePackEntry = z.infer<typeof resourcePackEntrySchema>

/** Entries that somebody took from a book, to be imported into a campaign's library. */
export const resourcePackSchema = z
  .strictObject({
    format: z.literal('coinreckon.resource-pack'),
    version: z.literal(1),
    id: entryId,
    revision: trimmed(1, 64),
    title: trimmed(1, 200),
    description: z.string().max(4000),
    attribution: z.string().max(4000),
    entries: z.array(resourcePackEntrySchema).min(1).max(1500),
  })
  .superRefine(({ entries }, context) => {
    for (const message of entryFaults(entries)) context.addIssue({ code: 'custom', path: ['entries'], message })
  })

export type ResourcePack = z.infer<typeof resourcePackSchema>

/** Two packs with the same identity are the same pack. */
export function resourcePackIdentity({ id, revision }: Pick<ResourcePack, 'id' | 'revision'>): string {
  // Written as JSON so that the border between the two stays clear: joined by a hyphen, "a-b" with
  // "c" and "a" with "b-c" would look the same.
  return JSON.stringify([id, revision])
}

function entryFaults(entries: readonly ResourcePackEntry[]): string[] {
  // Of entries with the same id the map keeps the last, so parents are looked up there.
  const byId = new Map(entries.map((entry) => [entry.id, entry]))
  const faults = allDistinct(entries.map((entry) => entry.id)) ? [] : ['Entry IDs must be unique within the pack.']
  for (const entry of entries) {
    // An entry may not name itself either.
    if (entry.relatedIds?.some((id) => id === entry.id || !byId.has(id)))
      faults.push(`${entry.name}: related references must name other entries in this pack.`)
    // Only locations, shops and NPCs go on from here.
    if (!('parentId' in entry)) continue
    // Null means that no parent was given, undefined that the pack has no such entry.
    const parent = entry.parentId === null ? null : byId.get(entry.parentId)
    // An unknown id and a parent of another kind both end here: a shop inside an NPC is refused.
    // Null passes, and for a location `fitsInPlace` then decides whether its kind may stand
    // without a parent.
    if (parent !== null && parent?.kind !== 'location')
      faults.push(`${entry.name}: parent must name a location in this pack.`)
    else if (
      entry.kind === 'location' &&
      !fitsInPlace(entry.locationKind, parent === null ? null : parent.locationKind)
    )
      faults.push(`${entry.name}: invalid region/city/town/area hierarchy.`)
  }
  return faults
}
