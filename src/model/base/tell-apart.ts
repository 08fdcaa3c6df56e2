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
