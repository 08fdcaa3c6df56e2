import type { CampaignTable } from '#model/records/campaign-table.ts'
import { readCampaign } from '#storage/db/change-table.ts'
import { broadcastWorkspaceEvent, subscribeWorkspaceEvents } from '#storage/device/workspace-events.ts'
import { ensureDeviceCampaignReady } from '#storage/ops/seed-campaign.ts'

/** The open campaign as this window's screens see it. */
export interface Snapshot {
  ready: boolean
  table?: CampaignTable
  /** Why the campaign could not be read. */
  fault?: string
}

let snapshot: Snapshot = { ready: false }
const listeners = new Set<() => void>()

function show(next: Snapshot): void {
  snapshot = next
  for (const listener of listeners) listener()
}

export function getSnapshot(): Snapshot {
  return snapshot
}

export function subscribeSnapshot(listener: () => void): () => void {
  listeners.add(listener)
  return () => listeners.delete(listener)
}

/** Shows what an action of this window committed, without reading it again, and lets the other windows know. */
export function publishTable(table: CampaignTable): void {
  if (table !== snapshot.table) show({ ready: true, table })
  broadcastWorkspaceEvent()
}

/** How long a burst of changes in other windows is gathered before one reading. */
const burst = 100

/**
 * Opens the campaign and keeps up with what other windows do; gives the way to stop. Nothing of it is shown after that:
 * the next campaign may be somebody else's.
 */
export function followCampaign(): () => void {
  let isOpen = true
  async function reload(): Promise<void> {
    try {
      const table = await readCampaign()
      if (isOpen) show({ ready: true, table })
    } catch (error) {
      if (isOpen) show({ ...snapshot, fault: error instanceof Error ? error.message : String(error) })
    }
  }
  let waiting: ReturnType<typeof setTimeout> | undefined
  const unsubscribe = subscribeWorkspaceEvents(({ kind }) => {
    if (kind !== 'data') return
    waiting ??= setTimeout(() => {
      waiting = undefined
      void reload()
    }, burst)
  })
  void ensureDeviceCampaignReady().then(reload, reload)
  return () => {
    isOpen = false
    unsubscribe()
    clearTimeout(waiting)
    show({ ready: false })
  }
}
