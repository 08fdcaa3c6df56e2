/*
 * Draws the pings of a map, the field that picks their colour and the notices around them. The
 * components share one pings object and subscribe to its stores, so a colour written by the field
 * also changes the hint in `PingLines`. Sending and expiry lie outside this code: a ping is drawn
 * for as long as `shown` holds it.
 */
import type { CSSProperties } from 'react'
import { useStored } from '#platform/store.ts'
import { ErrorLine } from '#ui/messages/error-line.tsx'
import { SelectField } from '#ui/controls/select.tsx'
import { useRoomLink } from '#ledger/use-ledger.ts'
import { useIsPlayPaused } from '#ledger/use-room-state.ts'
import { Standing } from '../camera/map-layers.tsx'
import type { MapPings } from './map-pings.ts'
import { pingChoices, pingName, pingShapes } from './ping-shapes.ts'
import './pings.css'

/** What somebody points at, for a few seconds. Stands inside a `StandingLayer`. */
export function PingLayer({ pings }: { pings: Pick<MapPings, 'shown'> }) {
  // The colour alone decides the look: red gives a circle, and the label "red circle map ping" for
  // whoever can't see it.
  return useStored(pings.shown).map((ping) => {
    const { fill, path } = pingShapes[ping.color]
    return (
      <Standing
        key={ping.id}
        at={ping}
        className="map-ping"
        role="img"
        aria-label={`${pingName(ping.color).toLowerCase()} map ping`}
        style={{ '--ping': fill } as CSSProperties}
      >
        <svg viewBox="0 0 24 24" aria-hidden>
          <path d={path} />
        </svg>
      </Standing>
    )
  })
}

/** Which colour the next ping has; wherever it is chosen, it is the same. */
export function PingColorField({ pings, name }: { pings: Pick<MapPings, 'color'>; name?: string }) {
  // The store's own `write` takes the change, so there is no local copy that could drift from it.
  const color = useStored(pings.color)
  return (
    <SelectField
      label="Ping color"
      options={pingChoices}
      value={color}
      aria-label={name}
      onChange={pings.color.write}
    />
  )
}

/** Who will see the next ping, and why the last one couldn't be sent. */
export function PingLines({ pings, isPinging }: { pings: MapPings; isPinging: boolean }) {
  const { joined } = useRoomLink()
  // A pause outranks the room link: while paused, the line asks to resume play, joined or not.
  const isPaused = useIsPlayPaused()
  const color = useStored(pings.color)
  // The fault is drawn outside the `isPinging` check, so it can still be read once pinging has
  // ended.
  const fault = useStored(pings.fault)
  return (
    <>
      {isPinging && (
        <p role="status" className="map-notice map-ping-line">
          {isPaused
            ? 'Resume play to share map pings.'
            : `Tap the map to ping in ${color} (${pingShapes[color].shape}). ${
                joined
                  ? 'Everyone viewing this map in the room will see it for five seconds.'
                  : 'Offline preview; join a room to share pings.'
              }`}
        </p>
      )}
      <ErrorLine>{fault}</ErrorLine>
    </>
  )
}
