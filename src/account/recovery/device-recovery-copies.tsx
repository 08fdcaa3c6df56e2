import { lazy, Suspense, useReducer } from 'react'
import { useRoomState } from '#ledger/use-room-state.ts'
import { deviceCopyKeys } from '#storage/device/room/device-copies.ts'

/** What tells the actions apart are the rules, and few have anything here. */
const RecoveryPanel = lazy(async () => ({ default: (await import('./recovery-panel.tsx')).RecoveryPanel }))

/** What an account did in shared rooms and no room has, as far as this device keeps it. Without any, nothing shows. */
export function DeviceRecoveryCopies({ userId }: { userId: string }) {
  const { recoveries, unverifiedRecoveries } = useRoomState()
  const [, lookAgain] = useReducer((count: number) => count + 1, 0)
  const keys = deviceCopyKeys(userId)
  if (keys.length + recoveries.length + unverifiedRecoveries === 0) return null
  return (
    <Suspense>
      <RecoveryPanel userId={userId} deviceKeys={keys} onDiscard={lookAgain} />
    </Suspense>
  )
}
