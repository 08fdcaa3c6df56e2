/** How long a message may be; a longer one would be cut. */
export const longestMessage = 500

/** What to tell of a text that is too long, or nothing. */
export function lengthFault(text: string): string {
  const excess = text.trim().length - longestMessage
  return excess > 0 ? `That is ${excess} ${excess === 1 ? 'character' : 'characters'} too long to send.` : ''
}
