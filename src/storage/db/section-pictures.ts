import { isRecord } from '#model/base/is-record.ts'
import type { Journal } from '#model/records/journal/journal.ts'
import { randomId } from '#contract/cryptography.ts'
import { idbRequest } from './idb.ts'

/*
 * Pictures are nearly all that maps, people and places weigh. Inside their section, all of them would be written again
 * whenever a token moves: each has a record of its own instead, which never changes, and the section as it is stored
 * only names it. Sections of older versions still hold their pictures; the next change moves them out.
 */

type SectionName = keyof Journal

/** By section, its lists with the field that holds a picture. */
const pictured: Partial<Record<SectionName, Readonly<Record<string, string>>>> = {
  world: { maps: 'image', npcs: 'portrait' },
  market: { locations: 'image' },
}

/** No picture and no name of the application's own artwork begins like this. */
const mark = 'stored:'

/** By section, the pictures that this window has read or written: none is read again when another window moves a token. */
const known = new Map<SectionName, ReadonlyMap<string, string>>()

const indexId = (name: SectionName) => `pictures:${name}`
const recordId = (picture: string) => `picture:${picture}`

/** The section as it is to be stored, after new pictures were stored and those that it no longer has deleted. */
export async function withoutPictures(meta: IDBObjectStore, name: SectionName, section: unknown): Promise<unknown> {
  const { [name]: fields } = pictured
  if (!fields) return section
  const index = await idbRequest<{ pictures: readonly string[] } | undefined>(meta.get(indexId(name)))
  const stored = new Set(index?.pictures)
  // A change that failed left nothing behind of what it wrote.
  const held = Array.from(known.get(name) ?? []).filter(([picture]) => stored.has(picture))
  const byText = new Map(held.map(([picture, text]) => [text, picture]))
  const used = new Map<string, string>()
  const value = changePictures(section, fields, (text) => {
    if (!text.startsWith('data:')) return text
    const picture = byText.get(text) ?? randomId()
    if (!byText.has(text)) meta.put({ id: recordId(picture), text })
    byText.set(text, picture)
    used.set(picture, text)
    return mark + picture
  })
  const gone = [...stored].filter((picture) => !used.has(picture))
  for (const picture of gone) meta.delete(recordId(picture))
  if (gone.length > 0 || used.size > stored.size) meta.put({ id: indexId(name), pictures: [...used.keys()] })
  known.set(name, used)
  return value
}

/** The stored section with its pictures back in place. */
export async function withPictures(meta: IDBObjectStore, name: SectionName, stored: unknown): Promise<unknown> {
  const { [name]: fields } = pictured
  if (!fields) return stored
  const named = new Set<string>()
  changePictures(stored, fields, (text) => {
    if (text.startsWith(mark)) named.add(text.slice(mark.length))
    return text
  })
  const read = async (picture: string) => {
    const text = known.get(name)?.get(picture)
    if (text !== undefined) return [picture, text] as const
    const record = await idbRequest<{ text: string }>(meta.get(recordId(picture)))
    return [picture, record.text] as const
  }
  const texts = new Map(await Promise.all(Array.from(named, read)))
  known.set(name, texts)
  return changePictures(stored, fields, (text) => texts.get(text.slice(mark.length)) ?? text)
}

function changePictures(
  section: unknown,
  fields: Readonly<Record<string, string>>,
  change: (text: string) => string,
): unknown {
  if (!isRecord(section)) return section
  const next = { ...section }
  for (const [name, field] of Object.entries(fields)) {
    const { [name]: list } = section
    if (!Array.isArray(list)) continue
    next[name] = list.map((entry: Partial<Record<string, unknown>>) => {
      const { [field]: text } = entry
      return typeof text === 'string' ? { ...entry, [field]: change(text) } : entry
    })
  }
  return next
}
