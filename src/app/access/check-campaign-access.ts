import type { AccountLibrary } from '#contract/accounts/account-operations.ts'
import { keepValue, readValue } from '#platform/device-values.ts'
import { accountRequest } from '#rooms/account-service/account-request.ts'
import { ownerKey } from '#storage/state/campaign-owner.ts'
import { getActiveCampaignId, pinWindowCampaignId } from '#storage/state/active-campaign.ts'
import { keepVerifiedAccount } from '#storage/state/verified-account.ts'
import { type AccountCheck, accountCheckFromError, decideCampaignOwnership } from './campaign-ownership.ts'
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
}

export function isReconnecting(): boolean {
  return readValue(reconnectKey, 'sessionStorage') !== null
}

interface AccountAnswer {
  check: AccountCheck
  library?: AccountLibrary
}

/** A bad connection may never answer, and nobody should wait long for a campaign that is on the device. */
const patience = 8000

function askInTime(): Promise<AccountAnswer> {
  const tooLate = new Promise<AccountAnswer>((done) => {
    setTimeout(done, patience, { check: { result: 'unknown' } })
  })
  return Promise.race([askAccount(), tooLate])
}

async function askAccount(): Promise<AccountAnswer> {
  try {
    const { user } = await accountRequest('auth/get-session')
    if (!user) return { check: { result: 'signed-out' } }
    const library = await accountRequest('library')
    return { check: { result: 'signed-in', userId: library.user.id }, library }
  } catch (error) {
    return { check: accountCheckFromError(error) }
  }
}

/**
 * Finds out whether the open campaign belongs to whoever uses this window, and gives the window the seat that follows
 * from it. `isCurrent` is asked after the wait: an answer that came too late changes nothing.
 */
export async function checkCampaignAccess(isCurrent: () => boolean): Promise<CampaignAccess | undefined> {
  pinWindowCampaignId()
  const { check, library } = await askInTime()
  if (!isCurrent()) return undefined
  const decision = decideCampaignOwnership(
    check,
    readValue(ownerKey(getActiveCampaignId())),
    readValue(offlineOwnerKey),
  )
  const { owned, unchecked, verifiedAccount, offlineOwner } = decision
  if (verifiedAccount !== undefined) keepVerifiedAccount(verifiedAccount)
  if (offlineOwner !== undefined) keepValue(offlineOwnerKey, offlineOwner)
  if (owned && !isReconnecting()) leaveGuestSession()
  else enterGuestSession()
  return { library, owned, unchecked }
}
