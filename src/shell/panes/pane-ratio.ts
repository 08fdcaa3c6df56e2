import { clamp } from '#model/base/clamp.ts'

/** What a pane needs to be of use. */
const leastPaneWidth = 380

/** The smallest part of the width that a pane may have; where both can't have enough, they share evenly. */
function minPaneRatio(width: number): number {
  return Number.isFinite(width) && width > 0 ? Math.min(0.5, leastPaneWidth / width) : 0.25
}

export function clampPaneRatio(ratio: number, width: number): number {
  const least = minPaneRatio(width)
  return Math.round(clamp(Number.isFinite(ratio) ? ratio : 0.5, least, 1 - least) * 1000) / 1000
}

/** Catches the usual divisions while dragging. */
export function snapPaneRatio(ratio: number): number {
  return [0.4, 0.5, 0.6].find((point) => Math.abs(ratio - point) <= 0.015) ?? ratio
}

/** Where a key moves the divider; undefined for a key that doesn't. */
export function keyPaneRatio(ratio: number, key: string, shift: boolean, width: number): number | undefined {
  const step = shift ? 0.01 : 0.05
  const moved = (by: number) => clampPaneRatio(Math.round((clampPaneRatio(ratio, width) + by) * 100) / 100, width)
  switch (key) {
    case 'ArrowLeft':
    case 'ArrowDown':
      return moved(-step)
    case 'ArrowRight':
    case 'ArrowUp':
      return moved(step)
    case 'Home':
      return clampPaneRatio(0, width)
    case 'End':
      return clampPaneRatio(1, width)
    case 'Enter':
      return 0.5
    default:
      return undefined
  }
}
