import { cutText } from '#model/base/text.ts'
import { anybodysKey, parseValue, readValue } from '#platform/device-values.ts'

/** One campaign of this device. */
export interface CampaignEntry {
  /** `main`, a UUID, or `account-<user>-<room code>`. */
  id: string
  name: string
  /** The database that holds it. */
  db: string
  /** Made without the sample content. */
  blank?: true
  /** What its room is called, once the two agreed: it tells who renamed it since. */
  roomName?: string
}

export const campaignsKey = anybodysKey('velto.campaigns.v1')
export const mainCampaign: Readonly<CampaignEntry> = { id: 'main', name: 'Party overview', db: 'velto' }

export function campaignName(name: string): string {
  return cutText(name.replace(/\s+/g, ' ').trim(), 60).trim() || 'New campaign'
}

export function readCampaignEntry(value: unknown): CampaignEntry | undefined {
  const { id, name, db, blank, roomName } = (value ?? {}) as Partial<Record<keyof CampaignEntry, unknown>>
  if (typeof id !== 'string' || typeof db !== 'string' || !db.startsWith('velto')) return undefined
  return {
    id,
    name: campaignName(typeof name === 'string' ? name : 'Campaign'),
    db,
    ...(blank === true && { blank }),
    ...(typeof roomName === 'string' && { roomName }),
  }
}

/** The campaigns of this device; undefined when its list is there but can't be read, and must not be written over. */
export function storedCampaigns(): CampaignEntry[] | undefined {
  const text = readValue(campaignsKey)
  if (text === null) return []
  const list = parseValue(text)
  return Array.isArray(list) ? list.flatMap((entry) => readCampaignEntry(entry) ?? []) : undefined
}
