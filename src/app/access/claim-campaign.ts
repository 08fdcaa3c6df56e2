import type { AccountLibrary } from '#contract/accounts/account-operations.ts'
import { seatSinceBackup } from '#contract/rooms/room-answers.ts'
import { must } from '#model/base/refusal.ts'
import { readRecents, sortByRecent } from '#platform/campaign-recents.ts'
import { keepValue } from '#platform/device-values.ts'
import { askToKeepStorage } from '#platform/kept-storage.ts'
import { toast } from '#platform/toasts.ts'
import { isAnswered } from '#rooms/account-service/is-answered.ts'
import { accountRequest } from '#rooms/account-service/account-request.ts'
import { createCampaign, getCampaignRegistry, openCampaign } from '#storage/device/campaign-registry.ts'
import type { CampaignEntry } from '#storage/state/campaign-entries.ts'
import { ownerKey, whoseCampaign } from '#storage/device/whose.ts'
import { defaultSeat, isPlayerCopy, readSeatOf, setSeat } from '#storage/device/seat.ts'
import { getActiveCampaign, getActiveCampaignId } from '#storage/state/active-campaign.ts'
import { enterGuestSession, leaveGuestSession } from './guest-seat.ts'

/** Whether the device's open campaign may become this account's. */
export function isClaimable(userId: string): boolean {
  return whoseCampaign(getActiveCampaignId(), userId) !== 'else'
}

/** Whether a player has the device's open campaign: out of a file, or since its DM handed it over. */
export function isWithPlayer(): boolean {
  return readSeatOf(getActiveCampaignId()).role === 'player'
}

export type Claimant = Pick<AccountLibrary['user'], 'id' | 'role'>

/**
 * Whether the open campaign opens to this account with its password alone. The site's owner was named at the server's
 * terminal: at home, by somebody of the same table.
 */
export function asksPassword({ id, role }: Claimant): boolean {
  return whoseCampaign(getActiveCampaignId(), id) === 'locked' && role !== 'owner'
}

/**
 * Makes the device's open campaign the account's own, and its room as well if it has one and can be reached. Where a player
 * has the device, the campaign's password tells the DM from the player.
 */
export async function claimDeviceCampaign(user: Claimant, password = ''): Promise<void> {
  const { id: userId } = user
  must(
    !isPlayerCopy(readSeatOf(getActiveCampaignId())),
    'This is a player copy. Resume a campaign you own from My account.',
  )
  if (asksPassword(user)) await assertKnown(password)
  const fault = isClaimable(userId) ? await linkRoom() : undefined
  must(
    isClaimable(userId) && keepValue(ownerKey(getActiveCampaignId()), userId),
    'The device campaign could not be claimed. Your save is unchanged.',
  )
  leaveGuestSession()
  setSeat(defaultSeat)
  if (fault) await tellOfRoom(fault)
  askToKeepStorage()
}

async function assertKnown(password: string): Promise<void> {
  const { checkSeatPassword, readSeatLock } = await import('#storage/lock/seat-lock.ts')
  // A guest has a database of their own.
  leaveGuestSession()
  const lock = await readSeatLock().finally(enterGuestSession)
  must(lock && (await checkSeatPassword(password, lock)), 'That password does not match this save.')
}

/** Gives what kept the room from being the account's too, unless it is somebody else's. */
async function linkRoom(): Promise<Error | undefined> {
  // They bring all that a campaign can hold, which would keep everybody waiting at the gate.
  const { readRoomSeatOf } = await import('#storage/device/room/room-seat.ts')
  const { id, name } = getActiveCampaign()
  const seat = readRoomSeatOf(id)
  if (seat?.role !== 'dm') return undefined
  const { isAccessEnded } = await loadRoomTools()
  const { code, token } = seat
  try {
    await accountRequest('link', { code, token, name })
  } catch (error) {
    // The campaign outlives its room.
    if (isAccessEnded(error)) return undefined
    if (isAnswered(error) || !(error instanceof Error)) throw error
    return error
  }
  return undefined
}

/** Where the server has lost the room, the campaign goes on from the device's own copy. */
async function tellOfRoom({ message }: Error): Promise<void> {
  const isLost = message === seatSinceBackup
  if (isLost) await (await loadRoomTools()).disconnectRoom(true)
  const why = isLost
    ? 'Its room is gone, since this server was set back to older data. Here is all that this device has of the campaign: start a new room in Multiplayer, and invite your players again.'
    : `Its room isn’t in your account yet: ${message} To add it, press “Keep this campaign in my account” in My account.`
  toast.warning('The campaign is yours again.', { description: why, duration: Infinity })
}

const loadRoomTools = async () => (await import('#rooms/resume-room.ts')).loadRoomTools()

/** The one of the account's campaigns on this device that was open last. */
export function findOwnCampaign(userId: string): CampaignEntry | undefined {
  return sortByRecent(getCampaignRegistry().campaigns, readRecents()).find(
    ({ id }) => whoseCampaign(id, userId) === 'own',
  )
}

/** On a device whose open campaign is somebody else's: goes over to one of the account's own, a new one if need be. */
export function openOwnCampaign(userId: string): void {
  const own = findOwnCampaign(userId)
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
