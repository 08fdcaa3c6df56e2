/*
 * Draws a ring of map actions as a menu around a point, and turns taps and keys into a pick or a
 * close. One index ties it together: entry, slice shape, button place, highlighted slice and the
 * number handed back all count along the same array, so geometry and entries have to match. The
 * component keeps no choice of its own; the highlight comes from a store that its owner writes,
 * and picking and closing go back through callbacks.
 */
import { X } from 'lucide-react'
import { clsx } from 'clsx'
import { type KeyboardEvent, useEffect, useEffectEvent, useLayoutEffect, useRef } from 'react'
import { type Store, useStored } from '#platform/store.ts'
import { registerBackLayer } from '#shell/back/back-layers.ts'
import type { ScreenPoint } from '../camera/camera.ts'
import { type ActionEntry, isIdle } from './action-menu.ts'
import { sliceCentre, slicePath, type WheelGeometry, wheelHit } from './wheel-geometry.ts'
import './actions.css'

interface ActionWheelProps {
  wheel: WheelGeometry
  entries: readonly ActionEntry[]
  /** The slice under the finger that opened the wheel. */
  hot: Store<number | undefined>
  label: string
  /** What the hub says: whose wheel it is. */
  hub: string
  pick: (slice: number) => void
  onClose: () => void
}

/** What is done most at a spot, around the finger that rests there. */
export function ActionWheel({ wheel, entries, hot, label, hub, pick, onClose }: ActionWheelProps) {
  const ring = useRef<HTMLDivElement>(null)
  const hotSlice = useStored(hot)
  // Reads the latest callback on each call, so the back layer is registered once on mount and
  // still never closes through an outdated one.
  const close = useEffectEvent(onClose)
  useEffect(() => registerBackLayer({ element: () => ring.current, close: () => close() }), [])
  // Arrow keys go on from here to the first slice.
  useLayoutEffect(() => ring.current?.focus({ preventScroll: true }), [entries.length])

  const press = (event: KeyboardEvent) => {
    const steps: Partial<Record<string, number>> = { ArrowRight: 1, ArrowDown: 1, ArrowLeft: -1, ArrowUp: -1 }
    const step = steps[event.key]
    // Other keys pass through untouched, so Enter, Space and Tab keep working on the focused
    // button.
    if (event.key !== 'Escape' && step === undefined) return
    event.preventDefault()
    event.stopPropagation()
    if (step === undefined) return onClose()
    // Idle entries are disabled and the close button has no slice mark, so the arrows skip both.
    const buttons = Array.from(ring.current?.querySelectorAll<HTMLElement>('[data-slice]:not(:disabled)') ?? [])
    const at = buttons.findIndex((button) => button === document.activeElement)
    // Adding the length keeps a step back from going below zero: with six buttons, left from 0
    // gives (0 - 1 + 6) % 6 = 5, and right from 5 gives 0. While the ring itself has focus the
    // index is -1, so a step forward lands on 0. With no button left the remainder is NaN and
    // nothing is focused.
    return buttons.at((at + step + buttons.length) % buttons.length)?.focus()
  }
  const tap = ({ clientX: x, clientY: y }: { clientX: number; clientY: number }) => {
    const slice = wheelHit(wheel, { x, y })
    // A hit on a slice does nothing here, since the buttons do the picking.
    if (slice === 'outside') onClose()
  }
  const { radius, inner, anchor } = wheel
  // Compared with undefined because slice 0 is a valid one.
  const named = hotSlice === undefined ? undefined : entries[hotSlice]
  return (
    // oxlint-disable-next-line jsx-a11y/no-static-element-interactions, jsx-a11y/click-events-have-key-events -- Escape closes it, too
    <div className="map-wheel" onClick={tap} onContextMenu={(event) => event.preventDefault()}>
      <div
        ref={ring}
        style={{ left: wheel.x, top: wheel.y }}
        onKeyDown={press}
        role="menu"
        tabIndex={-1}
        aria-label={label}
      >
        <svg aria-hidden viewBox="-140 -140 280 280">
          <circle r={radius + 6} className="map-wheel-under" />
          {anchor && <Tie to={{ x: anchor.x - wheel.x, y: anchor.y - wheel.y }} />}
          {entries.map((entry, slice) => (
            <path
              key={entry.id}
              d={slicePath(wheel, slice)}
              className={clsx('map-wheel-slice', slice === hotSlice && 'is-hot')}
            />
          ))}
          <circle r={inner - 4} className="map-wheel-hub" />
        </svg>
        {entries.map((entry, slice) => {
          // Without a short name the label is shown less its ellipsis, "Move…" as "Move", while
          // the full label is still announced.
          const { id, icon: Icon, label: name, short = name.replace('…', ''), submenu } = entry
          const { x, y } = sliceCentre(wheel, slice)
          return (
            <button
              key={id}
              type="button"
              role="menuitem"
              data-slice={id}
              className={clsx(slice === hotSlice && 'is-hot')}
              style={{ left: x, top: y }}
              aria-label={name}
              aria-haspopup={submenu && 'menu'}
              disabled={isIdle(entry)}
              onClick={(event) => {
                // Otherwise the same click would bubble to the backdrop and be measured there
                // after the pick.
                event.stopPropagation()
                pick(slice)
              }}
            >
              <Icon className="ico" aria-hidden />
              {short}
            </button>
          )
        })}
        <button
          type="button"
          role="menuitem"
          className="map-wheel-close"
          aria-label={`Close ${label.toLowerCase()}`}
          onClick={onClose}
        >
          {hub || <X className="ico" aria-hidden />}
        </button>
        {named && (
          <p aria-hidden className="map-wheel-pill" data-tone="paper" style={{ bottom: radius + 20 }}>
            <strong>{named.label.replace('…', '')}</strong>
            {[named.hint, named.note].filter(Boolean).map((more) => ` · ${more}`)}
          </p>
        )}
      </div>
    </div>
  )
}

/** Leads back to the finger, when the wheel had to move away from it. */
function Tie({ to: { x, y } }: { to: ScreenPoint }) {
  // The line has no start point, so it begins at 0,0, the wheel's centre; the target is therefore
  // an offset: an anchor at 30 with the wheel at 80 gives -50.
  return (
    <>
      <line x2={x} y2={y} className="map-wheel-tie" />
      <circle cx={x} cy={y} r={5} className="map-wheel-spot" />
    </>
  )
}
