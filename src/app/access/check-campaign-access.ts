import type { AccountLibrary } from '#contract/accounts/account-operations.ts'
import { anybodysKey, keepValue, parseValue, readValue } from '#platform/device-values.ts'
import { forgetLastCampaign, readRecents } from '#platform/campaign-recents.ts'
import { reloadWithResume } from '#platform/navigation-resume.ts'
import { awaitedKey, hasSessionAged, hasSessionEnded } from '#rooms/account-service/account-markers.ts'
import {
  findLenders,
  isOpenToLastAccount,
  noteAccountCheck,
  noteLostAccounts,
  signedInAccountId,
  verifiedAccountId,
  whoseCampaign,
} from '#storage/device/whose.ts'
import { getActiveCampaign, getActiveCampaignId, takeLead } from '#storage/state/active-campaign.ts'
import { isCampaignStored } from '#storage/db/campaign-db.ts'
import { openLentCampaign } from '#storage/device/campaign-registry.ts'
import { askAccount } from './ask-account.ts'
import { enterGuestSession, leaveGuestSession } from './guest-seat.ts'

/** There while this window returns to its player's seat in a shared room. */
const reconnectKey = anybodysKey('coinreckon.player.reconnect.v1')

/** Whether what this window shows wouldn't change without an answer. A guest's seat needs no account. */
function isOwnerKnown(): boolean {
  if (!isReconnecting()) return isOpenToLastAccount()
  const { userId } = (parseValue(readValue(reconnectKey, 'sessionStorage')) ?? {}) as { userId?: string }
  return userId === undefined || isOpenToLastAccount(userId)
}

export interface CampaignAccess {
  /** Of the account that is signed in, if any. */
  library?: AccountLibrary
  owned: boolean
  unchecked: boolean
  /** The account service may still say so. */
  isAwaited: boolean
  /** Somebody was signed in here until now: sessions end after thirty days. */
  hasEnded: boolean
  /** There is no campaign on this device yet that the account, or the last one that was here, could claim. */
  isNewDevice: boolean
  /** The browser has deleted the account's campaign. */
  isDeleted: boolean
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
  const { check, library, lostAccounts = [], isAwaited = false } = await askAccount(isOwnerKnown(), onLate)
  if (!isCurrent()) return undefined
  noteLostAccounts(lostAccounts)
  noteAccountCheck(check, hasSessionAged())
  const account = signedInAccountId()
  await returnToRoom(verifiedAccountId())
  const lead = isReconnecting() ? null : takeLead()
  if (lead !== null) (await import('#storage/device/room/room-seat.ts')).followToSeat(lead)
  if (isReconnecting()) {
    enterGuestSession()
    // With it comes all that a campaign can hold, for which nobody else should wait at the gate.
    const { leaveForeignSeat } = await import('#rooms/resume-room.ts')
    await leaveForeignSeat()
  }
  const lentId = account !== null && findLenders().get(account)
  if (lentId && !isReconnecting()) openLentCampaign(lentId)
  const isOwn = whoseCampaign(getActiveCampaignId(), account) === 'own'
  const isDeleted = isOwn && !isReconnecting() && (await isCampaignDeleted())
  const owned = isOwn && !isDeleted
  if (!owned) forgetLastCampaign()
  if (owned && !isReconnecting()) leaveGuestSession()
  else enterGuestSession()
  // A new device has only the campaign's name.
  const isNewDevice = isDeleted || (account !== null && !owned && !(await isCampaignStored(getActiveCampaign().db)))
  const hasEnded = hasSessionEnded()
  return { library, owned, unchecked: check === undefined, isAwaited, hasEnded, isNewDevice, isDeleted }
}

/**
 * Where a device runs out of space, browsers delete databases, and leave the small texts that tell whose they were: a new
 * campaign would take the place of the one that its DM looks for. A room brings its own back.
 */
async function isCampaignDeleted(): Promise<boolean> {
  const { id, db } = getActiveCampaign()
  if (!readRecents().campaigns[id] || (await isCampaignStored(db))) return false
  const { readRoomSeat } = await import('#storage/device/room/room-seat.ts')
  return readRoomSeat() === null
}

/**
 * A window in which the account played at somebody's table goes back there: it would show the account's own campaign, and
 * whoever writes on in the same chat would speak to other people, as their DM.
 */
async function returnToRoom(account: string | null): Promise<void> {
  if (account === null) return
  const [userId, code] = (parseValue(readValue(awaitedKey, 'sessionStorage')) ?? []) as string[]
  keepValue(awaitedKey, null, 'sessionStorage')
  if (userId !== account || !code || isReconnecting()) return
  const { resumeMember } = await import('#rooms/resume-member.ts')
  // Where the seat is gone, the account's own campaign is all that is left.
  await resumeMember({ code, role: 'player' }, reloadWithResume).catch(() => {})
}
