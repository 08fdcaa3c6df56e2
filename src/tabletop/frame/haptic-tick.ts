import { hapticsPlugin } from '#platform/phone-bridge.ts'

/** One light tap under the finger, for whoever hasn't asked for calm. */
export function hapticTick(): void {
  if (typeof window === 'undefined' || window.matchMedia('(prefers-reduced-motion: reduce)').matches) return
  const vibrate = () => {
    try {
      navigator.vibrate?.(10)
    } catch {
      // Some browsers have no such thing, or keep it from this page.
    }
  }
  const haptics = hapticsPlugin()
  if (haptics) haptics.impact({ style: 'LIGHT' }).catch(vibrate)
  else vibrate()
}
