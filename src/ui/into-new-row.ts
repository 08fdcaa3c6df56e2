import type { SyntheticEvent } from 'react'
import { refuseSecondKey } from './dialogs/begin-inside.ts'

/** A row that is folded begins with what opens it. */
const stops =
  'input:not([type="checkbox"], [type="radio"], [type="file"]), select, textarea, details:not([open]) > summary, button[aria-expanded]'

const stopsIn = (part: Element | null) => part?.querySelectorAll<HTMLElement>(stops) ?? []

/**
 * For a button, or a key, that begins one more row of a form. The row stands before it, where Tab doesn't lead: whoever presses it goes
 * on in the row's first field, and types over what stands there.
 */
export const intoNewRow =
  (add: () => void) =>
  ({ currentTarget }: SyntheticEvent<HTMLElement>): void => {
    const part = currentTarget.closest('section, fieldset, form, article, main')
    const before = new Set(stopsIn(part))
    add()
    requestAnimationFrame(() => {
      const field = Array.from(stopsIn(part)).find((each) => !before.has(each))
      if (!field) return
      field.addEventListener('keydown', refuseSecondKey)
      field.focus()
      if (field instanceof HTMLInputElement || field instanceof HTMLTextAreaElement) field.select()
    })
  }
