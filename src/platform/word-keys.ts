/**
 * Keys that put a word of Japanese, Chinese or Korean together are no commands: an Enter may only end the word, an Escape
 * take it back, and an arrow choose how it is written. Nothing but the keyboard hears of them.
 */
export function keepWordKeys(): void {
  window.addEventListener('keydown', keepWordKey, { capture: true })
}

function keepWordKey(event: KeyboardEvent): void {
  // All browsers give it to what the keyboard takes for a word, Safari once that has ended. On Android, a word may still be
  // open at an Enter that is meant for us.
  const isInWord = event.keyCode === 229
  // Phones give it to every letter, and letters tell that somebody is there.
  const isLetter = /^(?:.|Process|Unidentified)$/u.test(event.key) && !event.ctrlKey && !event.metaKey
  if (isInWord && !isLetter) event.stopPropagation()
}
