import type { ReactNode } from 'react'
import { type Choice, SelectField } from '#ui/controls/select.tsx'

interface OfferedSelectProps {
  label: string
  /** The whole name, read aloud, where the label tells only half of it. */
  name?: string
  hint?: ReactNode
  value: string
  options: readonly Choice[]
  onChange: (value: string) => void
}

/** A choice among what a forge offers. What was chosen and is gone since has to be chosen again. */
export function OfferedSelect({ label, name, hint, value, options, onChange }: OfferedSelectProps) {
  const isOffered = options.some((option) => option.value === value)
  return (
    <SelectField
      label={label}
      hint={hint}
      aria-label={name}
      aria-invalid={!isOffered}
      options={[!isOffered && { value, label: 'No longer offered: choose again', disabled: true }, ...options]}
      value={value}
      onChange={onChange}
    />
  )
}
