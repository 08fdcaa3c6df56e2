import { readValue } from '#platform/device-values.ts'
import { getActiveCampaignId } from './active-campaign.ts'
import { verifiedAccountId } from './verified-account.ts'

/** Where the device keeps whose a campaign is; the record outlives the campaign, since its backups do too. */
export function ownerKey(campaignId: string): string {
  return `velto.owner.${campaignId}`
}

/** People who share a device see and touch nothing of each other's campaigns. */
export function belongsToSomebodyElse(campaignId: string): boolean {
  const owner = readValue(ownerKey(campaignId))
  return owner !== null && owner !== verifiedAccountId()
}

/** From before there were accounts, or never used. */
export function isUnclaimed(campaignId: string): boolean {
  return readValue(ownerKey(campaignId)) === null
}

/** Whether the open campaign belongs to the account that this window has made sure of. */
export function ownsOpenCampaign(): boolean {
  const account = verifiedAccountId()
  return account !== null && account !== '' && account === readValue(ownerKey(getActiveCampaignId()))
}
