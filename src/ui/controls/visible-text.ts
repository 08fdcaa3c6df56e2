import { type ChangeEvent, type CompositionEvent, type InputHTMLAttributes, useState } from 'react'
import { isInvisible } from '#model/base/text.ts'

type Field = HTMLInputElement | HTMLTextAreaElement

export interface WrittenText {
  onChange?: ((text: string) => void) | undefined
  /**
   * What becomes of the text as it is typed, such as small letters in a key. An `onChange` that hands back another text than
   * it got would do so in the middle of a word, which many keyboards then write once more with each letter.
   */
  mend?: ((text: string) => string) | undefined
}

interface FieldText extends WrittenText {
  value: InputHTMLAttributes<Field>['value']
}

/**
 * What can't be seen is no text, and so no name: the field that looks empty is empty. What is saved while somebody writes
 * comes back without the blank behind its last word; the field keeps it, or the next word would be joined to that one.
 */
export function useVisibleText({ value, onChange, mend = (text) => text }: FieldText) {
  const [typed, setTyped] = useState('')
  const mended = (field: Field) => (isInvisible(field.value) ? '' : mend(field.value))
  const write = (field: Field, text: string) => {
    if (text !== field.value) field.value = text
    setTyped(text)
    onChange?.(text)
  }
  return {
    value: value && value === typed.trim() ? typed : value,
    onBlurCapture: () => setTyped(''),
    onChange: ({ currentTarget: field, nativeEvent }: ChangeEvent<Field>) =>
      write(field, 'isComposing' in nativeEvent && nativeEvent.isComposing ? field.value : mended(field)),
    onCompositionEnd: ({ currentTarget: field }: CompositionEvent<Field>) => {
      const text = mended(field)
      if (text !== field.value) write(field, text)
    },
  }
}
