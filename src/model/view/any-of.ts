/** A list, or nothing when it is empty: a section of which nothing is left doesn't show that it was there. */
export function anyOf<L extends readonly unknown[]>(list: L | undefined): L | undefined {
  return list?.length ? list : undefined
}
