import { keepValue } from '#platform/device-values.ts'
import { createListeners } from '#platform/listeners.ts'
import { consumeNavigationResume } from '#platform/navigation-resume.ts'

/** Read by the Desk, which leaves people more time when they have just come in. */
const markerKey = 'velto.dawn.v1'

const listeners = createListeners()
/** Whether this page load has been through the opening screen; one that the application itself made needs none. */
let passed = consumeNavigationResume(window.location.pathname)

export const subscribeOpening = listeners.subscribe

export function isOpeningPassed(): boolean {
  return passed
}

export function passOpening(): void {
  passed = true
  keepValue(markerKey, '1', 'sessionStorage')
  listeners.notify()
}
