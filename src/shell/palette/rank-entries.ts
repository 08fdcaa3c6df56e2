import { groupBy } from '#model/base/group-by.ts'
import { compareNames } from '#platform/compare-names.ts'
import { plainText, searchTerms } from '#model/base/plain-text.ts'
import type { PaletteEntry, PaletteGroup } from './palette-entry.ts'

const penalties: Record<PaletteGroup, number> = { Actions: 0, Screens: 2, Records: 4 }
const wordBreak = /[\s·,/&-]+/

interface Ranked {
  entry: PaletteEntry
  score: number
}

interface Index {
  label: string
  /** What else finds the entry. Made when the label doesn't: it is longer. */
  rest?: string
}

const indexes = new WeakMap<PaletteEntry, Index>()

function indexOf(entry: PaletteEntry): Index {
  const known = indexes.get(entry)
  if (known) return known
  const index = { label: plainText(entry.label) }
  indexes.set(entry, index)
  return index
}

const restOf = (index: Index, { hint, keywords }: PaletteEntry) => (index.rest ??= plainText(`${hint} ${keywords}`))

function scoreOf(label: string, query: string, first: string): number {
  if (label === query) return 100
  if (label.startsWith(query)) return 60
  if (!label.includes(first)) return 0
  return label.split(wordBreak).some((word) => word.startsWith(first)) ? 30 : 15
}

/** Actions and screens; a screen that an action leads to needn't stand there twice. */
function waysOn(entries: readonly PaletteEntry[]): PaletteEntry[] {
  const named = new Set<string>()
  return entries.filter(({ group, href }) => {
    const isNew = group !== 'Records' && !named.has(href)
    named.add(href)
    return isNew
  })
}

/** The best matches, best first. Without a query: what can be done and where one can go, in the given order. */
export function rankPaletteEntries(entries: readonly PaletteEntry[], query: string, limit = 40): PaletteEntry[] {
  const terms = searchTerms(query)
  const [first] = terms
  if (first === undefined) return waysOn(entries).slice(0, limit)
  const wanted = terms.join(' ')
  const best: Ranked[] = []
  for (const entry of entries) {
    const index = indexOf(entry)
    if (terms.every((term) => index.label.includes(term) || restOf(index, entry).includes(term)))
      insert(best, { entry, score: scoreOf(index.label, wanted, first) - penalties[entry.group] }, limit)
  }
  return best.map(({ entry }) => entry)
}

function isBetter(a: Ranked, b: Ranked): boolean {
  return a.score === b.score ? compareNames(a.entry.label, b.entry.label) < 0 : a.score > b.score
}

/** Keeps the best only: sorting every match of a single letter by name takes longer than finding them. */
function insert(best: Ranked[], found: Ranked, limit: number): void {
  const last = best.at(-1)
  if (best.length === limit && last && !isBetter(found, last)) return
  const place = best.findIndex((other) => isBetter(found, other))
  best.splice(place < 0 ? best.length : place, 0, found)
  if (best.length > limit) best.pop()
}

/** The same entries by group, the group of the best one first. */
export function groupEntries(ranked: readonly PaletteEntry[]): [PaletteGroup, PaletteEntry[]][] {
  return [...groupBy(ranked, ({ group }) => group)]
}
