import { type ReactNode, useId } from 'react'
import { FieldContext } from './use-field-names.ts'

interface FormFieldProps {
  label: ReactNode
  /** The control; pressing the label's text focuses it. */
  children: ReactNode
  hint?: ReactNode
}

export function FormField({ label, children, hint }: FormFieldProps) {
  const id = useId()
  return (
    <label className="field">
      <span id={`${id}label`} className="label">
        {label}
      </span>
      <FieldContext value={hint ? id : ''}>{children}</FieldContext>
      {hint && (
        <span id={`${id}help`} className="help">
          {hint}
        </span>
      )}
    </label>
  )
}
