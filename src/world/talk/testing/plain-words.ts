import type { ConversationLine } from '../lines.ts'
import type { Reply } from '../replies.ts'
import type { Words } from '../words.tsx'

function plainWords(words: Words = ''): string {
  return [words]
    .flat()
    .map((part) => (typeof part === 'string' ? part : part.strong))
    .join('')
}

/** "[Pay 6 gp] Here.", or why it can't be said. */
export function toldReply({ tag, text, disabled }: Reply): string {
  return disabled === undefined ? `[${plainWords(tag)}] ${text}` : `LOCKED ${disabled}`
}

/** What is read of a line, or what it shows in place of words. */
export function toldLine(line: ConversationLine | undefined): string {
  return line && 'text' in line ? plainWords(line.text) : (line?.kind ?? '')
}
