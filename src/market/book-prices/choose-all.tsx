import type { Find } from './use-finds.ts'

interface ChooseAllProps {
  /** What is chosen from, as it is read out. */
  label: string
  finds: readonly (Find & { conflict?: boolean })[]
  onChange: (id: string, fields: { on: boolean }) => void
}

/** One tick for a long list, whose DM may want three of two hundred. What contradicts itself is chosen one by one. */
export function ChooseAll({ label, finds, onChange }: ChooseAllProps) {
  if (finds.length < 2) return null
  const chosen = finds.filter(({ on }) => on).length
  const hasAll = chosen > 0 && finds.every(({ on, conflict }) => on || conflict)
  const choose = (all: boolean) => {
    for (const { id, on, conflict } of finds) if (on !== all && !(all && conflict)) onChange(id, { on: all })
  }
  return (
    <label className="checkbox-row">
      <input
        type="checkbox"
        className="checkbox-box"
        aria-label={`Select all: ${label}`}
        ref={(box) => {
          if (box) box.indeterminate = chosen > 0 && !hasAll
        }}
        checked={hasAll}
        onChange={({ currentTarget }) => choose(currentTarget.checked)}
      />
      <span className="checkbox-text small">
        Select all
        <span className="checkbox-hint figure" aria-live="polite">
          {chosen} of {finds.length} selected
        </span>
      </span>
    </label>
  )
}
