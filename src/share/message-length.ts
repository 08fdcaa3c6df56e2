import { countOf } from '#model/base/text.ts'
/** How long a message may be; a longer one would be cut. */
export const longestMessage = 500

/** What to tell of a text that is too long, or nothing. */
export function lengthFault(text: string): string {
  const excess = text.trim().length - longestMessage
  return excess > 0 ? `That is ${countOf(excess, 'character')} too long to send.` : ''
}
