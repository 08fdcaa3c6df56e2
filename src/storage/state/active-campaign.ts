import { refuse } from '#model/base/refusal.ts'
import { anybodysKey, keepValue, parseValue, readValue } from '#platform/device-values.ts'
import { type CampaignEntry, campaignName, campaignsKey, mainCampaign, storedCampaigns } from './campaign-entries.ts'
import { isGuestSession } from './guest-session.ts'

const deviceKey = anybodysKey('velto.campaign.v1')
const windowKey = anybodysKey('coinreckon.window.campaign.v1')
const leadKey = anybodysKey('coinreckon.player.lead.v1')
/** Written down before a campaign's database is deleted. */
export const deletionKey = anybodysKey('velto.deletion.v1')

/**
 * The campaign that this window shows; two windows of a device can show two campaigns. Whatever needs its id, its name or
 * its database asks here, and what belongs to it, such as its room's seat, is kept under its id.
 */
export interface ActiveCampaign extends Readonly<CampaignEntry> {
  /** Another window removed it: its screens still show what was read, and nothing is written any more. */
  isRemoved?: true
}

export const removedElsewhere = 'This campaign was removed in another window. Open a saved campaign before continuing.'

let active: ActiveCampaign | undefined
/** Whether the browser keeps with the window what it shows. */
let isPinned = false
/** Whether the window had shown nothing before this page. */
let isNew = false

/** Databases that the browser itself has closed: usually somebody, or a cleaner, removed all that it kept for this site. */
export const takenAway = new Set<string>()

/** From the first call on, the window stays with its campaign, whatever others open; a reload keeps it. */
export function getActiveCampaign(): ActiveCampaign {
  if (!active) isNew = readValue(windowKey, 'sessionStorage') === null
  const pinned = isPinned ? readValue(windowKey, 'sessionStorage') : active?.id
  if (active && active.id === pinned) return active
  // Site data was cleared: the window still has what it shows.
  return openInWindow(active && pinned === null ? active : findCampaign())
}

/** A link that is opened in a new tab leads to the player's seat of the window that it stands in, if that has one. */
export function leadToSeat(seatId: string | null): void {
  if (readValue(leadKey) !== seatId) keepValue(leadKey, seatId)
}

/** The seat that such a link has just led this window to. */
export function takeLead(): string | null {
  getActiveCampaign()
  const isOpenedByLink = isNew && document.referrer.startsWith(`${window.location.origin}/`)
  isNew = false
  return isOpenedByLink ? readValue(leadKey) : null
}

export function getActiveCampaignId(): string {
  return getActiveCampaign().id
}

/** A page that has just loaded shows nothing yet: where its campaign is gone, it opens another. */
function findCampaign(): ActiveCampaign {
  const ids = [readValue(windowKey, 'sessionStorage'), readValue(deviceKey), mainCampaign.id]
  const campaigns = storedCampaigns()
  if (!campaigns) return findListed(ids.find((id) => id !== null) ?? mainCampaign.id)
  const open = campaigns.filter(({ db }) => !isBeingDeleted(db))
  const wanted = ids.flatMap((id) => open.find((campaign) => campaign.id === id) ?? [])
  return wanted[0] ?? open[0] ?? mainCampaign
}

function findListed(id: string): CampaignEntry {
  const listed = storedCampaigns()?.find((campaign) => campaign.id === id)
  // Without an entry, nobody knows its database.
  return listed ?? (id === mainCampaign.id ? mainCampaign : { id, name: campaignName(''), db: '' })
}

function isBeingDeleted(database: string): boolean {
  const { target } = (parseValue(readValue(deletionKey)) ?? {}) as { target?: Partial<CampaignEntry> }
  return target?.db === database
}

/** Takes over what another window made of the campaign. */
export function followActiveCampaign(): void {
  const campaigns = storedCampaigns()
  if (!campaigns) return
  const known = getActiveCampaign()
  const found = findIn(campaigns, known)
  // A player's window shows a room instead, and needs one that is there once it leaves it.
  if (!found && isGuestSession()) openInWindow(findCampaign())
  else if (!found) active = { ...known, isRemoved: true }
  else if (known.isRemoved || found.id !== known.id || found.name !== known.name) openInWindow(found)
}

/** A campaign may get another name or id, but it stays in its database. */
function findIn(campaigns: readonly CampaignEntry[], open: ActiveCampaign): ActiveCampaign | undefined {
  // A new device has no list yet, and neither has one whose site data was cleared.
  const isUnlisted = !open.isRemoved && (campaigns.length === 0 || takenAway.has(open.db))
  return campaigns.find(({ db }) => db === open.db) ?? (isUnlisted ? open : undefined)
}

/** For a campaign that is written back where the browser had removed it. */
export function listActiveCampaign(): void {
  const campaigns = storedCampaigns()
  const open = getActiveCampaign()
  if (campaigns?.every(({ db }) => db !== open.db)) keepValue(campaignsKey, JSON.stringify([...campaigns, open]))
}

function openInWindow(campaign: CampaignEntry): ActiveCampaign {
  active = campaign
  isPinned = keepValue(windowKey, campaign.id, 'sessionStorage')
  return campaign
}

/** What a window that is opened from now on shows. */
export function setDeviceCampaignId(id: string): void {
  if (readValue(deviceKey) !== id) keepValue(deviceKey, id)
}

/** Goes over to another campaign in this window, and in those that are opened from now on. */
export function setActiveCampaignId(id: string): void {
  setDeviceCampaignId(id)
  openInWindow(findListed(id))
}

/** The database of what this window shows, also after another window removed it. */
export const shownDatabaseName = () => (isGuestSession() ? 'guest-memory' : getActiveCampaign().db)

/** The same to read from or write to: what no list names any more must not be filled. */
export function campaignDatabaseName(): string {
  if (isGuestSession()) return shownDatabaseName()
  const campaign = getActiveCampaign()
  const campaigns = storedCampaigns()
  if (!campaigns && campaign.db === '')
    refuse("This device’s list of campaigns can’t be read, so this one can't be found. Reload, or restore a backup.")
  if ((campaigns && !findIn(campaigns, campaign)) || isBeingDeleted(campaign.db)) refuse(removedElsewhere)
  return campaign.db
}
