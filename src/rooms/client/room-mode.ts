import { randomId } from '#contract/cryptography.ts'
import { must, refuse } from '#model/base/refusal.ts'
import { diffToPatch } from '#model/rules/patch/diff-to-patch.ts'
import { getCampaignRegistry } from '#storage/device/campaign-registry.ts'
import { readRoomSeat, saveRoomSeat } from '#storage/device/room/room-seat.ts'
import { readDeviceTable } from '#storage/ops/read-device.ts'
import { withId } from '#storage/ops/run-command.ts'
import { cleanCampaignName } from '../campaign-names.ts'
import { getRoomState, hasPendingCommands, publishSeat, roomCredentials } from '../room-state-store.ts'
import { applyRoomResponse } from './apply-answer.ts'
import { guardedRoomClose, guardedRoomCreate, sectionedModeChange } from './ask-room.ts'
import { ensureFullHistory } from './full-history.ts'
import { refreshRoomState, startRoomPolling } from './refresh-room.ts'
import { resetToLocal } from './return-to-local.ts'
import { shareMaps } from './share-maps.ts'
import { submitBatch } from './submit.ts'
import { withRoomWriteLock } from './write-lock.ts'

/** Opens the campaign as a room, changes how it is played there, or closes the room and takes the campaign back. */
export function setRoomMode(mode: 'live' | 'turns' | 'local'): Promise<void> {
  return withRoomWriteLock(async () => {
    must(!hasPendingCommands(), 'Submit or export and discard pending actions before changing modes.')
    if (mode === 'local') {
      if (readRoomSeat()) await closeRoom()
      return
    }
    if (readRoomSeat()) await refreshRoomState(true)
    else await createRoom()
    const live = mode === 'live'
    const room = getRoomState()
    if (room.viewOnly || room.live !== live)
      await applyRoomResponse(await sectionedModeChange({ ...roomCredentials(), live }))
  })
}

/** What players may be told of the name that the campaign has on this device. */
export function sharedDeviceName(): string | undefined {
  const { campaigns, activeId } = getCampaignRegistry()
  return cleanCampaignName(campaigns.find(({ id }) => id === activeId)?.name)
}

async function createRoom(): Promise<void> {
  const campaignName = sharedDeviceName()
  const table = await readDeviceTable()
  const created = await guardedRoomCreate({ name: 'Dungeon master', table, ...(campaignName && { campaignName }) })
  // What was done on this device while the room was being made would be lost with its first answer.
  const meanwhile = diffToPatch(table, await readDeviceTable())
  const pending = meanwhile.changes.length > 0 ? [withId(meanwhile)] : []
  const fresh = { purseIds: [], revision: 0, pending, batchId: randomId() }
  const seat = { ...created, role: 'dm', ...fresh } as const
  saveRoomSeat(seat)
  publishSeat(seat)
  startRoomPolling()
  await refreshRoomState()
  if (hasPendingCommands()) await submitBatch()
  void shareMaps()
}

/** How often the DM's device catches up with players who go on while the room is being closed. */
const mostReadings = 5

async function closeRoom(): Promise<void> {
  for (let reading = 1; reading <= mostReadings; reading += 1) {
    await ensureFullHistory('the room was not closed and nothing was changed')
    // Closed already, from another device.
    const seat = readRoomSeat()
    if (!seat) return
    const { code, token, revision } = seat
    try {
      await guardedRoomClose({ code, token, revision })
      return await resetToLocal(false)
    } catch (error) {
      // What players did since then would be missing from this device's copy.
      const isBehind = error instanceof Error && error.message === 'The table changed.'
      if (!isBehind) throw error
    }
  }
  refuse('Players are still busy in the room, so it was not closed. Ask them to pause, then try again.')
}
