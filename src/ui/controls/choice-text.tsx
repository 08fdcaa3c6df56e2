import { type ReactNode, useId } from 'react'

/** All that stands in a `<label>` would be the name of its box. With help, the label alone is, and the help is read after it. */
export function useChoiceNames(hint: ReactNode, ownName?: string) {
  const id = useId()
  const names = hint
    ? { ...(ownName === undefined && { 'aria-labelledby': `${id}label` }), 'aria-describedby': `${id}hint` }
    : {}
  return { id, names }
}

interface ChoiceTextProps {
  id: string
  label: ReactNode
  hint: ReactNode
}

export function ChoiceText({ id, label, hint }: ChoiceTextProps) {
  return (
    <span className="checkbox-text">
      {hint ? <span id={`${id}label`}>{label}</span> : label}
      {hint && (
        <span id={`${id}hint`} className="checkbox-hint">
          {hint}
        </span>
      )}
    </span>
  )
}
