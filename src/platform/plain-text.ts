/**
 * A text as searches compare it: without accents and capitals. Most are plain already, and asking is quicker than taking
 * them apart.
 */
export function plainText(text: string): string {
  const letters = /^[ -~]*$/.test(text) ? text : text.normalize('NFKD').replaceAll(/\p{M}/gu, '')
  return letters.toLowerCase()
}

/** The words that a search asks for. */
export function searchTerms(query: string): string[] {
  return plainText(query).split(/\s+/).filter(Boolean)
}
