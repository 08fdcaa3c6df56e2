/*
 * Draws a checkbox or switch inside its label, so that a press on the words turns it too. The
 * parent holds the state: a press only reports the new value through onChange.
 */
import type { ChangeEvent, ReactNode } from 'react'
import { clsx } from 'clsx'
import { ChoiceText, useChoiceNames } from './choice-text.tsx'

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
  // Spread last on the input. With an aria-label of its own, names holds no aria-labelledby, which
  // would win over it.
  const { id, names } = useChoiceNames(hint, rest['aria-label'])
  return (
    <label className={clsx('checkbox-row', className)}>
      <input
        type="checkbox"
        role={isSwitch ? 'switch' : undefined}
        className="checkbox-box"
        checked={checked}
        disabled={disabled}
        onChange={(event) => onChange(event.currentTarget.checked, event)}
        {...rest}
        {...names}
      />
      <ChoiceText id={id} label={label} hint={hint} />
    </label>
  )
}
