/** A text of which some parts stand out. */
export type Words = string | readonly (string | { strong: string })[]

export function SpokenWords({ words }: { words: Words }) {
  if (typeof words === 'string') return words
  return words.map((part, index) =>
    typeof part === 'string' ? part : <strong key={`${index} ${part.strong}`}>{part.strong}</strong>,
  )
}
