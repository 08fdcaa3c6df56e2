import { plainText } from '#model/base/plain-text.ts'

/** The words around a match, to be shown with the match between them. */
interface Snippet {
  before: string
  match: string
  after: string
}

const reach = 72

/** As searches compare a line, but letter for letter: what is found there stands at the same place of the line. */
const comparable = (line: string) =>
  line.toLowerCase().replaceAll(/[^ -~]/g, (letter) => {
    const plain = plainText(letter)
    return plain.length === 1 ? plain : letter
  })

export function searchSnippet(text: string, query: string): Snippet | undefined {
  const line = text.replace(/\s+/g, ' ').trim()
  const words = query.trim()
  const start = words ? comparable(line).indexOf(comparable(words)) : -1
  if (start < 0) return undefined
  const end = start + words.length
  const [from, to] = [Math.max(0, start - reach), end + reach]
  return {
    before: (from > 0 ? '…' : '') + line.slice(from, start),
    match: line.slice(start, end),
    after: line.slice(end, to) + (to < line.length ? '…' : ''),
  }
}
