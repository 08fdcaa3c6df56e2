interface Named {
  name: string
  /** Where the character plays. */
  place?: string
}

/** Gives each character a name of its own in a list: namesakes have their place behind it, and else a number. */
export function tellApart<Character extends Named>(characters: readonly Character[]): Character[] {
  const counts = new Map<string, number>()
  // The newest stand first, and a new one mustn't change what the others are called.
  return characters
    .toReversed()
    .map((character) => {
      const { name, place } = character
      const hasNamesakeElsewhere = characters.some((other) => other.name === name && other.place !== place)
      const placed = hasNamesakeElsewhere ? `${name} · ${place}` : name
      const count = (counts.get(placed) ?? 0) + 1
      counts.set(placed, count)
      return { ...character, name: count === 1 ? placed : `${placed} (${count})` }
    })
    .toReversed()
}
