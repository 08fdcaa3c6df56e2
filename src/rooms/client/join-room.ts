import { randomId } from '#contract/cryptography.ts'
import { must } from '#model/base/refusal.ts'
import { saveDeviceBackup } from '#storage/backup/device-backups.ts'
import { exportDeviceCampaign } from '#storage/backup/export-campaign.ts'
import { closeCampaignDb } from '#storage/db/campaign-db.ts'
import { readRoomSeat, saveRoomSeat } from '#storage/device/room/room-seat.ts'
import { readSeatLock } from '#storage/lock/seat-lock.ts'
import { getActiveCampaignId } from '#storage/state/active-campaign.ts'
import { isGuestSession, setGuestSession } from '#storage/state/guest-session.ts'
import { hasPendingCommands, publishSeat } from '../room-state-store.ts'
import { guardedRoomJoin } from './ask-room.ts'
import { ensureFullHistory } from './full-history.ts'
import { readInvitation } from './look-up-room.ts'
import { startRoomPolling } from './follow-room.ts'
import { refreshRoomState } from './refresh-room.ts'
import { withRoomWriteLock } from './write-lock.ts'

interface NewPlayer {
  /** The character to play. */
  purseId: string
  name: string
  /** Lets somebody back in whom the DM had sent away. */
  invitation?: string
  sessionId?: string
}

/** Takes a seat in a room. Its campaign lives in this window alone; the device's own campaigns stay as they are. */
export function joinRoom(codeInput: string, { purseId, name, invitation, sessionId }: NewPlayer): Promise<void> {
  return withRoomWriteLock(async () => {
    must(!hasPendingCommands(), 'Resolve pending changes before joining another campaign.')
    if (!isGuestSession()) await backUpOwnCampaign(codeInput.trim().toUpperCase())
    const room = readInvitation(codeInput, sessionId)
    const joined = await guardedRoomJoin({ ...room, purseId, name, invitation })
    setGuestSession(true)
    await closeCampaignDb()
    const { code } = room
    const seat = { ...joined, code, role: 'player', revision: 0, pending: [], batchId: randomId() } as const
    saveRoomSeat(seat)
    publishSeat(seat)
    startRoomPolling()
    await refreshRoomState()
  })
}

async function backUpOwnCampaign(room: string): Promise<void> {
  const lock = await readSeatLock()
  if (lock?.protectSaves) return
  if (readRoomSeat()) await ensureFullHistory('you did not join and nothing was changed')
  const file = await exportDeviceCampaign()
  await saveDeviceBackup({ name: `Before joining room ${room}`, campaignId: getActiveCampaignId(), file })
}
