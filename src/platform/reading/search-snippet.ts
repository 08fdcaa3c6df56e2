import { plainText, searchTerms, wordAt } from '#model/base/search.ts'

/** The words around a match, to be shown with the match between them. */
interface Snippet {
  before: string
  match: string
  after: string
}

const reach = 72

/** As searches compare a line, but letter for letter: what is found there stands at the same place of the line. */
const comparable = (line: string) =>
  line.replaceAll(/[^ -@[-~]/g, (letter) => {
    const plain = plainText(letter)
    return plain.length === 1 ? plain : letter
  })

/** Where a text has the words as they were typed, or else the first of them that it has. */
export function searchSnippet(text: string, query: string): Snippet | undefined {
  const line = text.replace(/\s+/g, ' ').trim()
  const plain = comparable(line)
  const match = [comparable(query.trim()), ...searchTerms(query)].find((words) => words && wordAt(plain, words) >= 0)
  if (match === undefined) return undefined
  const start = wordAt(plain, match)
  const end = start + match.length
  const [from, to] = [Math.max(0, start - reach), end + reach]
  return {
    before: (from > 0 ? '…' : '') + line.slice(from, start),
    match: line.slice(start, end),
    after: line.slice(end, to) + (to < line.length ? '…' : ''),
  }
}
