/** The text of a page without its line breaks and indents. */
export function collapseSpaces(text: string): string {
  return text.replace(/\s+/g, ' ').trim()
}
