import { Minus, Plus } from 'lucide-react'

interface StepperProps {
  value: number
  onChange: (value: number) => void
  /** What the buttons are called, read aloud. */
  less: string
  more: string
  /** Stands behind the number. */
  unit?: string
  min?: number
  max: number
}

/** A small number, with one less and one more beside it. */
export function Stepper({ value, onChange, less, more, unit, min = 0, max }: StepperProps) {
  return (
    <span className="stepper">
      <button type="button" aria-label={less} disabled={value <= min} onClick={() => onChange(value - 1)}>
        <Minus className="ico" aria-hidden />
      </button>
      <output>{unit ? `${value} ${unit}` : value}</output>
      <button type="button" aria-label={more} disabled={value >= max} onClick={() => onChange(value + 1)}>
        <Plus className="ico" aria-hidden />
      </button>
    </span>
  )
}
