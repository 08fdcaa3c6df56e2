import type { ReactNode } from 'react'
import { ChoiceText, useChoiceNames } from './choice-text.tsx'

interface RadioRowProps {
  /** All rows of one question share it. */
  name: string
  label: ReactNode
  hint?: ReactNode
  /** Stands at the end of the row, such as what this choice costs. */
  end?: ReactNode
  checked: boolean
  onChoose: () => void
  disabled?: boolean
}

export function RadioRow({ name, label, hint, end, checked, onChoose, disabled }: RadioRowProps) {
  const { id, names } = useChoiceNames(hint)
  return (
    <label className="checkbox-row">
      <input
        type="radio"
        className="checkbox-box"
        name={name}
        checked={checked}
        disabled={disabled}
        onChange={onChoose}
        {...names}
      />
      <ChoiceText id={id} label={label} hint={hint} />
      {end && <span className="ml-auto whitespace-nowrap">{end}</span>}
    </label>
  )
}
