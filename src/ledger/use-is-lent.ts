import { useSyncExternalStore } from 'react'
import { isLent, subscribeVerifiedAccount } from '#storage/device/whose.ts'

/** Whether the DM lent this device to a player, who finds nothing of the DM's account. */
export function useIsLent(): boolean {
  return useSyncExternalStore(subscribeVerifiedAccount, isLent)
}
