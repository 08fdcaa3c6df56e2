/** The latest few, newest first. A campaign has tens of thousands of lines: only these few are put in order. */
export function latestEntries<Entry extends { readonly at: number }>(
  entries: readonly Entry[],
  count: number,
): readonly Entry[] {
  const latest: Entry[] = []
  // New entries are written at the end: from there, hardly any older one finds a place.
  for (let index = entries.length - 1; index >= 0; index -= 1) {
    const entry = entries[index] as Entry
    const last = latest[count - 1]
    if (last && entry.at < last.at) continue
    const place = latest.findIndex(({ at }) => at <= entry.at)
    latest.splice(place < 0 ? latest.length : place, 0, entry)
    latest.length = Math.min(latest.length, count)
  }
  return latest
}
