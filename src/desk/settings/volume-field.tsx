/*
 * Shows a volume slider without a switch, converting between the stored fraction and whole
 * percentages.
 */
import { RangeField } from '#ui/controls/range-field.tsx'

interface VolumeFieldProps {
  label: string
  /** From 0 to 1. */
  value: number
  onChange: (value: number) => void
}

/** A volume, in whole percentages. */
export function VolumeField({ label, value, onChange }: VolumeFieldProps) {
  // 0.07 * 100 gives 7.000000000000001, so it is rounded to 7; choosing 7 returns 0.07.
  const percent = Math.round(value * 100)
  return (
    <RangeField
      label={label}
      min={0}
      max={100}
      step={1}
      value={percent}
      display={`${percent}%`}
      onChange={(chosen) => onChange(chosen / 100)}
    />
  )
}
