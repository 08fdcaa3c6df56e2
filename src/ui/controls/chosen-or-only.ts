/**
 * Whom a form acts for: whoever was chosen; before that the usual one, such as a ship's owner, or the only one there
 * is. Never the first of several, or money would go to whoever happens to stand there.
 */
export function chosenOrOnly<T extends { readonly id: string }>(
  list: readonly T[],
  chosenId = '',
  usualId = '',
): T | undefined {
  const wanted = list.find(({ id }) => id === (chosenId || usualId))
  return wanted ?? (chosenId === '' && list.length === 1 ? list[0] : undefined)
}
