import { useEffect, useState } from 'react'
import { randomId } from '#contract/cryptography.ts'
import {
  type MapPing,
  mapPingSchema,
  type MapSignals,
  type PingColor,
  pingMs,
  type SentPing,
} from '#contract/maps/map-ping.ts'
import { failureText } from '#platform/failure-text.ts'
import { useRoomLink } from '#ledger/use-ledger.ts'
import type { MapPoint } from '#model/records/world/map-point.ts'
import { createSharedPoller } from '#platform/poller.ts'
import { createStore, type Store } from '#platform/store.ts'
import { loadMapNews } from '#rooms/resume-room.ts'

/** The pings on the map that is shown. They come and go beside everything else: only what shows them listens. */
export interface MapPings {
  shown: Store<readonly MapPing[]>
  /** Why the last one couldn't be sent. */
  fault: Store<string>
  color: Store<PingColor>
  send: (point: MapPoint) => void
  /** Begins with another map or room; gives the way to stop. */
  follow: (mapId: string, isShared: boolean) => () => void
}

type Ask = (mapId: string, ping?: SentPing) => Promise<MapSignals>

const askRoom: Ask = async (mapId, ping) => (await loadMapNews()).requestMapSignals(mapId, ping)

const none: readonly MapPing[] = []
const mostAlone = 20
/** After a ping, others may follow soon. */
const livelyMs = 10_000

export function createMapPings(ask: Ask = askRoom): MapPings {
  const shown = createStore(none)
  const fault = createStore('')
  const color = createStore<PingColor>('blue')
  let followed: { mapId: string; isShared: boolean } | undefined
  let lastPing = -Infinity
  let asked = 0
  let answered = 0
  let timer: ReturnType<typeof setTimeout> | undefined

  const show = (pings: readonly MapPing[]) => {
    clearTimeout(timer)
    const now = performance.now()
    const current = pings.filter(({ expiresAt }) => expiresAt > now)
    if (current.length > 0 || shown.read().length > 0) shown.write(current)
    if (current.length === 0) return
    const next = Math.min(...current.map(({ expiresAt }) => expiresAt))
    timer = setTimeout(() => show(shown.read()), next - now)
  }

  /** Asks the room, and shows what it tells unless a later answer came first. */
  const hear = async (ping?: SentPing): Promise<void> => {
    const scope = followed
    if (!scope) return
    asked += 1
    const turn = asked
    const { pings, serverNow } = await ask(scope.mapId, ping)
    if (scope !== followed || turn < answered) return
    answered = turn
    const now = performance.now()
    const heard = pings.flatMap((each) => {
      const { success, data } = mapPingSchema.safeParse(each)
      if (!success || data.mapId !== scope.mapId) return []
      // By the time that this page has been open.
      return { ...data, expiresAt: now + Math.min(pingMs, data.expiresAt - serverNow) }
    })
    if (heard.length > 0) lastPing = now
    show(heard)
  }

  return {
    shown,
    fault,
    color,
    send(point) {
      const scope = followed
      if (!scope) return
      const now = performance.now()
      const ping = { id: randomId(), mapId: scope.mapId, x: point.x, y: point.y, color: color.read() }
      lastPing = now
      fault.write('')
      if (scope.isShared)
        hear(ping).catch((error: unknown) => {
          if (scope === followed) fault.write(failureText(error, 'The ping could not be sent.'))
        })
      else {
        const own = { ...ping, seatId: 'device', createdAt: Date.now(), expiresAt: now + pingMs }
        show([...shown.read(), own].slice(-mostAlone))
      }
    },
    follow(mapId, isShared) {
      followed = { mapId, isShared }
      fault.write('')
      const stop = isShared
        ? createSharedPoller(() => hear()).subscribe(mapId, {
            get intervalMs() {
              return performance.now() - lastPing < livelyMs ? 1000 : 3000
            },
            wanted: () => document.visibilityState !== 'hidden' && navigator.onLine !== false,
            onResult() {},
            // The next one makes up for it.
            onError() {},
          })
        : undefined
      return () => {
        stop?.()
        followed = undefined
        show(none)
      }
    },
  }
}

export function useMapPings(mapId: string): MapPings {
  const { joined, code, seatId } = useRoomLink()
  const [pings] = useState(() => createMapPings())
  // A seat in another room begins anew.
  useEffect(() => pings.follow(mapId, joined), [pings, mapId, joined, code, seatId])
  return pings
}
