import { useSyncExternalStore } from 'react'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { DeviceCommand } from '#storage/ops/run-command.ts'
import { getSnapshot, publishTable, type Snapshot, subscribeSnapshot } from './snapshot.ts'

/** Whether the campaign is there, and why not. */
export function useLedgerState(): Pick<Snapshot, 'ready' | 'fault'> {
  const ready = useSyncExternalStore(subscribeSnapshot, () => getSnapshot().ready)
  const fault = useSyncExternalStore(subscribeSnapshot, () => getSnapshot().fault)
  return { ready, fault }
}

/**
 * One part of the open campaign. The screen draws again only when that part is another object, so select records and
 * lists as they are, and derive from them afterwards.
 */
export function useLedgerValue<T>(select: (table: CampaignTable) => T): T | undefined {
  return useSyncExternalStore(subscribeSnapshot, () => {
    const { table } = getSnapshot()
    return table && select(table)
  })
}

/** The rules are most of the program, and no screen needs them to be drawn: they load behind the first one. */
export const loadEngine = () => import('#storage/ops/run-command.ts')

/** What screens can do to the open campaign. A refusal throws with the sentence for the user. */
export const ledgerActions = {
  async command(command: DeviceCommand): Promise<void> {
    const { runDeviceCommand } = await loadEngine()
    publishTable(await runDeviceCommand(command))
  },
}
