import { isRecord } from '#model/base/is-record.ts'
import type { Journal } from '#model/records/journal/journal.ts'
import { randomId } from '#contract/cryptography.ts'
import { idbRequest } from './idb.ts'

/*
 * A trade changes one exchange and adds a receipt. Inside their section, all exchanges and years of receipts would be
 * written again with it: such lists are kept in slices instead, each in a record of its own that never changes, and the
 * section as it is stored only names them. Sections of older versions still hold their lists; the next change cuts them.
 */

type SectionName = keyof Journal
type Slice = readonly unknown[]

/** By section, its lists with the length of their slices. */
const sliced: Partial<Record<SectionName, Readonly<Record<string, number>>>> = {
  tradeEconomy: { exchanges: 1, receipts: 50 },
}

/** By section, the slices that this window has read or written. */
const known = new Map<SectionName, ReadonlyMap<string, Slice>>()

const indexId = (name: SectionName) => `slices:${name}`
const recordId = (slice: string) => `slice:${slice}`

/** The section as it is to be stored, after new slices were stored and those that it no longer has deleted. */
export async function withoutSlices(meta: IDBObjectStore, name: SectionName, section: unknown): Promise<unknown> {
  const { [name]: lengths } = sliced
  if (!lengths) return section
  const index = await idbRequest<{ slices: readonly string[] } | undefined>(meta.get(indexId(name)))
  const stored = new Set(index?.slices)
  // A change that failed left nothing behind of what it wrote.
  const held = Array.from(known.get(name) ?? []).filter(([id]) => stored.has(id))
  const byFirst = new Map(held.map(([id, slice]) => [slice[0], { id, slice }]))
  const used = new Map<string, Slice>()
  const value = isRecord(section) ? { ...section } : section
  for (const [field, length] of Object.entries(lengths)) {
    const list = isRecord(value) ? value[field] : undefined
    if (!isRecord(value) || !Array.isArray(list)) continue
    const slices = Array.from({ length: Math.ceil(list.length / length) }, (_, place) => {
      const slice: Slice = list.slice(place * length, (place + 1) * length)
      const same = byFirst.get(slice[0])
      const isKept = same?.slice.length === slice.length && slice.every((record, at) => record === same.slice[at])
      const id = isKept ? same.id : randomId()
      if (!isKept) meta.put({ id: recordId(id), slice })
      used.set(id, slice)
      return id
    })
    value[field] = { slices }
  }
  for (const id of stored) if (!used.has(id)) meta.delete(recordId(id))
  if (stored.size > 0 || used.size > 0) meta.put({ id: indexId(name), slices: [...used.keys()] })
  known.set(name, used)
  return value
}

/** The stored section with its lists whole again. */
export async function withSlices(meta: IDBObjectStore, name: SectionName, stored: unknown): Promise<unknown> {
  const { [name]: lengths } = sliced
  if (!lengths || !isRecord(stored)) return stored
  const read = async (id: string): Promise<readonly [string, Slice]> => {
    const slice = known.get(name)?.get(id)
    if (slice) return [id, slice]
    const record = await idbRequest<{ slice: Slice }>(meta.get(recordId(id)))
    return [id, record.slice]
  }
  const lists = await Promise.all(
    Object.keys(lengths).map(async (field) => {
      const list = stored[field]
      const named = isRecord(list) && Array.isArray(list['slices']) ? (list['slices'] as string[]) : undefined
      return named && { field, slices: await Promise.all(named.map(read)) }
    }),
  )
  const found = lists.filter((list) => list !== undefined)
  known.set(name, new Map(found.flatMap(({ slices }) => slices)))
  return {
    ...stored,
    ...Object.fromEntries(found.map(({ field, slices }) => [field, slices.flatMap(([, slice]) => slice)])),
  }
}
