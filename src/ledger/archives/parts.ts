import { deepFreeze } from '#model/base/frozen.ts'

/*
 * A whole campaign on its way from a worker to the page: unpacked at a stretch, it would hold up the page for longer than
 * anybody should wait.
 */

export interface Part {
  /** Where it belongs, from the whole on. */
  path: readonly string[]
  value: unknown
  /** Adds to the list that is there. */
  isMore?: true
}

const mostRecords = 1000
/** From here on, records travel whole. */
const deepest = 4

export function* partsOf(value: unknown, path: readonly string[] = []): Generator<Part> {
  if (Array.isArray(value) && value.length > mostRecords) {
    yield { path, value: value.slice(0, mostRecords) }
    for (let start = mostRecords; start < value.length; start += mostRecords)
      yield { path, value: value.slice(start, start + mostRecords), isMore: true }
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
      if (isMore) for (const record of value as unknown[]) (place[name] as unknown[]).push(deepFreeze(record))
      else place[name] = value
    },
    whole: (): unknown => deepFreeze(root.whole),
  }
}
