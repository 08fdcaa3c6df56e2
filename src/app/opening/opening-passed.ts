import { keepValue } from '#platform/device-values.ts'
import { createListeners } from '#platform/listeners.ts'
import { consumeNavigationResume } from '#platform/navigation-resume.ts'
import { openingMarker } from '#platform/opening-marker.ts'

const listeners = createListeners()
/** Whether this page load has been through the opening screen; one that the application itself made needs none. */
let passed: boolean | undefined

export const subscribeOpening = listeners.subscribe

export function isOpeningPassed(): boolean {
  passed ??= consumeNavigationResume(window.location.pathname)
  return passed
}

export function passOpening(): void {
  passed = true
  keepValue(openingMarker, '1', 'sessionStorage')
  listeners.notify()
}
