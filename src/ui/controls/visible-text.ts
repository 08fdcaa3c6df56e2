import type { ChangeEvent, ChangeEventHandler } from 'react'
import { isInvisible } from '#model/base/text.ts'

/** What can't be seen is no text, and so no name: the field that looks empty is empty. */
export function visibleText<Field extends HTMLInputElement | HTMLTextAreaElement>(
  onChange?: ChangeEventHandler<Field>,
) {
  return (event: ChangeEvent<Field>) => {
    if (isInvisible(event.currentTarget.value)) event.currentTarget.value = ''
    onChange?.(event)
  }
}
