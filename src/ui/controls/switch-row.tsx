import type { ReactNode } from 'react'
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

export function SwitchRow({ checked, onChange, label, tag, hint, disabled }: SwitchRowProps) {
  return (
    <div className="switch-row">
      <div>
        <p className="font-semibold">
          {label} {tag && <Badge tone="strong">{tag}</Badge>}
        </p>
        {hint && <p className="small hint">{hint}</p>}
      </div>
      <button
        type="button"
        role="switch"
        className="switch"
        aria-checked={checked}
        aria-label={label}
        disabled={disabled}
        onClick={() => onChange(!checked)}
      />
    </div>
  )
}
