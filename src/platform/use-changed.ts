import { useState } from 'react'

/**
 * Whether a value is another one than when the component was drawn last. What is set then is drawn at once, without what was
 * there before. At first nothing has changed, unless something else is `known`: null where the first value counts, too.
 */
export function useChanged<T>(value: T, known: T | null = value): boolean {
  const [last, setLast] = useState(known)
  if (value === last) return false
  setLast(value)
  return true
}
