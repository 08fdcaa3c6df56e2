/*
 * Passes the short and the long text control through `inField`.
 */
import { inField } from './form-field.tsx'
import { TextArea } from './text-area.tsx'
import { TextInput } from './text-input.tsx'

export const TextField = inField(TextInput)
export const LongTextField = inField(TextArea)
