/*
 * Turns pointer, double click and keys into a new share for the left pane, and hands it to the
 * owner through onChange. The ratio itself isn't kept here: it comes back as a prop. A drag starts
 * with take, which measures once, and runs through move until the pointer is released or
 * cancelled.
 */
import { type PointerEvent, useRef } from 'react'
import { clampPaneRatio, keyPaneRatio, snapPaneRatio } from './pane-ratio.ts'

interface PaneDividerProps {
  ratio: number
  /** What the two panes share; 0 before it has been measured. */
  width: number
  /**
   * While a drag goes on, commit is false; release, cancel, double click and keys send true.
   */
  onChange: (ratio: number, commit: boolean) => void
}

/** Moves the width from one pane to the other. */
export function PaneDivider({ ratio, width, onChange }: PaneDividerProps) {
  /** Where the panes begin and what they share, while a pointer holds the divider. */
  const held = useRef<{ left: number; width: number } | null>(null)
  const percent = (part: number) => Math.round(part * 100)
  const now = percent(ratio)
  const take = (event: PointerEvent<HTMLElement>) => {
    const workspace = event.currentTarget.parentElement
    if (event.button !== 0 || !workspace) return
    event.preventDefault()
    // The pointer soon leaves so thin an element; captured, its moves still arrive here.
    event.currentTarget.setPointerCapture(event.pointerId)
    const { left, width: whole } = workspace.getBoundingClientRect()
    held.current = { left, width: width || whole }
  }
  const move = (event: PointerEvent, commit: boolean) => {
    if (!held.current) return
    // With the panes beginning at 200 and 1000 wide, a pointer at 650 gives 0.45.
    const raw = (event.clientX - held.current.left) / held.current.width
    // Clamped last, so that snapping can't lead beyond the limits.
    onChange(clampPaneRatio(snapPaneRatio(raw), held.current.width), commit)
  }
  return (
    <div
      role="separator"
      // oxlint-disable-next-line jsx-a11y/no-noninteractive-tabindex -- a separator that moves is a control
      tabIndex={0}
      className="pane-divider"
      aria-orientation="vertical"
      aria-label="Resize panes. Use arrow keys to move the divider."
      aria-valuemin={percent(clampPaneRatio(0, width))}
      aria-valuemax={percent(clampPaneRatio(1, width))}
      aria-valuenow={now}
      aria-valuetext={`Left pane ${now}%, right pane ${100 - now}%`}
      onPointerDown={take}
      onPointerMove={(event) => move(event, false)}
      onPointerUp={(event) => {
        // Must come before held is emptied, or move would return without committing.
        move(event, true)
        held.current = null
      }}
      onPointerCancel={() => {
        // Commits the ratio last passed in, as a cancelled pointer's position isn't used.
        if (held.current) onChange(ratio, true)
        held.current = null
      }}
      onDoubleClick={() => onChange(0.5, true)}
      onKeyDown={(event) => {
        const next = keyPaneRatio(ratio, event.key, event.shiftKey, width)
        // Keys without a meaning for the divider keep their usual effect.
        if (next === undefined) return
        event.preventDefault()
        onChange(next, true)
      }}
    >
      <span aria-hidden />
    </div>
  )
}
