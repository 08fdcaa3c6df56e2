import type { KeyboardEvent as ReactKeyboardEvent } from 'react'

/** Whether a key belongs to a word of Japanese, Chinese or Korean that is being put together, and to nothing else. */
export function isComposing(event: KeyboardEvent | ReactKeyboardEvent): boolean {
  const key = 'nativeEvent' in event ? event.nativeEvent : event
  // Safari has ended the word by then, and tells it by this code alone.
  return key.isComposing || key.keyCode === 229
}

/** Whether somebody pressed Enter to be done with a field. */
export function isEnter(event: KeyboardEvent | ReactKeyboardEvent): boolean {
  return event.key === 'Enter' && !isComposing(event)
}
