import { useCallback, useEffect, useState } from 'react'
import { toast } from '#platform/toasts.ts'
import { whileWanted } from '#platform/while-wanted.ts'
import { onWindowFocus } from '#platform/window-focus.ts'
import { readBackupContext } from '#ledger/backups/backup-context.ts'
import { failureText } from '#platform/failure-text.ts'
import { useSeat } from '#ledger/use-ledger.ts'
import { type DeviceBackup, listDeviceBackups } from '#storage/backup/device-backups.ts'

interface Backups {
  /** Undefined until they are read. */
  backups: readonly DeviceBackup[] | undefined
  /** They are locked with the campaign's password. */
  isProtected: boolean
}

/** The copies that this seat may use: the DM's of every campaign, a player's of the open one. */
export function useBackups(): Backups & { reload: () => void } {
  const { role } = useSeat()
  const [found, setFound] = useState<Backups>({ backups: undefined, isProtected: false })
  const [round, setRound] = useState(0)
  useEffect(
    () =>
      whileWanted(
        () => readBackups(role === 'dm'),
        setFound,
        (error) => toast.error(failureText(error, 'Could not open saved backups.')),
      ),
    [role, round],
  )
  const reload = useCallback(() => setRound((last) => last + 1), [])
  // Another window may have saved or removed one.
  useEffect(() => onWindowFocus(reload), [reload])
  return { ...found, reload }
}

async function readBackups(isDm: boolean): Promise<Backups> {
  const { campaignId, lock } = await readBackupContext()
  return { backups: await listDeviceBackups(isDm ? undefined : campaignId), isProtected: lock?.protectSaves === true }
}
