/*
 * Shows a row of buttons of which the one matching the caller's value is pressed. Options given as
 * a record are first turned into a list, so that clicks and keys work on the same order. A click
 * or a handled key reports a value, and the caller has to pass it back before the row changes.
 */
import type { KeyboardEvent, ReactNode } from 'react'
import { type ChoiceOption, isList } from './option.ts'

interface SegmentedControlProps<Value extends string | number> {
  value: Value
  onChange: (value: Value) => void
  /** In their order, or the labels by their values. */
  options: readonly ChoiceOption<Value>[] | Readonly<Record<Value & string, ReactNode>>
  label: string
  disabled?: boolean
}

/** Two or three views of the same thing; arrow keys go round. */
export function SegmentedControl<Value extends string | number>(props: SegmentedControlProps<Value>) {
  const { value, onChange, label, disabled } = props
  // Keys come back as text, and those that look like whole numbers come first, whatever order they
  // were written in.
  const options: readonly ChoiceOption<Value>[] = isList(props.options)
    ? props.options
    : Object.entries<ReactNode>(props.options).map(([key, text]) => ({ value: key as Value, label: text }))
  const move = (event: KeyboardEvent<HTMLElement>, index: number) => {
    const next = placeAfter(event.key, index, options.length)
    const option = next === undefined ? undefined : options[next]
    if (next === undefined || !option) return
    event.preventDefault()
    onChange(option.value)
    // Finds the button by its place, so the group may hold nothing but the options' buttons.
    const button = event.currentTarget.parentElement?.children[next]
    if (button instanceof HTMLElement) button.focus()
  }
  return (
    <div className="seg" role="group" aria-label={label}>
      {options.map((option, index) => (
        <button
          key={String(option.value)}
          type="button"
          aria-pressed={option.value === value}
          disabled={disabled}
          onClick={() => onChange(option.value)}
          onKeyDown={(event) => move(event, index)}
        >
          {option.label}
        </button>
      ))}
    </div>
  )
}

function placeAfter(key: string, index: number, count: number): number | undefined {
  if (key === 'Home') return 0
  if (key === 'End') return count - 1
  if (key === 'ArrowRight' || key === 'ArrowDown') return (index + 1) % count
  // Adding the count avoids a negative place: of 3, left from 0 gives (0 + 3 - 1) % 3 = 2.
  if (key === 'ArrowLeft' || key === 'ArrowUp') return (index + count - 1) % count
  return undefined
}
