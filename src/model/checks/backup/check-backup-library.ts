/*
 * Checks the library part of a backup, list by list, against a schema for each, and throws at the
 * first list that doesn't fit. Nothing is returned or changed: the parsed copies serve only to
 * compare ids. Whether an article's book exists is left to checkBackupReferences.
 */
import { must } from '../../base/refusal.ts'
import { listContains } from '../../base/text.ts'
import { z } from '../../base/schema.ts'
import { allDistinct, storedId } from '../../records/fields.ts'

const count = z.int().min(0)
const text = z.string()

/** What a device keeps beside its campaign: books, things to buy anywhere, and names. */
const lists = {
  books: z.object({
    id: storedId,
    title: text,
    fileName: text,
    pageCount: count,
    articleCount: count,
    importedAt: z.number(),
  }),
  articles: z.object({
    id: storedId,
    bookId: storedId,
    title: text,
    text,
    pageStart: count,
    pageEnd: count,
    favorite: z.boolean().optional(),
  }),
  catalog: z.object({
    id: storedId,
    name: text,
    category: text,
    rarity: text,
    baseCopper: count,
    notes: text,
    origin: text,
    service: z.boolean().optional(),
  }),
  lexicon: z.object({
    id: storedId,
    name: text,
    kind: z.enum(['person', 'place', 'shop', 'continent', 'country', 'region']),
    bookId: text,
    notes: text,
  }),
} satisfies Record<string, z.ZodType<{ id: string }>>

/**
 * The values are unknown on purpose of the types: a caller may hand over lists that nobody has
 * checked yet.
 */
type LibraryLists = { readonly [K in keyof typeof lists]?: unknown }

/** Refuses library lists that a device couldn't work with. Older backups lack the last two. */
export function checkBackupLibrary(backup: LibraryLists): void {
  for (const [name, schema] of Object.entries(lists)) {
    const list = backup[name as keyof LibraryLists]
    // Only undefined counts as lacking. A catalog of null goes on to the schema and is refused.
    if (list === undefined && (name === 'catalog' || name === 'lexicon')) continue
    const records = z.array(schema).safeParse(list)
    must(records.success, `${listContains(name, 'invalid or missing data')} The current campaign was not changed.`)
    // Ids must differ within one list; a book and an article may share one.
    must(
      allDistinct(records.data.map((record) => record.id)),
      `${listContains(name, 'duplicate IDs')} The current campaign was not changed.`,
    )
  }
}
