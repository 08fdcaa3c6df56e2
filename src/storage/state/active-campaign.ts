import { refuse } from '#model/base/refusal.ts'
import { keepValue, readValue } from '#platform/device-values.ts'
import { mainCampaign, storedCampaigns } from './campaign-entries.ts'
import { isGuestSession } from './guest-session.ts'

const deviceKey = 'velto.campaign.v1'
const windowKey = 'coinreckon.window.campaign.v1'

/** The campaign that is open in this window: two windows of a device can show two campaigns. */
export function getActiveCampaignId(): string {
  return pinnedCampaignId() ?? readValue(deviceKey) ?? mainCampaign.id
}

function pinnedCampaignId(): string | null {
  return readValue(windowKey, 'sessionStorage')
}

/** Holds this window to its campaign, whatever other windows open from now on. */
export function pinWindowCampaignId(): string {
  const id = getActiveCampaignId()
  keepValue(windowKey, id, 'sessionStorage')
  return id
}

/** What a window that is opened from now on shows. */
export function setDeviceCampaignId(id: string): void {
  keepValue(deviceKey, id)
}

export function setActiveCampaignId(id: string): void {
  setDeviceCampaignId(id)
  keepValue(windowKey, id, 'sessionStorage')
}

/** The database of the campaign that is open in this window. */
export function campaignDatabaseName(): string {
  if (isGuestSession()) return 'guest-memory'
  const id = getActiveCampaignId()
  const campaigns = storedCampaigns()
  const entry = campaigns?.find((campaign) => campaign.id === id)
  if (entry || id === mainCampaign.id) return entry?.db ?? mainCampaign.db
  if (!campaigns)
    refuse("This device’s list of campaigns can’t be read, so this one can't be found. Reload, or restore a backup.")
  // A window that belongs to a campaign must not fill another one's database.
  if (pinnedCampaignId())
    refuse('This campaign was removed in another window. Open a saved campaign before continuing.')
  return mainCampaign.db
}
