/*
 * Draws choices as chips that can be pressed, singly or as a named group. Neither component holds
 * state: a press calls back, and a chip looks pressed once the parent passes the new value down.
 */
import type { ReactNode } from 'react'
import type { ChoiceOption } from './option.ts'

interface ChipButtonProps {
  pressed: boolean
  onClick: () => void
  children: ReactNode
}

export function ChipButton({ pressed, onClick, children }: ChipButtonProps) {
  return (
    <button type="button" className="chip" aria-pressed={pressed} onClick={onClick}>
      {children}
    </button>
  )
}

interface ChipGroupProps<Value extends string | number> {
  label: string
  /**
   * When undefined, or a value that no option has, no chip is pressed.
   */
  value: Value | undefined
  options: readonly ChoiceOption<Value>[]
  /**
   * Also called when the chosen chip is pressed again, with the same value; nothing is unchosen by
   * that.
   */
  onChange: (value: Value) => void
}

/** One of a few choices, all in sight. */
export function ChipGroup<Value extends string | number>({ label, value, options, onChange }: ChipGroupProps<Value>) {
  return (
    <fieldset className="field">
      <legend className="label">{label}</legend>
      <div role="group" aria-label={label} className="flex flex-wrap gap-2">
        {options.map((option) => (
          <ChipButton
            key={String(option.value)}
            pressed={option.value === value}
            onClick={() => onChange(option.value)}
          >
            {option.label}
          </ChipButton>
        ))}
      </div>
    </fieldset>
  )
}
