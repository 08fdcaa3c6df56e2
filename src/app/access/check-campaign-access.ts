import type { AccountLibrary } from '#contract/accounts/account-operations.ts'
import { keepValue, readValue } from '#platform/device-values.ts'
import { accountTokenKey } from '#rooms/account-service/account-markers.ts'
import { noteLostAccounts, ownerOf } from '#storage/state/campaign-owner.ts'
import { getActiveCampaignId } from '#storage/state/active-campaign.ts'
import { keepVerifiedAccount, readLending } from '#storage/state/verified-account.ts'
import { openLentCampaign } from '#storage/device/campaign-registry.ts'
import { noteLending } from '#storage/device/seat.ts'
import { askAccount } from './ask-account.ts'
import { hasDeviceCampaign } from './claim-campaign.ts'
import { type AccountCheck, decideCampaignOwnership } from './campaign-ownership.ts'
import { enterGuestSession, leaveGuestSession } from './guest-seat.ts'

/** The last account that was verified on this device: its campaigns open while the account service can't be reached. */
const offlineOwnerKey = 'coinreckon.offline-owner'
/** There while this window returns to its player's seat in a shared room. */
const reconnectKey = 'coinreckon.player.reconnect.v1'

export interface CampaignAccess {
  /** Of the account that is signed in, if any. */
  library?: AccountLibrary
  owned: boolean
  unchecked: boolean
  /** Somebody was signed in here until now: sessions end after thirty days. */
  hasEnded: boolean
  /** There is no campaign on this device yet that the account could claim. */
  isNewDevice: boolean
}

export function isReconnecting(): boolean {
  return readValue(reconnectKey, 'sessionStorage') !== null
}

/**
 * Finds out whether the open campaign belongs to whoever uses this window, and gives the window the seat that follows
 * from it. `isCurrent` is asked after the wait: somebody else may be here by then. `onLate` hears when another check would
 * know more.
 */
export async function checkCampaignAccess(
  isCurrent: () => boolean,
  onLate?: () => void,
): Promise<CampaignAccess | undefined> {
  const shownId = getActiveCampaignId()
  // Devices that were lent by an earlier version only have a seat that says so.
  if ((readLending()?.campaignId ?? shownId) === shownId) noteLending()
  const decide = (check: AccountCheck) =>
    decideCampaignOwnership(check, ownerOf(getActiveCampaignId()), readValue(offlineOwnerKey))
  const { check, library, lostAccounts = [] } = await askAccount(decide({ result: 'unknown' }).owned, onLate)
  if (!isCurrent()) return undefined
  noteLostAccounts(lostAccounts)
  const lending = readLending()
  const account = check.result === 'signed-in' ? check.userId : readValue(offlineOwnerKey)
  if (lending?.lenderId === account) openLentCampaign(lending.campaignId)
  const { owned, unchecked, verifiedAccount, offlineOwner } = decide(check)
  if (verifiedAccount !== undefined) keepVerifiedAccount(verifiedAccount)
  if (offlineOwner !== undefined) keepValue(offlineOwnerKey, offlineOwner)
  if (owned && !isReconnecting()) leaveGuestSession()
  else enterGuestSession()
  const isNewDevice = library !== undefined && !owned && !(await hasDeviceCampaign())
  const hasEnded = check.result === 'signed-out' && readValue(accountTokenKey) !== null
  return { library, owned, unchecked, hasEnded, isNewDevice }
}
