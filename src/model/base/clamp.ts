/** Keeps a number within its range; what isn't a finite number gives the fallback. */
export function clamp(value: number, least: number, most: number, fallback = least): number {
  return Number.isFinite(value) ? Math.min(most, Math.max(least, value)) : fallback
}
