import { clsx } from 'clsx'
import { type AriaAttributes, createContext, useContext } from 'react'

/** With which the ids of a field's label and of its help begin; nothing where the label alone stands around the control. */
export const FieldContext = createContext('')

/**
 * All that stands in a `<label>` is the control's name, and is read before what is chosen or written there. So a field with
 * help says which part is its name, and has the rest read last.
 */
export function useFieldNames(own: AriaAttributes): AriaAttributes {
  const field = useContext(FieldContext)
  if (!field) return {}
  const isNamed = own['aria-label'] !== undefined || own['aria-labelledby'] !== undefined
  return {
    ...(!isNamed && { 'aria-labelledby': `${field}label` }),
    'aria-describedby': clsx(own['aria-describedby'], `${field}help`),
  }
}

/**
 * Browsers call a field that has to be filled in invalid from the start, and screen readers say so before anybody did
 * anything. Here it is what its form calls so; the rest is told when the form is sent.
 */
export function toldInvalid(own: AriaAttributes): AriaAttributes['aria-invalid'] {
  return own['aria-invalid'] ?? false
}
