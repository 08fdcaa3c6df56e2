import type { ChangeEvent, CompositionEvent } from 'react'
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

/** What can't be seen is no text, and so no name: the field that looks empty is empty. */
export function visibleText({ onChange, mend = (text) => text }: WrittenText) {
  const mended = ({ value }: Field) => (isInvisible(value) ? '' : mend(value))
  const write = (field: Field, text: string) => {
    if (text !== field.value) field.value = text
    onChange?.(text)
  }
  return {
    onChange: ({ currentTarget: field, nativeEvent }: ChangeEvent<Field>) =>
      write(field, 'isComposing' in nativeEvent && nativeEvent.isComposing ? field.value : mended(field)),
    onCompositionEnd: ({ currentTarget: field }: CompositionEvent<Field>) => {
      const text = mended(field)
      if (text !== field.value) write(field, text)
    },
  }
}
