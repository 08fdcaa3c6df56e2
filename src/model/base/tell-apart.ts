import { plainText } from './search.ts'
import { cutText } from './text.ts'

interface Named {
  name: string
  /** Where a character plays. */
  place?: string
}

/** Gives each character or evening a name of its own in a list: namesakes have their place behind it, and else a number. */
export function tellApart<Entry extends Named>(entries: readonly Entry[]): Entry[] {
  const counts = new Map<string, number>()
  // The newest stand first, and a new one mustn't change what the others are called.
  return entries
    .toReversed()
    .map((entry) => {
      const { name, place } = entry
      const hasNamesakeElsewhere = entries.some((other) => other.name === name && other.place !== place)
      const placed = hasNamesakeElsewhere ? `${name} · ${place}` : name
      const count = (counts.get(placed) ?? 0) + 1
      counts.set(placed, count)
      return { ...entry, name: count === 1 ? placed : `${placed} (${count})` }
    })
    .toReversed()
}

/** The same for what has a title, such as a letter and its corrected edition. */
export const tellTitlesApart = <Entry extends { title: string }>(entries: readonly Entry[]): Entry[] =>
  tellApart(entries.map((entry) => ({ name: entry.title, entry }))).map(({ name, entry }) => ({
    ...entry,
    title: name,
  }))

/** What was copied, of whatever its copy is called: "Wolves" of "Wolves (copy 2)". */
export const originalName = (name: string) => name.trim().replace(/( \(copy( \d+)?\))+$/, '')

/** A name as it looks: on a page, two blanks are one, and fillers are blanks. */
const seenName = (name: string) =>
  plainText(name)
    .replaceAll(/[\s\p{Default_Ignorable_Code_Point}\u2800]+/gu, ' ')
    .trim()

/** A name that none of the others has, in other capitals either: after "Wolf" comes "Wolf 2". */
export function freeName(name: string, others: readonly Pick<Named, 'name'>[]): string {
  const taken = new Set(others.map((other) => seenName(other.name)))
  const [, kind = name, number = '1'] = /^(.+) (\d{1,3})$/.exec(name) ?? []
  let free = name
  for (let count = Number(number) + 1; taken.has(seenName(free)); count += 1) free = `${cutText(kind, 115)} ${count}`
  return free
}
