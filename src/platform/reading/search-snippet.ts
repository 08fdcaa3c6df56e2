/** The words around a match, to be shown with the match between them. */
interface Snippet {
  before: string
  match: string
  after: string
}

const reach = 72

export function searchSnippet(text: string, query: string): Snippet | undefined {
  const line = text.replace(/\s+/g, ' ').trim()
  const words = query.trim()
  const start = words ? line.toLowerCase().indexOf(words.toLowerCase()) : -1
  if (start < 0) return undefined
  const end = start + words.length
  const [from, to] = [Math.max(0, start - reach), end + reach]
  return {
    before: (from > 0 ? '…' : '') + line.slice(from, start),
    match: line.slice(start, end),
    after: line.slice(end, to) + (to < line.length ? '…' : ''),
  }
}
