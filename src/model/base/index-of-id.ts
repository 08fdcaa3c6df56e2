/**
 * Where the record with this id stands, from `start` on, or -1. A plain loop: over a frozen list of thousands,
 * `findIndex` takes four times as long, and every command searches.
 */
export function indexOfId(list: readonly { readonly id: string }[], id: string, start = 0): number {
  for (let index = start; index < list.length; index += 1) if (list[index]?.id === id) return index
  return -1
}

export function findById<T extends { readonly id: string }>(list: readonly T[], id: string): T | undefined {
  return list[indexOfId(list, id)]
}
