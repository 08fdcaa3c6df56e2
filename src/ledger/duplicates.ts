/** What a copy of something is called: "Lamp (copy)", or "Lamp (copy 2)" where that name is taken. */
export function copyName(name: string, limit = 120, taken: readonly string[] = []): string {
  for (let count = 1; ; count += 1) {
    const ending = count === 1 ? ' (copy)' : ` (copy ${count})`
    const copy = (name.trim() || 'Untitled').slice(0, limit - ending.length).trimEnd() + ending
    if (!taken.includes(copy)) return copy
  }
}
