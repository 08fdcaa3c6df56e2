import { useState } from 'react'

/**
 * Records in the order in which the screen first saw them, new ones at the end. What is changed moves to the end of its
 * stored list: without this it would leave from under the finger, and take along what it tells.
 */
export function useSteadyOrder<T extends { readonly id: string }>(records: readonly T[]): readonly T[] {
  const [places, setPlaces] = useState<ReadonlyMap<string, number>>(new Map())
  const added = records.filter(({ id }) => !places.has(id))
  let known = places
  if (added.length > 0) {
    known = new Map([...places, ...added.map(({ id }, index) => [id, places.size + index] as const)])
    setPlaces(known)
  }
  return records.toSorted((a, b) => (known.get(a.id) ?? 0) - (known.get(b.id) ?? 0))
}
