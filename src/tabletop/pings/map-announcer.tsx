/*
 * Puts news of the map into a polite live region for screen readers. One effect compares the
 * current moment and pings with what two refs remember, joins the new sentences and updates the
 * refs. Refs serve here because remembering must not cause another render.
 */
import { useEffect, useMemo, useRef, useState } from 'react'
import { useSeat } from '#ledger/use-ledger.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { MapRecord } from '#model/records/world/map-record.ts'
import { useStored } from '#platform/store.ts'
import { describePing, labelledMapPoints, mapChangeAnnouncements, type MapMoment, mapMoment } from './announcements.ts'
import type { MapPings } from './map-pings.ts'

interface MapAnnouncerProps {
  map: MapRecord
  table: CampaignTable
  pings: Pick<MapPings, 'shown'>
}

const mostRemembered = 200

/** Reads out what happens on the map. */
export function MapAnnouncer({ map, table, pings }: MapAnnouncerProps) {
  const shown = useStored(pings.shown)
  const isDm = useSeat().role === 'dm'
  const now = useMemo(() => mapMoment(map, table, isDm), [map, table, isDm])
  const last = useRef<MapMoment>(undefined)
  const told = useRef<ReadonlySet<string>>(new Set())
  // The same words again are news, too: their number makes them another element.
  const [line, setLine] = useState({ text: '', count: 0 })
  useEffect(() => {
    const fresh = shown.filter(({ id }) => !told.current.has(id))
    const points = fresh.length > 0 ? labelledMapPoints(map) : []
    const texts = [...mapChangeAnnouncements(last.current, now), ...fresh.map((ping) => describePing(ping, points))]
    // Must follow the comparison above, or the moment would be compared with itself.
    last.current = now
    const all = [...told.current, ...fresh.map(({ id }) => id)]
    // Told ids are kept so that a ping is read once. Past the limit only the pings still shown are
    // kept: 198 told and 3 fresh make 201, so the rest are forgotten.
    told.current = new Set(all.length > mostRemembered ? shown.map(({ id }) => id) : all)
    if (texts.length > 0) setLine(({ count }) => ({ text: texts.join(' '), count: count + 1 }))
  }, [now, shown, map])
  return (
    <p className="read-aloud" aria-live="polite" aria-atomic>
      <span key={line.count}>{line.text}</span>
    </p>
  )
}
