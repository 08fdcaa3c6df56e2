import { originalName } from '#model/base/tell-apart.ts'

/** What a copy of something is called: "Lamp (copy)", or "Lamp (copy 2)" where that name is taken or is copied itself. */
export function copyName(name: string, limit = 120, taken: readonly string[] = []): string {
  for (let count = 1; ; count += 1) {
    const ending = count === 1 ? ' (copy)' : ` (copy ${count})`
    const copy = (originalName(name) || 'Untitled').slice(0, limit - ending.length).trimEnd() + ending
    if (copy !== name && !taken.includes(copy)) return copy
  }
}
