/** Where an article stands in its book. */
export function articlePageLabel(first: number | undefined, last: number | undefined): string {
  if (first === undefined) return 'Page unknown'
  return last === undefined || last === first ? `Page ${first}` : `Pages ${first}–${last}`
}
