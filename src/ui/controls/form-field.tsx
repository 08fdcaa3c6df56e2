import type { ReactNode } from 'react'
import type { Tone } from '../tone.ts'

interface FormFieldProps {
  label: ReactNode
  /** The control; pressing the label's text focuses it. */
  children: ReactNode
  hint?: ReactNode
  tone?: Tone
}

export function FormField({ label, children, hint, tone }: FormFieldProps) {
  return (
    <label className="field" data-tone={tone}>
      <span className="label">{label}</span>
      {children}
      {hint && <span className="help">{hint}</span>}
    </label>
  )
}
