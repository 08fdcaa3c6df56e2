import { cutText } from '#model/base/text.ts'

/** A name as files can bear it: with the letters of any script, and `gap` for whatever stands between them. */
export function fileNameText(name: string, gap: '-' | '_'): string {
  return cutText(name.normalize('NFC').replace(/[^\p{L}\p{M}\p{N}_-]+/gu, gap), 80)
}

/** The day on the calendar of whoever reads it, as "2026-12-28". */
export function isoDay(time = Date.now()): string {
  const date = new Date(time)
  const two = (part: number) => String(part).padStart(2, '0')
  return `${date.getFullYear()}-${two(date.getMonth() + 1)}-${two(date.getDate())}`
}
