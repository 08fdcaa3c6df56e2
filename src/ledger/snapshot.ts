import type { CampaignTable } from '#model/records/campaign-table.ts'
import { readCampaign } from '#storage/db/change-table.ts'
import { followMessages } from '#storage/device/message-notices.ts'
import { broadcastWorkspaceEvent, subscribeWorkspaceEvents } from '#storage/device/workspace-events.ts'
import { ensureDeviceCampaignReady } from '#storage/ops/seed-campaign.ts'
import { getPlayerPreview, subscribePlayerPreview } from '#storage/state/preview.ts'
import { createListeners } from '#platform/listeners.ts'

/** The open campaign as this window's screens see it. */
export interface Snapshot {
  ready: boolean
  table?: CampaignTable
  /** Why the campaign could not be read. */
  fault?: string
}

const { subscribe, notify } = createListeners()
let snapshot: Snapshot = { ready: false }
/** The whole campaign, of which a preview shows a part. */
let whole: CampaignTable | undefined

function show(next: Snapshot): void {
  snapshot = next
  followMessages(next.table)
  notify()
}

export const subscribeSnapshot = subscribe

export function getSnapshot(): Snapshot {
  return snapshot
}

/**
 * Shows the campaign to whoever sits here. While the DM looks at it as a player, no screen gets more than that player
 * would, not even for the moment in which the view is worked out.
 */
async function present(table: CampaignTable): Promise<void> {
  whole = table
  const preview = getPlayerPreview()
  if (!preview) {
    if (table !== snapshot.table) show({ ready: true, table })
    return
  }
  const { playerView } = await import('#model/view/player-view.ts')
  if (getPlayerPreview() !== preview || whole !== table) return
  const player = { id: 'local', role: 'player', purseIds: preview.purseIds } as const
  show({ ready: true, table: playerView(table, player, { directory: true }) })
}

function followPreview(): () => void {
  return subscribePlayerPreview(() => {
    show({ ready: false })
    if (whole) void present(whole)
  })
}

/** Shows what an action of this window committed, without reading it again, and lets the other windows know. */
export function publishTable(table: CampaignTable): void {
  void present(table)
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
      if (isOpen) await present(table)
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
  const leavePreview = followPreview()
  void ensureDeviceCampaignReady().then(reload, reload)
  return () => {
    isOpen = false
    whole = undefined
    leavePreview()
    unsubscribe()
    clearTimeout(waiting)
    show({ ready: false })
  }
}
