import type { ReactNode } from 'react'

interface FormFieldProps {
  label: ReactNode
  /** The control; pressing the label's text focuses it. */
  children: ReactNode
  hint?: ReactNode
}

export function FormField({ label, children, hint }: FormFieldProps) {
  return (
    <label className="field">
      <span className="label">{label}</span>
      {children}
      {hint && <span className="help">{hint}</span>}
    </label>
  )
}
