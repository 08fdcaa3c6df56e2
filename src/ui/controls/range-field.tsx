interface RangeFieldProps {
  label: string
  min: number
  max: number
  step: number
  value: number
  onChange: (value: number) => void
  /** The user let go: the time to save. It may come twice with the same number. */
  onCommit?: (value: number) => void
  /** The value as it reads. */
  display: string
}

export function RangeField({ label, min, max, step, value, onChange, onCommit, display }: RangeFieldProps) {
  const commit = ({ currentTarget }: { currentTarget: HTMLInputElement }) => onCommit?.(Number(currentTarget.value))
  return (
    <label className="field">
      <span className="flex justify-between gap-4 text-sm">
        <span className="font-semibold">{label}</span>
        <span className="figure hint">{display}</span>
      </span>
      <input
        type="range"
        className="range"
        min={min}
        max={max}
        step={step}
        value={value}
        aria-valuetext={display}
        onChange={({ currentTarget }) => onChange(Number(currentTarget.value))}
        onPointerUp={commit}
        onBlur={commit}
        onKeyUp={commit}
      />
    </label>
  )
}
