/**
 * Keeps what was found out about a record with the record. A campaign's records are frozen, so it holds for as long as
 * the record exists; a change makes a new record, which is looked at again. What isn't frozen yet is never remembered.
 */
export function remembered<T extends object, R>(learn: (value: T) => R): (value: T) => R {
  const known = new WeakMap<T, { result: R }>()
  return (value) => {
    const entry = known.get(value)
    if (entry) return entry.result
    const result = learn(value)
    if (Object.isFrozen(value)) known.set(value, { result })
    return result
  }
}
