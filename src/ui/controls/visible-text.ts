import type { ChangeEvent } from 'react'
import { isInvisible } from '#model/base/text.ts'

/** What can't be seen is no text, and so no name: the field that looks empty is empty. */
export function visibleText(onChange?: (text: string) => void, mended = (text: string) => text) {
  return ({ currentTarget: field }: ChangeEvent<HTMLInputElement | HTMLTextAreaElement>) => {
    const text = isInvisible(field.value) ? '' : mended(field.value)
    if (text !== field.value) field.value = text
    onChange?.(text)
  }
}
