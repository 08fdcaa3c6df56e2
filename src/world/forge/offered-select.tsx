import type { ReactNode } from 'react'
import type { ChoiceOption } from '#ui/controls/option.ts'
import { FormField } from '#ui/controls/form-field.tsx'
import { Select } from '#ui/controls/select.tsx'

interface OfferedSelectProps {
  label: string
  /** The whole name, read aloud, where the label tells only half of it. */
  name?: string
  hint?: ReactNode
  value: string
  options: readonly ChoiceOption<string>[]
  onChange: (value: string) => void
}

/** A choice among what a forge offers. What was chosen and is gone since has to be chosen again. */
export function OfferedSelect({ label, name, hint, value, options, onChange }: OfferedSelectProps) {
  const isOffered = options.some((option) => option.value === value)
  return (
    <FormField label={label} hint={hint}>
      <Select
        aria-label={name}
        aria-invalid={!isOffered}
        value={value}
        onChange={({ currentTarget }) => onChange(currentTarget.value)}
      >
        {!isOffered && (
          <option value={value} disabled>
            No longer offered: choose again
          </option>
        )}
        {options.map((option) => (
          <option key={option.value} value={option.value}>
            {option.label}
          </option>
        ))}
      </Select>
    </FormField>
  )
}
