import type { SeatCredential } from '#contract/rooms/room-answers.ts'
import { refuse } from '#model/base/refusal.ts'
import { getActiveCampaign } from '#storage/state/active-campaign.ts'
import { accountRequest } from '../account-service/account-request.ts'
import { campaignTitle } from '../campaign-names.ts'
import { getRoomState, hasPendingCommands, roomCredentials } from '../room-state-store.ts'
import { refreshRoomState } from './refresh-room.ts'
import { sendPending } from './send-pending.ts'
import { withRoomWriteLock } from './write-lock.ts'

/** Saves this seat to the account that is signed in, so that the campaign can be found and resumed on any device. */
export async function saveMembershipLink(): Promise<void> {
  const credential = await syncedRoomCredentials()
  const { campaignName: roomName, ...room } = getRoomState()
  const name = campaignTitle({ deviceName: getActiveCampaign().name, ...room, roomName })
  await accountRequest('link', { ...credential, name })
}

/** The seat's credential, once the room has what was done in Live mode: another device would go on without it. */
function syncedRoomCredentials(): Promise<SeatCredential> {
  return withRoomWriteLock(async () => {
    await refreshRoomState()
    if (getRoomState().live && hasPendingCommands()) await sendPending().catch(() => refuse(notSynced))
    return roomCredentials()
  })
}

const notSynced =
  'Campaign changes have not synced. They are kept on this device. Open Multiplayer to retry, then save this membership again.'
