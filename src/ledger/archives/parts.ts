import { deepFreeze } from '#model/base/frozen.ts'

/*
 * A whole campaign on its way between the page and a worker: packed or unpacked at a stretch, it would hold up the page
 * for longer than anybody should wait.
 */

export interface Part {
  /** Where it belongs, from the whole on. */
  path: readonly string[]
  value: unknown
  /** Continues the list or the text that is there. */
  isMore?: true
}

const mostRecords = 1000
const mostLetters = 500_000
/** From here on, records travel whole. */
const deepest = 5

export function* partsOf(value: unknown, path: readonly string[] = []): Generator<Part> {
  const most = Array.isArray(value) ? mostRecords : mostLetters
  if ((Array.isArray(value) || typeof value === 'string') && value.length > most) {
    yield { path, value: value.slice(0, most) }
    for (let start = most; start < value.length; start += most)
      yield { path, value: value.slice(start, start + most), isMore: true }
  } else if (isPlain(value) && path.length < deepest) {
    yield { path, value: {} }
    for (const [name, part] of Object.entries(value)) yield* partsOf(part, [...path, name])
  } else yield { path, value }
}

const isPlain = (value: unknown): value is object =>
  typeof value === 'object' && value !== null && Object.getPrototypeOf(value) === Object.prototype

/** Puts the parts together in the order in which they come. */
export function partCollector() {
  const root: Record<string, unknown> = {}
  return {
    add({ path, value, isMore }: Part): void {
      const way = ['whole', ...path]
      const name = way.pop() ?? ''
      const place = way.reduce((within, step) => within[step] as typeof root, root)
      // What comes at once is frozen at once: all of it at the end would take too long.
      if (Array.isArray(value)) value.forEach(deepFreeze)
      const begun = place[name]
      if (!isMore) place[name] = value
      else if (typeof begun === 'string') place[name] = begun + String(value)
      else for (const record of value as unknown[]) (begun as unknown[]).push(record)
    },
    whole: (): unknown => deepFreeze(root['whole']),
  }
}
