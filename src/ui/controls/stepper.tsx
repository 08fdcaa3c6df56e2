import { Minus, Plus } from 'lucide-react'
import { NumberInput } from './number-input.tsx'

interface StepperProps {
  value: number
  onChange: (value: number) => void
  /** What the buttons are called, read aloud. */
  less: string
  more: string
  /** Names what may be many: nobody presses thirty times, so the number can be typed, too. */
  label?: string
  /** Stands behind the number. */
  unit?: string
  min?: number
  max: number
}

/** A small number, with one less and one more beside it. */
export function Stepper({ value, onChange, less, more, label, unit, min = 0, max }: StepperProps) {
  return (
    <span className="stepper">
      <button type="button" aria-label={less} disabled={value <= min} onClick={() => onChange(value - 1)}>
        <Minus className="ico" aria-hidden />
      </button>
      {label && <NumberInput aria-label={label} min={min} max={max} value={value} onChange={onChange} />}
      <output className={label && 'read-aloud'}>{unit ? `${value} ${unit}` : value}</output>
      <button type="button" aria-label={more} disabled={value >= max} onClick={() => onChange(value + 1)}>
        <Plus className="ico" aria-hidden />
      </button>
    </span>
  )
}
