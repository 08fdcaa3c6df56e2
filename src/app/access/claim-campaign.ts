import { must } from '#model/base/refusal.ts'
import { keepValue, readValue } from '#platform/device-values.ts'
import { createCampaign, getCampaignRegistry, openCampaign } from '#storage/device/campaign-registry.ts'
import { ownerKey } from '#storage/state/campaign-owner.ts'
import { defaultSeat, readNoticeSeat, setSeat } from '#storage/device/seat.ts'
import { isCampaignStored } from '#storage/db/campaign-db.ts'
import { mainCampaign } from '#storage/state/campaign-entries.ts'
import { getActiveCampaignId } from '#storage/state/active-campaign.ts'
import { enterGuestSession, leaveGuestSession } from './guest-seat.ts'

/** Whether the device keeps the campaign that is open on it. A new device only has its name. */
export function hasDeviceCampaign(): Promise<boolean> {
  const { campaigns, activeId } = getCampaignRegistry()
  return isCampaignStored((campaigns.find(({ id }) => id === activeId) ?? mainCampaign).db)
}

/** Whether the device's open campaign may become this account's. */
export function isClaimable(userId: string): boolean {
  const owner = readValue(ownerKey(getActiveCampaignId()))
  return owner === null || owner === userId
}

/** Makes the device's open campaign the account's own. */
export function claimDeviceCampaign(userId: string): void {
  must(readNoticeSeat().role === 'dm', 'This is a player copy. Resume a campaign you own from My account.')
  must(
    isClaimable(userId) && keepValue(ownerKey(getActiveCampaignId()), userId),
    'The device campaign could not be claimed. Your save is unchanged.',
  )
  leaveGuestSession()
  setSeat(defaultSeat)
}

/** On a device whose open campaign is somebody else's: goes over to one of the account's own, a new one if need be. */
export function openOwnCampaign(userId: string): void {
  const own = getCampaignRegistry().campaigns.find(({ id }) => readValue(ownerKey(id)) === userId)
  // The list of campaigns can't be changed from a guest's seat.
  leaveGuestSession()
  try {
    if (own) openCampaign(own.id)
    else createCampaign('')
  } catch (error) {
    enterGuestSession()
    throw error
  }
}
