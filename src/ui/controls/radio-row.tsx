import type { ReactNode } from 'react'

interface RadioRowProps {
  /** All rows of one question share it. */
  name: string
  label: ReactNode
  hint?: ReactNode
  checked: boolean
  onChoose: () => void
  disabled?: boolean
}

export function RadioRow({ name, label, hint, checked, onChoose, disabled }: RadioRowProps) {
  return (
    <label className="check">
      <input type="radio" name={name} checked={checked} disabled={disabled} onChange={onChoose} />
      <span className="text">
        {label}
        {hint && <span className="help">{hint}</span>}
      </span>
    </label>
  )
}
