import { groupBy } from '#model/base/group-by.ts'
import { compareNames } from '#model/base/compare-names.ts'
import { answersTo, halfRemembered, type PlainMatcher, plainTextsOf } from '#model/base/search.ts'
import type { PaletteEntry, PaletteGroup } from './palette-entry.ts'

const penalties: Record<PaletteGroup, number> = { Actions: 0, Screens: 2, Records: 4 }

interface Ranked {
  entry: PaletteEntry
  score: number
}

const textsOf = plainTextsOf(
  ({ label, hint, keywords = '', called }: PaletteEntry) => [label, `${hint}\n${keywords}`, called] as const,
)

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
  if (query.trim() === '') return waysOn(entries).slice(0, limit)
  const rank = (match: PlainMatcher) => {
    const best: Ranked[] = []
    for (const entry of entries) {
      const score = match(...textsOf(entry))
      if (score > 0) insert(best, { entry, score: score - penalties[entry.group] }, limit)
    }
    return best.map(({ entry }) => entry)
  }
  const found = answersTo(query, rank)
  // A page of the journal, say.
  return found.length > 0 ? found : halfRemembered(query, rank)
}

function isBetter(a: Ranked, b: Ranked): boolean {
  if (a.score !== b.score) return a.score > b.score
  const [at = Infinity, otherAt = Infinity] = [a.entry.at, b.entry.at]
  return at === otherAt ? compareNames(a.entry.label, b.entry.label) < 0 : at > otherAt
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
