import { byCodeUnit } from '#model/base/text.ts'
import { randomId } from '#contract/cryptography.ts'
import { keepValue, ownersKey, readValue } from '#platform/device-values.ts'
import { getActiveCampaignId } from '../state/active-campaign.ts'
import { roomLink } from '../state/room-link.ts'

/** What backups of a campaign are counted under: `room:<code>` or `device:<id>`. */
const campaignKeyForm = /^(?:room|device):[\w-]{1,64}$/

function parseSeatId(value: unknown): string | null {
  return typeof value === 'string' && campaignKeyForm.test(value) ? value : null
}

export function roomSeatId(code: string): string {
  return `room:${code}`
}

/** The key of the open campaign; null where the device can't keep one. */
export function backupCampaignKey(): string | null {
  const { joined, code } = roomLink()
  if (joined && code) return parseSeatId(roomSeatId(code))
  const id = getActiveCampaignId()
  return parseSeatId(`device:${isLastingId(id) ? id : standInFor(id)}`)
}

/** Other devices have a campaign `main` too: only a long id stands for one campaign alone. */
function isLastingId(id: string): boolean {
  return /^[\w-]{8,64}$/.test(id)
}

function standInFor(campaignId: string): string {
  const key = ownersKey`coinreckon.backup-campaign.${campaignId}`
  const kept = readValue(key)
  if (kept !== null && isLastingId(kept)) return kept
  const id = randomId()
  // One that isn't kept would be another the next time.
  return keepValue(key, id) ? id : ''
}

const safeKey = (campaignId: string) => ownersKey`coinreckon.before-illustrated.${campaignId}`

/** Whether an earlier version may have left the campaign as it is, and no copy of that was kept yet. */
export function needsSafetyBackup(campaignId: string): boolean {
  return readValue(safeKey(campaignId)) === null
}

/** The campaign has its copy, or was begun by this version. */
export function markSafe(campaignId: string): void {
  keepValue(safeKey(campaignId), '1')
}

const downloadKey = (campaignKey: string) => ownersKey`coinreckon.campaign-downloaded.${campaignKey}`

/** When this device last saved a copy of that campaign as a file. */
export function lastDownloadedAt(campaignKey: string | null): number | null {
  const at = campaignKey ? Number(readValue(downloadKey(campaignKey))) : 0
  return Number.isFinite(at) && at > 0 ? at : null
}

export function markCampaignDownloaded(campaignKey: string | null): void {
  if (campaignKey) keepValue(downloadKey(campaignKey), String(Date.now()))
}

const grownKey = (campaignKey: string) => ownersKey`coinreckon.campaign-grown.${campaignKey}`

/** Remembers when a campaign grew large, and then each time that it has doubled; says whether it just did. */
export function noteGrowth(campaignKey: string, bytes: number): boolean {
  const [, known = 0] = (readValue(grownKey(campaignKey)) ?? '').split(' ').map(Number)
  return !(known > 0 && bytes < 2 * known) && keepValue(grownKey(campaignKey), `${Date.now()} ${bytes}`)
}

/** Whether this device has saved no copy of a large campaign since it grew. */
export function lacksDownload(campaignKey: string): boolean {
  const [grownAt = Infinity] = (readValue(grownKey(campaignKey)) ?? 'Infinity').split(' ').map(Number)
  return (lastDownloadedAt(campaignKey) ?? 0) < grownAt
}

interface OnlineBackup {
  id: string
  campaign_key: string
  created_at: number
}

/** The online backup that the next one takes the place of: the oldest, when the campaign has as many as it may. */
export function backupToReplace<B extends OnlineBackup>(
  backups: readonly B[],
  campaignKey: string | null,
  limit = 3,
): B | null {
  if (!campaignKey) return null
  const own = backups.filter((backup) => backup.campaign_key === campaignKey)
  if (own.length < limit) return null
  return own.toSorted((a, b) => a.created_at - b.created_at || byCodeUnit(a.id, b.id))[0] ?? null
}
