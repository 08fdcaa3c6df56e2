/**
 * Lists one kind of record. `seen` gives each record with what its entry tells of others. An entry stays the same object
 * for as long as all of these do, and so does whatever is remembered of it, such as the text that finds it.
 */
export function listEntries<Source, Kept extends object, About extends readonly unknown[], Entry>(
  seen: (source: Source) => Iterable<readonly [record: Kept, ...about: About]>,
  entryOf: (record: Kept, ...about: About) => Entry,
): (source: Source) => Entry[] {
  const made = new WeakMap<Kept, { about: About; entry: Entry }>()
  return (source) =>
    Array.from(seen(source), ([record, ...about]) => {
      const before = made.get(record)
      if (before?.about.every((part, index) => part === about[index])) return before.entry
      const entry = entryOf(record, ...about)
      made.set(record, { about, entry })
      return entry
    })
}
