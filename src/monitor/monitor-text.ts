/*
 * Turns raw numbers into the short texts of the monitor, with no state and no clock of its own:
 * callers pass the present time in.
 */
import type { UsageMetric } from '#contract/accounts/monitor-snapshot.ts'

/** How the monitor writes times, spans and amounts. What nobody knows is a dash, never a nought. */

const minute = 60_000

/** Whole minutes: "13h 8m". */
export function hoursAndMinutes(minutes: number): string {
  return minutes < 60 ? `${minutes}m` : `${Math.floor(minutes / 60)}h ${minutes % 60}m`
}

export function monitorMinutesAgo(time: number, now: number): string {
  // Rounds down, so 59,999 ms are still "just now". A time ahead of `now` is held at zero.
  const minutes = Math.max(0, Math.floor((now - time) / minute))
  return minutes === 0 ? 'just now' : `${minutes} min ago`
}

export function formatMonitorTime(time: number | undefined): string {
  // Zero counts as no time too, and doesn't read as a date in 1970.
  return time ? new Date(time).toLocaleString() : 'Unavailable'
}

export function formatElapsed(ms: number): string {
  const seconds = Math.max(0, Math.floor(ms / 1000))
  return `${Math.floor(seconds / 3600)}h ${Math.floor(seconds / 60) % 60}m ${seconds % 60}s`
}

export function formatFigure(value: number | undefined): string {
  return value === undefined ? '—' : value.toLocaleString()
}

/**
 * `Number.isFinite` turns away null, undefined, NaN and both infinities.
 */
const isNumber = (value: number | null | undefined): value is number => Number.isFinite(value)

export function formatShare(percent: number | null | undefined): string {
  if (!isNumber(percent)) return '—'
  if (percent === 0) return '0%'
  if (percent < 0.01) return '<0.01%'
  // Larger shares get fewer decimals: 0.5 gives "0.50%", 5.24 gives "5.2%", 99.6 gives "100%".
  return `${percent.toFixed(percent < 1 ? 2 : percent < 10 ? 1 : 0)}%`
}

export function formatUsageAmount(value: number | null | undefined, unit: UsageMetric['unit']): string {
  if (!isNumber(value)) return '—'
  if (unit !== 'bytes') return grouped(value) + (unit === 'ms' ? ' ms' : '')
  if (value >= 1e9) return `${(value / 1e9).toFixed(value % 1e9 === 0 ? 0 : 2)} GB`
  return value >= 1e6 ? `${(value / 1e6).toFixed(1)} MB` : `${grouped(value / 1000)} kB`
}

/**
 * The locale is fixed here, whereas `formatFigure` follows the reader's.
 */
const grouped = (value: number) => Math.round(value).toLocaleString('en-US')

export function ordinal(day: number): string {
  // 11 to 13 take "th" in each hundred. Otherwise the last digit picks the ending: 22 gives "nd",
  // while 4 to 9 find nothing in the list and fall back to "th".
  const isTeen = day % 100 >= 11 && day % 100 <= 13
  return `${day}${(!isTeen && ['th', 'st', 'nd', 'rd'][day % 10]) || 'th'}`
}
