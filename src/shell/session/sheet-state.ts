/*
 * Holds one open flag for the module, with subscribe and read functions in the shape
 * useSyncExternalStore expects.
 */
import { createListeners } from '#platform/listeners.ts'

const { subscribe, notify } = createListeners()
let isOpen = false

export const subscribeSessionSheet = subscribe

export function isSessionSheetOpen(): boolean {
  return isOpen
}

function setOpen(next: boolean): void {
  // Set before notifying, so that listeners read the new value.
  isOpen = next
  notify()
}

export const openSessionSheet = () => setOpen(true)
export const closeSessionSheet = () => setOpen(false)
