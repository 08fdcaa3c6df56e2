import { countOf } from '#model/base/text.ts'
import { anybodysKey, keepValue, parseValue, readValue } from './device-values.ts'
import { formatDay } from './format-moment.ts'

export interface RecentCampaign {
  name: string
  openedAt: number
  /** The number of its latest play session. */
  session?: number
}

/** Which campaigns this device opened, and which one last. */
interface CampaignRecents {
  last?: string
  campaigns: Readonly<Record<string, RecentCampaign>>
}

const key = anybodysKey('coinreckon.campaign-recents.v1')
const hour = 3_600_000

function readRecent(value: unknown): RecentCampaign | undefined {
  const { name, openedAt, session } = (value ?? {}) as Partial<Record<keyof RecentCampaign, unknown>>
  if (typeof name !== 'string' || typeof openedAt !== 'number') return undefined
  const isSession = typeof session === 'number' && Number.isInteger(session) && session > 0
  return { name, openedAt, ...(isSession && { session }) }
}

export function readRecents(): CampaignRecents {
  const { last, campaigns } = (parseValue(readValue(key)) ?? {}) as { last?: unknown; campaigns?: unknown }
  const entries =
    typeof campaigns === 'object' && campaigns && !Array.isArray(campaigns) ? Object.entries(campaigns) : []
  const readable = entries.flatMap(([id, value]) => {
    const recent = readRecent(value)
    return recent ? [[id, recent] as const] : []
  })
  return { ...(typeof last === 'string' && { last }), campaigns: Object.fromEntries(readable) }
}

/** Notes that a campaign is open; while nothing about it changes, once an hour is enough. */
export function recordRecentCampaign(
  id: string,
  { name, session }: Omit<RecentCampaign, 'openedAt'>,
  now = Date.now(),
) {
  const { last, campaigns } = readRecents()
  const earlier = campaigns[id]
  const entry = { name, openedAt: now, session: session ?? earlier?.session }
  const isSame = earlier && last === id && earlier.name === name && earlier.session === entry.session
  if (isSame && now >= earlier.openedAt && now - earlier.openedAt < hour) return
  keepValue(key, JSON.stringify({ last: id, campaigns: { ...campaigns, [id]: entry } }))
}

/** The campaign goes on under another id as well. */
export function copyRecentCampaign(from: string, to: string): void {
  const { last, campaigns } = readRecents()
  const recent = campaigns[from]
  if (recent) keepValue(key, JSON.stringify({ last, campaigns: { ...campaigns, [to]: recent } }))
}

/** A campaign that was deleted is nothing to continue. */
export function forgetRecentCampaign(id: string): void {
  const { last, campaigns } = readRecents()
  const { [id]: _, ...others } = campaigns
  keepValue(key, JSON.stringify({ last, campaigns: others }))
}

/** Somebody else is here by now, to whom the opening screen doesn't name it. */
export function forgetLastCampaign(): void {
  const { last, campaigns } = readRecents()
  if (last !== undefined) keepValue(key, JSON.stringify({ campaigns }))
}

/** What the opening screen offers to continue; none before the first campaign. */
export function continuePrompt({ last, campaigns }: CampaignRecents): string | undefined {
  const recent = last === undefined ? undefined : campaigns[last]
  const name = recent?.name.trim()
  if (!name) return undefined
  return ['Continue', name, ...(recent?.session ? [`Session ${recent.session}`] : [])].join(' · ')
}

/** The latest opened first; those never opened keep their order after them. */
export function sortByRecent<Campaign extends { id: string }>(
  list: readonly Campaign[],
  { campaigns }: CampaignRecents,
): Campaign[] {
  const openedAt = ({ id }: Campaign) => campaigns[id]?.openedAt ?? -1
  return list.toSorted((a, b) => openedAt(b) - openedAt(a))
}

const day = 86_400_000

function calendarDay(time: number): number {
  const date = new Date(time)
  return Date.UTC(date.getFullYear(), date.getMonth(), date.getDate()) / day
}

/** When a campaign was last opened, counted in calendar days of this device. */
export function openedAgoText(openedAt: number | undefined, now = Date.now()): string | undefined {
  if (openedAt === undefined) return undefined
  const days = calendarDay(now) - calendarDay(openedAt)
  if (days <= 0) return 'Opened today'
  if (days === 1) return 'Opened yesterday'
  if (days < 14) return `Opened ${countOf(days, 'day')} ago`
  return `Opened ${formatDay(openedAt)}`
}
