/** Databases take some ten thousand values in one statement. */
const rowsAtOnce = 1000

/** Goes through a list in parts of which each fits into one statement. */
export function* inParts<T>(list: readonly T[]): Generator<readonly T[]> {
  for (let start = 0; start < list.length; start += rowsAtOnce) yield list.slice(start, start + rowsAtOnce)
}
