import { useEffect, useState } from 'react'
import { anybodysKey, keepValue, readValue } from '#platform/device-values.ts'

const keptUnder = 'velto.banner.seen.v1:'

/** All shops count as one place, and so do all books. */
export function placeOfPath(path: string): string {
  if (path.startsWith('/shop/')) return '/shop'
  if (path.startsWith('/book/')) return '/book'
  return path.replace(/\/+$/, '') || '/'
}

/**
 * Whether the scenery of a place was shown on this device before. The answer holds until the user goes elsewhere: what
 * they look at doesn't shrink under their hands.
 */
export function useSeenBefore(place: string | undefined): boolean {
  const [visit, setVisit] = useState({ place: '', seen: false })
  if (place !== undefined && visit.place !== place) {
    setVisit({ place, seen: readValue(anybodysKey(keptUnder + place)) === '1' })
  }
  useEffect(() => {
    if (place !== undefined) keepValue(anybodysKey(keptUnder + place), '1')
  }, [place])
  return visit.seen
}
