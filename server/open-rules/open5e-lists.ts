import type { Open5eEdition, Open5eEntry, Open5eKind } from '#contract/open-rules/open5e-search.ts'
import {
  hasResultsList,
  open5eCacheLifetimeMs,
  Open5eError,
  open5eFreshMs,
  type OpenRulesSettings,
  type ReadOpen5e,
} from '#contract/open-rules/open5e.ts'
import { plainText } from '#model/base/search.ts'
import { byCodeUnit } from '#model/base/text.ts'
import { readEntry } from './read-entry.ts'

/** A section of an edition, whole and by name. */
export type EntryList = readonly {
  entry: Open5eEntry
  /** The name as searches compare it. */
  plain: string
}[]

interface Section {
  known?: { at: number; list: EntryList }
  /** The last reading; it stands for whoever asks until then. */
  reading?: Promise<EntryList>
  standsUntil: number
}

const pageLength = 100
/** Sections have up to eight pages. One without an end holds more than was asked for. */
const mostPages = 20
/** How long a section may take. */
const patience = 25_000
/** For so long after a failure the service is left alone, however many people search. */
const rest = 5000

/**
 * Reads sections whole and keeps them, so that searches ask the service for nothing and tell it nothing. After a day a
 * section is read again while the old one serves, for a week if need be.
 */
export function createOpen5eLists(settings: OpenRulesSettings, read: ReadOpen5e, now: () => number = () => Date.now()) {
  const sections = new Map<string, Section>()

  function refresh(section: Section, edition: Open5eEdition, kind: Open5eKind): Promise<EntryList> {
    if (section.reading && now() < section.standsUntil) return section.reading
    section.standsUntil = Infinity
    section.reading = readSection(edition, kind).then(
      (list) => {
        section.known = { at: now(), list }
        section.standsUntil = 0
        return list
      },
      (error: unknown) => {
        section.standsUntil = now() + rest
        throw error
      },
    )
    return section.reading
  }

  async function readSection(edition: Open5eEdition, kind: Open5eKind): Promise<EntryList> {
    const deadline = now() + patience
    async function readPage(page: number) {
      const query = new URLSearchParams({ document__key__in: edition, limit: String(pageLength), page: String(page) })
      const address = `${settings.origin}/v2/${kind}/?${query}`
      const answer = await read(address, { memory: false, budgetMs: deadline - now() })
      return hasResultsList(answer) ? answer : refuseNonsense()
    }
    const first = await readPage(1)
    const pages = [first]
    if (first.next) {
      // All at once: one after another, whoever searches first would wait for each.
      const expected = Math.min(Math.ceil(Number(first.count) / first.results.length) || 1, mostPages)
      pages.push(...(await Promise.all(Array.from({ length: expected - 1 }, (_, index) => readPage(index + 2)))))
    }
    while (pages.at(-1)?.next) {
      if (pages.length >= mostPages) refuseNonsense()
      pages.push(await readPage(pages.length + 1))
    }
    const entries = new Map<string, Open5eEntry>()
    for (const result of pages.flatMap(({ results }) => results)) {
      const entry = readEntry(result, edition, kind, settings)
      if (entry) entries.set(entry.key, entry)
    }
    // Nobody would doubt an empty list until tomorrow.
    if (entries.size === 0) refuseNonsense()
    return Array.from(entries.values(), (entry) => ({ entry, plain: plainName(entry.name) })).toSorted((a, b) =>
      byCodeUnit(a.plain, b.plain),
    )
  }

  return async (edition: Open5eEdition, kind: Open5eKind): Promise<EntryList> => {
    const name = `${edition} ${kind}`
    const section: Section = sections.get(name) ?? { standsUntil: 0 }
    sections.set(name, section)
    const { known } = section
    const age = known ? now() - known.at : Infinity
    if (known && age < open5eFreshMs) return known.list
    const reading = refresh(section, edition, kind)
    if (!known || age >= open5eCacheLifetimeMs) return reading
    reading.catch(() => undefined)
    return known.list
  }
}

/** A name, or what somebody typed of one, without accents, capitals and punctuation. */
export function plainName(name: string): string {
  return plainText(name)
    .replaceAll("'", '')
    .replaceAll(/[^\p{L}\p{N}+]+/gu, ' ')
    .trim()
}

function refuseNonsense(): never {
  throw new Open5eError('invalid')
}
