import { useState } from 'react'

interface NumberDraft {
  /** What stands in the field. */
  value: string
  onChange: (text: string) => void
  onBlur: () => void
}

/** The text of a field that holds a number: every number counts while it is typed, and what is none at last is nought. */
export function useNumberDraft(value: number, set: (value: number) => void): NumberDraft {
  const [typed, setTyped] = useState<{ text: string; value: number }>()
  return {
    // Another value than the typed one came from elsewhere.
    value: typed?.value === value ? typed.text : String(value),
    onChange: (text) => {
      const number = readNumber(text)
      setTyped({ text, value: number ?? value })
      if (number !== undefined) set(number)
    },
    onBlur: () => {
      if (typed && readNumber(typed.text) === undefined && value !== 0) set(0)
      setTyped(undefined)
    },
  }
}

function readNumber(text: string): number | undefined {
  const number = text.trim() === '' ? Number.NaN : Number(text)
  return Number.isFinite(number) ? number : undefined
}
