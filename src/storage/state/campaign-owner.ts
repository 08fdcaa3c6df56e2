import { readValue, valueKeys } from '#platform/device-values.ts'
import { getActiveCampaignId } from './active-campaign.ts'
import { verifiedAccountId } from './verified-account.ts'

/** Where the device keeps whose a campaign is; the record outlives the campaign, since its backups do too. */
export function ownerKey(campaignId: string): string {
  return `velto.owner.${campaignId}`
}

let lostAccounts: readonly string[] = []

/**
 * Accounts that the server doesn't have any more: deleted, or gone with its data. Their records stay, since a server may
 * get its data back.
 */
export function noteLostAccounts(ids: readonly string[]): void {
  lostAccounts = ids
}

/** The account that a campaign of this device belongs to; null where nobody is left who could open it. */
export function ownerOf(campaignId: string): string | null {
  const owner = readValue(ownerKey(campaignId))
  return owner !== null && lostAccounts.includes(owner) ? null : owner
}

/** The accounts that ever had a campaign here. */
export function deviceOwners(): string[] {
  return [...new Set(valueKeys(ownerKey('')).flatMap((key) => readValue(key) || []))]
}

/** People who share a device see and touch nothing of each other's campaigns. */
export function belongsToSomebodyElse(campaignId: string): boolean {
  const owner = ownerOf(campaignId)
  return owner !== null && owner !== verifiedAccountId()
}

/** From before there were accounts, never used, or left by an account that is gone. */
export function isUnclaimed(campaignId: string): boolean {
  return ownerOf(campaignId) === null
}

/** Whether the open campaign belongs to the account that this window has made sure of. */
export function ownsOpenCampaign(): boolean {
  const account = verifiedAccountId()
  return account !== null && account !== '' && account === ownerOf(getActiveCampaignId())
}
