import type { AnyRouter } from '@tanstack/react-router'
import { whileStill } from '#ui/while-still.ts'

/**
 * Back leads to where somebody was on a page. The router goes there once, and a page that still asks the server for what it
 * shows is too short for that: this goes on there as soon as it is long enough.
 */
export function returnToPlace(router: AnyRouter): void {
  /** By the step of the history. */
  const places = new Map<string | undefined, number>()
  let returning: ReturnType<typeof whileStill> | undefined
  router.subscribe('onBeforeLoad', ({ fromLocation }) => {
    returning?.stop()
    if (fromLocation) places.set(fromLocation.state.__TSR_key, window.scrollY)
  })
  router.subscribe('onRendered', ({ fromLocation, toLocation, pathChanged }) => {
    const { hash, state } = toLocation
    const key = state.__TSR_key
    const top = places.get(key)
    places.delete(key)
    if (!top) {
      // Where a link's place isn't there yet, the router would leave the new page as far down as the last one was.
      const isMissing = hash !== '' && !document.getElementById(hash)
      if (fromLocation && pathChanged && isMissing) window.scrollTo({ top: 0, behavior: 'instant' })
      return
    }
    const { stop } = whileStill(() => {
      window.scrollTo({ top, behavior: 'instant' })
      if (Math.abs(window.scrollY - top) < 1) stop()
    })
    // It may never be as long again.
    setTimeout(stop, 30_000)
    returning = { stop }
  })
}
