import { useState } from 'react'

/**
 * For a form that holds a number, and a field that gives an empty text for what it can't read: then the number from before
 * the typing holds, and no piece of what was typed. Only an emptied field is nought once it is left.
 */
export function useKeptNumber(value: number, set: (value: number) => void) {
  const [typed, setTyped] = useState<{ text: string; value: number; before: number }>()
  // Another value than the typed one came from elsewhere.
  const current = typed?.value === value ? typed : undefined
  const keep = (next: number) => next !== value && set(next)
  return {
    value: current?.text ?? String(value),
    onChange: (text: string) => {
      const before = current?.before ?? value
      const next = text === '' ? before : Number(text)
      setTyped({ text, value: next, before })
      keep(next)
    },
    onBlur: () => {
      setTyped(undefined)
      if (current?.text === '') keep(0)
    },
  }
}
