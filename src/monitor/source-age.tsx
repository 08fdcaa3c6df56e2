/*
 * Tells how long ago a reading was checked, and marks it stale once it is more than six minutes
 * old.
 */
import { monitorMinutesAgo } from './monitor-text.ts'

interface SourceAgeProps {
  reading: { checkedAt?: number | undefined }
  now: number
}

const freshFor = 360_000

export function SourceAge({ reading: { checkedAt }, now }: SourceAgeProps) {
  // A missing or zero time draws nothing, rather than an age counted from 1970.
  if (!checkedAt) return null
  return (
    <>
      Checked {monitorMinutesAgo(checkedAt, now)}
      {now - checkedAt > freshFor && ' · stale'}
    </>
  )
}
