import { parseValue, readValue } from '#platform/device-values.ts'
import type { CampaignEntry } from '../../state/campaign-entries.ts'
import { roomSeatKey } from './room-seat.ts'

interface PendingWork extends Pick<CampaignEntry, 'id' | 'name'> {
  /** How many commands its room doesn't have yet; -1 where something is kept that can't be read. */
  pending: number
}

/** What the seats that this device keeps for its campaigns haven't sent yet. */
export function pendingWorkByCampaign(campaigns: readonly CampaignEntry[]): PendingWork[] {
  return campaigns.map(({ id, name }) => ({ id, name, pending: pendingOf(id) }))
}

function pendingOf(campaignId: string): number {
  const text = readValue(roomSeatKey(campaignId))
  if (text === null) return 0
  const seat = parseValue(text)
  if (seat === undefined) return -1
  const { token, pending } = (seat ?? {}) as { token?: unknown; pending?: unknown }
  if (typeof token !== 'string') return 0
  return Array.isArray(pending) ? pending.length : -1
}
