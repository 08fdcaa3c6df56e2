import type { CSSProperties, SyntheticEvent } from 'react'
import { useScrolledPast } from '#ui/controls/use-scrolled-past.ts'

interface LevelFieldProps {
  label: string
  /** From 0 to 1. */
  level: number
  /** Hears every step. */
  onMove: (level: number) => void
  /** The user let go. It may come twice with the same level. */
  onSettle?: (level: number) => void
}

/** A volume in whole percentages, which stand in its name. */
export function LevelField({ label, level, onMove, onSettle }: LevelFieldProps) {
  const percent = Math.round(level * 100)
  const settle = ({ currentTarget }: SyntheticEvent<HTMLInputElement>) => onSettle?.(Number(currentTarget.value) / 100)
  return (
    <label className="music-level" style={{ '--at': `${percent}%` } as CSSProperties}>
      {label} · {percent}%
      <input
        type="range"
        className="range"
        min={0}
        max={100}
        value={percent}
        onChange={({ currentTarget }) => onMove(Number(currentTarget.value) / 100)}
        {...useScrolledPast(level, onMove, settle).props}
        onKeyUp={settle}
        onBlur={settle}
      />
    </label>
  )
}
