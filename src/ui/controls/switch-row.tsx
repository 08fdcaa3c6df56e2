import { type ReactNode, useId } from 'react'
import { Badge } from './badge.tsx'

interface SwitchRowProps {
  checked: boolean
  onChange: (checked: boolean) => void
  label: string
  /** Stands behind the label, in a word. */
  tag?: string
  hint?: ReactNode
  disabled?: boolean
}

/** Its words belong to the switch: pressing them turns it, too. */
export function SwitchRow({ checked, onChange, label, tag, hint, disabled }: SwitchRowProps) {
  const hintId = useId()
  return (
    <label className="switch-row">
      <span>
        <span className="font-semibold">
          {label} {tag && <Badge tone="strong">{tag}</Badge>}
        </span>
        {hint && (
          <span id={hintId} className="small hint block">
            {hint}
          </span>
        )}
      </span>
      <button
        type="button"
        role="switch"
        className="switch"
        aria-checked={checked}
        aria-label={label}
        aria-describedby={hint ? hintId : undefined}
        disabled={disabled}
        onClick={() => onChange(!checked)}
      />
    </label>
  )
}
