import type { EncountersAnswer } from '#contract/rooms/room-answers.ts'
import { must, refuse } from '#model/base/refusal.ts'
import { joinEncounters, type RoomEncounter } from '#model/rules/encounters/room-encounter.ts'
import type { CampaignBackup } from '#storage/backup/campaign-backup.ts'
import { exportDeviceCampaign } from '#storage/backup/export-campaign.ts'
import { readCampaign } from '#storage/db/change-table.ts'
import { holdRoomEncounters } from '#storage/db/encounter-records.ts'
import { readRoomSeat } from '#storage/device/room/room-seat.ts'
import { hasPendingCommands } from '../room-state-store.ts'
import { awaitsOtherDevice, hasUnloadedHistory } from '../history/held-history.ts'
import { loadAllHistory } from '../history/load-history.ts'
import { rewriteDeviceCopy } from './apply-answer.ts'
import { askForEncounters } from './ask-room.ts'
import { lacksHistory } from './history-notice.ts'
import { sendWaitingEncounters } from './room-encounters.ts'
import { ownEncountersIn } from './share-encounters.ts'
import { keepMaps } from './share-maps.ts'
import { refreshRoomState } from './refresh-room.ts'
import { sendWaiting } from './send-pending.ts'
import { orWayOut } from './way-out.ts'
import { actAlone, withRoomWriteLock } from './write-lock.ts'

/** Makes sure that this device has all that the room has, before a step after which it couldn't be fetched any more. */
export async function ensureFullHistory(reason: string, mayAwait = false): Promise<void> {
  await ensureFullRecords(reason, mayAwait)
  if (readRoomSeat()) await keepMaps()
  await keepEncounters()
}

/** How often they are read anew while the campaign goes on changing. */
const mostReadings = 5

/** Fetches the room's encounters, as they are with the device's copy: what they handed out is in both, or in neither. */
async function keepEncounters(): Promise<void> {
  if (readRoomSeat()?.role === 'dm') await sendWaitingEncounters()
  for (let reading = 1; reading <= mostReadings; reading += 1) {
    const seat = readRoomSeat()
    if (seat?.role !== 'dm') return
    const { code, token } = seat
    const parts: RoomEncounter[] = []
    const revisions = new Set([seat.revision])
    let answer: EncountersAnswer | undefined
    do {
      answer = await askForEncounters({ code, token, ...(answer?.next && { after: answer.next }) })
      parts.push(...answer.encounters)
      revisions.add(answer.revision)
    } while (answer.next)
    if (revisions.size === 1) {
      const known = await ownEncountersIn(code)
      return holdRoomEncounters({ revision: seat.revision, encounters: joinEncounters(parts), known })
    }
    await refreshRoomState()
  }
  refuse('The campaign goes on changing, so its encounters can’t be copied. Ask the others to pause, then try again.')
}

/**
 * The same before somebody signs out, or deletes the room: then nothing can be fetched any more either. What the room
 * still waits for is safe on the device that is sending it.
 */
export function ensureHistoryForChange(): Promise<void> {
  return withRoomWriteLock(() => {
    actAlone()
    return orWayOut(() => ensureFullHistory('nothing was changed', true))
  })
}

/** For an export of what happened, which needs no maps. */
export async function ensureHistoryForExport(): Promise<void> {
  const ensure = () => ensureFullRecords('the export would be incomplete. Nothing was downloaded')
  await withRoomWriteLock(() => orWayOut(ensure))
}

async function ensureFullRecords(reason: string, mayAwait = false): Promise<void> {
  if (readRoomSeat()) await refreshRoomState()
  if (readRoomSeat()) {
    await loadAllHistory()
    if (awaitsOtherDevice()) {
      must(
        mayAwait,
        `Ended sessions of this campaign are still on their way to the room from another device, so ${reason}. Try again when all have arrived.`,
      )
      return rewriteDeviceCopy()
    }
    must(
      !hasUnloadedHistory(),
      `Part of this campaign's earlier history could not be loaded, so ${reason}. Check the connection and try again.`,
    )
    await rewriteDeviceCopy()
  }
  must(
    !lacksHistory(await readCampaign()),
    `Part of this campaign's earlier history is not loaded on this device, so ${reason}. Open the shared campaign and try again.`,
  )
}

/** The campaign as a backup file; a room's is read anew first. */
export function buildCampaignBackup(): Promise<CampaignBackup> {
  return copyWholeRoom(exportDeviceCampaign)
}

/** Takes a copy of the campaign once this device has all that the room has. */
export function copyWholeRoom<Copy>(take: () => Promise<Copy>): Promise<Copy> {
  return orWayOut(() => copyRoom(take))
}

async function copyRoom<Copy>(take: () => Promise<Copy>): Promise<Copy> {
  // They may take minutes, in which the DM goes on playing.
  await keepMaps()
  return withRoomWriteLock(async () => {
    if (readRoomSeat()) await refreshRoomState()
    assertNothingPending()
    await ensureFullHistory('the copy would be incomplete. Nothing was saved')
    // What the DM did meanwhile is part of the copy once the room has it.
    actAlone()
    await sendWaiting()
    assertNothingPending()
    return take()
  })
}

function assertNothingPending(): void {
  must(
    !hasPendingCommands(),
    'Submit or resolve your pending actions before saving a campaign backup. Use Export pending actions to preserve an unfinished turn.',
  )
}
