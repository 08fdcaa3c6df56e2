/**
 * A text as searches compare it: without accents and capitals, and with straight quotes, since books print curly ones and
 * phones type them. Most texts are plain already, and asking is quicker than taking them apart.
 */
export function plainText(text: string): string {
  if (/^[\n -~]*$/.test(text)) return text.toLowerCase()
  return text
    .normalize('NFKD')
    .replaceAll(/\p{M}/gu, '')
    .replaceAll(/[‘’‚]/g, "'")
    .replaceAll(/[“”„]/g, '"')
    .toLowerCase()
}

/** The words that a search asks for. */
export function searchTerms(query: string): string[] {
  return plainText(query).split(/\s+/).filter(Boolean)
}
