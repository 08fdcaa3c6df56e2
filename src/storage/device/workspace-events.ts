import { createListeners } from '#platform/listeners.ts'
import { getActiveCampaignId } from '../state/active-campaign.ts'

/**
 * What one window tells the others: the campaign's records changed, or the saved entries of its books, or the device's music,
 * or who is signed in, or what somebody is still writing; or that the DM's playlist or the scene's music plays there from
 * now on.
 */
interface WorkspaceEvent {
  campaignId: string
  kind: 'data' | 'favorites' | 'drafts' | 'music' | 'playing' | 'scene' | 'account'
}

const { subscribe, notify } = createListeners<[event: WorkspaceEvent]>()
let channel: BroadcastChannel | undefined

/** Without one, as where the browser allows a page no storage, each window is on its own. */
function openChannel(): BroadcastChannel | undefined {
  if (channel || typeof BroadcastChannel === 'undefined') return channel
  try {
    channel = new BroadcastChannel('coinreckon.workspace.v1')
  } catch {
    return undefined
  }
  channel.onmessage = ({ data }: MessageEvent<unknown>) => {
    if (isForThisWindow(data)) notify(data)
  }
  return channel
}

function isForThisWindow(data: unknown): data is WorkspaceEvent {
  const { kind, campaignId } = (data ?? {}) as Partial<Record<keyof WorkspaceEvent, unknown>>
  if (typeof campaignId !== 'string') return false
  return (
    kind === 'account' ||
    kind === 'music' ||
    kind === 'playing' ||
    kind === 'scene' ||
    ((kind === 'data' || kind === 'favorites' || kind === 'drafts') && campaignId === getActiveCampaignId())
  )
}

/** Tells the other windows of this device; this one doesn't hear itself. */
export function broadcastWorkspaceEvent(
  kind: WorkspaceEvent['kind'] = 'data',
  campaignId = getActiveCampaignId(),
): void {
  openChannel()?.postMessage({ campaignId, kind } satisfies WorkspaceEvent)
}

export function subscribeWorkspaceEvents(listener: (event: WorkspaceEvent) => void): () => void {
  openChannel()
  return subscribe(listener)
}
