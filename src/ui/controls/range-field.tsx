import { useEffect, useEffectEvent, useRef, useState } from 'react'
import { useScrolledPast } from './use-scrolled-past.ts'

interface RangeFieldProps {
  label: string
  min: number
  max: number
  step: number
  value: number
  onChange: (value: number) => void
  /** The user let go, or rests after some steps: the time to save. It may come twice with the same number. */
  onCommit?: (value: number) => void
  /** The value as it reads. */
  display: string
}

/** Whoever goes by keys, or by a screen reader's swipes, makes several steps: all of them make one change. */
const rest = 500

export function RangeField({ label, min, max, step, value, onChange, onCommit, display }: RangeFieldProps) {
  /** What steps have reached and nobody was told yet. */
  const [reached, setReached] = useState<number>()
  /** Between two steps, the browser has the nearest one: whoever only passes by must not choose it. */
  const isMoved = useRef(false)
  const commit = ({ currentTarget }: { currentTarget: HTMLInputElement }) => {
    if (!isMoved.current) return
    isMoved.current = false
    setReached(undefined)
    onCommit?.(Number(currentTarget.value))
  }
  const goBack = (before: number) => {
    isMoved.current = false
    onChange(before)
    // Whoever keeps what is moved can let go of it.
    onCommit?.(before)
  }
  const { isHeld, props } = useScrolledPast(value, goBack, commit)
  const commitReached = useEffectEvent(() => {
    if (reached === undefined) return
    setReached(undefined)
    onCommit?.(reached)
  })
  useEffect(() => {
    const timer = setTimeout(commitReached, rest)
    return () => clearTimeout(timer)
  }, [reached])
  // The screen may go before the pause is over.
  useEffect(() => () => commitReached(), [])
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
        onChange={({ currentTarget }) => {
          const next = Number(currentTarget.value)
          isMoved.current = true
          onChange(next)
          if (!isHeld.current) setReached(next)
        }}
        {...props}
        onBlur={commit}
      />
    </label>
  )
}
