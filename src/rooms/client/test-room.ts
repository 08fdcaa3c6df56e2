import type { TestSetup } from '#model/rules/party/test-setup.ts'
import { must } from '#model/base/refusal.ts'
import { anybodysKey, keepValue, readValue } from '#platform/device-values.ts'
import { deleteCampaignDb } from '#storage/db/campaign-db.ts'
import { openCampaign } from '#storage/device/campaign-registry.ts'
import { defaultSeat, setSeat } from '#storage/device/seat.ts'
import { writeDeviceTable } from '#storage/ops/whole-campaign.ts'
import { getActiveCampaign, getActiveCampaignId } from '#storage/state/active-campaign.ts'
import { accountRequest } from '../account-service/account-request.ts'
import { getRoomState, hasPendingCommands, publishNoRoom } from '../room-state-store.ts'
import { discardPending } from './pending-actions.ts'
import { refreshRoomState } from './refresh-room.ts'
import { resumeAccountCampaign } from './resume-membership.ts'
import { emptyRoomTable } from './return-to-local.ts'
import { setRoomMode } from './room-mode.ts'
import { actAlone, withRoomWriteLock } from './write-lock.ts'

/*
 * The site's owner tries things out in a room of its own, and comes back to the campaign of before.
 */

/** The campaign that was open before the test. */
const beforeKey = anybodysKey('coinreckon.before-test')

const assertNothingPending = () => must(!hasPendingCommands(), 'Resolve pending actions before changing Test mode.')

/** Opens a new Test campaign on this device; the page loads anew with it. */
export async function startTestMode(setup: TestSetup): Promise<void> {
  assertNothingPending()
  const seat = await accountRequest('owner/test-mode', { action: 'create', ...setup })
  keepValue(beforeKey, getActiveCampaignId())
  await resumeAccountCampaign(seat)
}

/** Closes the room, and empties this device's copy of its campaign. */
export async function leaveTestMode(): Promise<void> {
  assertNothingPending()
  const test = getActiveCampaign()
  await setRoomMode('local')
  // Another campaign may have been opened here meanwhile, and stays open as it is.
  if (getActiveCampaignId() !== test.id) return deleteCampaignDb(test.db)
  await writeDeviceTable(emptyRoomTable())
  setSeat({ ...defaultSeat, openedAt: Date.now() })
  // Screens read the campaign again.
  publishNoRoom()
  const before = readValue(beforeKey)
  if (before !== null) openCampaign(before)
}

/**
 * Lets the Test campaign begin again. What this device hasn't sent yet belonged to the old one, and so does what is on
 * its way: that arrives first, or it would count in the new one.
 */
export function resetTestMode(): Promise<void> {
  return withRoomWriteLock(async () => {
    actAlone()
    const { code, revision } = getRoomState()
    await accountRequest('owner/test-mode', { action: 'reset', code, revision })
    await (hasPendingCommands() ? discardPending() : refreshRoomState())
  })
}
