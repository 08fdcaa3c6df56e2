import type { ReactNode } from 'react'

interface SwitchRowProps {
  checked: boolean
  onChange: (checked: boolean) => void
  label: string
  hint?: ReactNode
}

export function SwitchRow({ checked, onChange, label, hint }: SwitchRowProps) {
  return (
    <div className="switch-row">
      <div>
        <p className="font-semibold">{label}</p>
        {hint && <p className="small hint">{hint}</p>}
      </div>
      <button
        type="button"
        role="switch"
        className="switch"
        aria-checked={checked}
        aria-label={label}
        onClick={() => onChange(!checked)}
      />
    </div>
  )
}
