import { useSyncExternalStore } from 'react'
import { createListeners } from './listeners.ts'
import { networkPlugin } from './phone-bridge.ts'
import { whileFollowed } from './while-followed.ts'

const { subscribe, notify } = createListeners()
let isOnline = globalThis.navigator?.onLine ?? true

/** Whether this device has a connection, as far as it knows. */
export function getOnlineStatus(): boolean {
  return isOnline
}

function setOnline(next: boolean): void {
  if (next === isOnline) return
  isOnline = next
  notify()
}

const subscribeOnlineStatus = whileFollowed(subscribe, followDevice)

/** A page that is made before it has a device counts as online. */
export const useIsOnline = () => useSyncExternalStore(subscribeOnlineStatus, getOnlineStatus, () => true)

function followDevice(): () => void {
  const connect = () => setOnline(true)
  const disconnect = () => setOnline(false)
  window.addEventListener('online', connect)
  window.addEventListener('offline', disconnect)
  setOnline(navigator.onLine)
  const stopPhone = followPhone()
  return () => {
    window.removeEventListener('online', connect)
    window.removeEventListener('offline', disconnect)
    stopPhone()
  }
}

/** A phone knows of its network what its browser view doesn't. */
function followPhone(): () => void {
  const network = networkPlugin()
  if (!network) return () => {}
  const follow = ({ connected }: { connected: boolean }) => setOnline(connected)
  // Where the phone can't tell, the browser's own events have to do.
  network.getStatus().then(follow, () => {})
  const listening = network.addListener('networkStatusChange', follow)
  return () => void listening.then((listener) => listener.remove())
}
