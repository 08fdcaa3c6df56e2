/*
 * Draws a labelled row whose state stays with its caller: `checked` comes in, and a press hands
 * the opposite to `onChange`. Only the label names the switch; the hint is tied to it as a
 * description, and the tag is in neither.
 */
import { type ReactNode, useId } from 'react'
import { Badge } from './badge.tsx'

interface SwitchRowProps {
  checked: boolean
  onChange: (checked: boolean) => void
  label: ReactNode
  /** Stands behind the label, in a word. */
  tag?: string
  hint?: ReactNode
  disabled?: boolean
}

/** A switch with its words: pressing them turns it, too. */
export function SwitchRow({ checked, onChange, label, tag, hint, disabled }: SwitchRowProps) {
  // Each row needs an id of its own, or one switch would be read with another's label.
  const id = useId()
  return (
    <label className="switch-row">
      <span>
        <span className="font-semibold">
          <span id={id}>{label}</span> {tag && <Badge tone="strong">{tag}</Badge>}
        </span>
        {hint && (
          <span id={`${id}hint`} className="small hint block">
            {hint}
          </span>
        )}
      </span>
      <button
        type="button"
        role="switch"
        className="switch"
        aria-checked={checked}
        aria-labelledby={id}
        aria-describedby={hint ? `${id}hint` : undefined}
        disabled={disabled}
        onClick={() => onChange(!checked)}
      />
    </label>
  )
}
