import { useSyncExternalStore } from 'react'
import { toast } from '#platform/toasts.ts'
import { createListeners } from '#platform/listeners.ts'
import { whileFollowed } from '#platform/while-followed.ts'
import { subscribeSeat } from '#storage/device/seat.ts'
import { broadcastWorkspaceEvent, subscribeWorkspaceEvents } from '#storage/device/workspace-events.ts'
import type { DeviceGoods } from '#storage/ops/read-device-goods.ts'
import { preloadEngine } from './engine.ts'
import { failureText } from '#platform/failure-text.ts'

const { subscribe, notify } = createListeners()
let goods: DeviceGoods | undefined
let isFollowed = false
let lastReading = 0

/**
 * The catalog of goods and the names for the generators, which only this device has; undefined until they are read. They
 * are read while a screen shows them, and only then.
 */
export function useDeviceGoods(): DeviceGoods | undefined {
  return useSyncExternalStore(followGoods, () => goods)
}

/** Lets the other windows know what this one did to them, and ends when this one shows it. */
export function publishGoods(): Promise<void> {
  broadcastWorkspaceEvent()
  return readGoods()
}

const followGoods = whileFollowed(subscribe, () => {
  isFollowed = true
  // Another campaign has other goods, and a player whom the DM tries to be sees none of the DM's.
  const leaveSeat = subscribeSeat(() => {
    goods = undefined
    notify()
    void readGoods()
  })
  const leaveWindows = subscribeWorkspaceEvents(() => void readGoods())
  void readGoods()
  return () => {
    leaveSeat()
    leaveWindows()
    lastReading += 1
    goods = undefined
    isFollowed = false
  }
})

async function readGoods(): Promise<void> {
  if (!isFollowed) return
  lastReading += 1
  const reading = lastReading
  try {
    const { readDeviceGoods } = await preloadEngine()
    const read = await readDeviceGoods()
    if (reading !== lastReading) return
    goods = read
    notify()
  } catch (error) {
    if (reading === lastReading) toast.error(failureText(error, 'This view could not refresh.'))
  }
}
