import { useReducer } from 'react'
import { useRoomState } from '#ledger/use-room-state.ts'
import { deviceCopyKeys } from '#storage/device/room/device-copies.ts'
import { lazyPart } from '#ui/lazy-part.tsx'

/** What tells the actions apart are the rules, and few have anything here. */
const RecoveryPanel = lazyPart(async () => (await import('./recovery-panel.tsx')).RecoveryPanel, '')

/** Whether this device has anything that an account did in shared rooms and no room has. */
export function useDeviceRecovery(userId: string) {
  const { recoveries, unverifiedRecoveries } = useRoomState()
  const keys = deviceCopyKeys(userId)
  return { keys, hasWork: keys.length + recoveries.length + unverifiedRecoveries > 0 }
}

/** That work, to be looked at and saved. Without any, nothing shows. */
export function DeviceRecoveryCopies({ userId }: { userId: string }) {
  const { keys, hasWork } = useDeviceRecovery(userId)
  const [, lookAgain] = useReducer((count: number) => count + 1, 0)
  if (!hasWork) return null
  return <RecoveryPanel userId={userId} deviceKeys={keys} onDiscard={lookAgain} />
}
