/**
 * What a file would bring that the campaign lacks: people add to their lists, and import them again. Each one that is there
 * stands for one of its name: where two guards are, a third is missing.
 */
export function notThereYet<Item>(
  listed: readonly Item[],
  keyOf: (item: Item) => string,
  there: readonly string[],
): Item[] {
  const left = new Map<string, number>()
  for (const key of there) left.set(key, (left.get(key) ?? 0) + 1)
  return listed.filter((item) => {
    const key = keyOf(item)
    const count = left.get(key) ?? 0
    left.set(key, count - 1)
    return count <= 0
  })
}
