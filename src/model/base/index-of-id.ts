import { remembered } from './remembered.ts'

interface Entry {
  readonly id: string
}

/**
 * Where the record with this id stands, from `start` on, or -1. A plain loop: over a frozen list of thousands,
 * `findIndex` takes four times as long, and every command searches.
 */
export function indexOfId(list: readonly Entry[], id: string, start = 0): number {
  for (let index = start; index < list.length; index += 1) if (list[index]?.id === id) return index
  return -1
}

export function findById<T extends Entry>(list: readonly T[], id: string): T | undefined {
  return list[indexOfId(list, id)]
}

const index = remembered((list: readonly Entry[]) => new Map(list.map((record) => [record.id, record])))

/** All records of a list by their ids, for whoever looks up many. They are remembered with a frozen list. */
export const recordsById = <T extends Entry>(list: readonly T[]) => index(list) as unknown as ReadonlyMap<string, T>
