import type { ChangeEvent, ReactNode } from 'react'
import { clsx } from 'clsx'

interface CheckboxRowProps {
  label: ReactNode
  checked: boolean
  onChange: (checked: boolean, event: ChangeEvent<HTMLInputElement>) => void
  disabled?: boolean
  hint?: ReactNode
  className?: string
  /** It counts at once. */
  isSwitch?: boolean
  'aria-label'?: string
}

export function CheckboxRow({
  label,
  checked,
  onChange,
  disabled = false,
  hint,
  className,
  isSwitch = false,
  ...rest
}: CheckboxRowProps) {
  return (
    <label className={clsx('checkbox-row', disabled && 'is-disabled', className)}>
      <input
        type="checkbox"
        role={isSwitch ? 'switch' : undefined}
        className="checkbox-box"
        checked={checked}
        disabled={disabled}
        onChange={(event) => onChange(event.currentTarget.checked, event)}
        {...rest}
      />
      <span className="checkbox-text">
        {label}
        {hint && <span className="checkbox-hint">{hint}</span>}
      </span>
    </label>
  )
}
