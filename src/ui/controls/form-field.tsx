/*
 * Puts a label and an optional hint around a control, and hands the control an id through context,
 * from which the ids of label and hint are built.
 */
import { type ReactNode, useId } from 'react'
import { FieldContext } from './use-field-names.ts'

interface FormFieldProps {
  label: ReactNode
  /** The control; pressing the label's text focuses it. */
  children: ReactNode
  hint?: ReactNode
}

/** A control with its label around it. */
export function inField<Props extends object>(Control: (props: Props) => ReactNode) {
  // Call this once at module level: each call makes a new component type, and React would remount
  // the control on every render.
  return ({ label, hint, ...rest }: Omit<FormFieldProps, 'children'> & Props) => (
    <FormField label={label} hint={hint}>
      <Control {...(rest as Props)} />
    </FormField>
  )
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
