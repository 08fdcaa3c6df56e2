import { campaignNow } from '#storage/state/room-link.ts'

/** How long ago something was, in a word: "now", "5m", "3h", "2d". */
export function relativeAge(at: number, now = campaignNow()): string {
  const minutes = Math.max(0, Math.round((now - at) / 60_000))
  if (minutes < 1) return 'now'
  if (minutes < 60) return `${minutes}m`
  const hours = Math.round(minutes / 60)
  return hours < 24 ? `${hours}h` : `${Math.round(hours / 24)}d`
}
