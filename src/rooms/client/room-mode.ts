import type { CreatedRoom } from '#contract/rooms/room-answers.ts'
import { randomId } from '#contract/cryptography.ts'
import { sameCanonical } from '#model/base/canonical-json.ts'
import { must, refuse } from '#model/base/refusal.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { CampaignReport } from '#model/records/journal/campaign-report.ts'
import { recordOfText } from '#model/rules/journal/deferred-report.ts'
import { readCampaignIn } from '#storage/db/change-table.ts'
import { readOpenEncounters } from '#storage/db/encounter-records.ts'
import { getCampaignRegistry } from '#storage/device/campaign-registry.ts'
import { readRoomSeat, saveRoomSeat } from '#storage/device/room/room-seat.ts'
import { broadcastWorkspaceEvent } from '#storage/device/workspace-events.ts'
import { type ActionContext, captureActionContext } from '#storage/state/action-context.ts'
import { serverNow } from '#platform/server-clock.ts'
import { runDeviceCommand } from '#storage/ops/run-command.ts'
import { getActiveCampaign, getActiveCampaignId } from '#storage/state/active-campaign.ts'
import type { CampaignEntry } from '#storage/state/campaign-entries.ts'
import { isShut } from '#storage/device/whose.ts'
import { isGuestSession } from '#storage/state/guest-session.ts'
import { accountRequest } from '../account-service/account-request.ts'
import { cleanCampaignName } from '../campaign-names.ts'
import { getRoomState, hasPendingCommands, publishSeat, roomCredentials } from '../room-state-store.ts'
import { applyChange } from './apply-answer.ts'
import { guardedRoomClose, guardedRoomCreate, sectionedModeChange } from './ask-room.ts'
import { ensureFullHistory } from './full-history.ts'
import { startRoomPolling } from './follow-room.ts'
import { refreshRoomState } from './refresh-room.ts'
import { resetToLocal } from './return-to-local.ts'
import { takeDraftsAlong } from './share-encounters.ts'
import { shareMaps } from './share-maps.ts'
import { shareSessions, withoutSharing } from './share-sessions.ts'
import { actAlone, withRoomWriteLock } from './write-lock.ts'

/** Opens the campaign as a room, changes how it is played there, or closes the room and takes the campaign back. */
export function setRoomMode(mode: 'live' | 'turns' | 'local'): Promise<void> {
  return withRoomWriteLock(async () => {
    must(!hasPendingCommands(), 'Submit or export and discard pending actions before changing modes.')
    if (mode === 'local') {
      actAlone()
      if (readRoomSeat()) await withoutSharing(closeRoom)
      return
    }
    const live = mode === 'live'
    if (readRoomSeat()) await refreshRoomState(true)
    else await createRoom({ ...captureActionContext(), campaignName: sharedDeviceName() }, live)
    const room = getRoomState()
    if (room.viewOnly || room.live !== live)
      await applyChange(await sectionedModeChange({ ...roomCredentials(), live }))
  })
}

/** What players may be told of the name that the campaign has on this device. */
export function sharedDeviceName(): string | undefined {
  return cleanCampaignName(getActiveCampaign().name)
}

/** The campaign that a room is made of: it takes a while, and another one may be open by then. */
type Origin = Pick<ActionContext, 'campaignId' | 'databaseName'> & { campaignName: string | undefined }

const mostAttempts = 3

async function createRoom(origin: Origin, live: boolean): Promise<void> {
  const { campaignId, databaseName, campaignName } = origin
  for (let attempt = 1; attempt <= mostAttempts; attempt += 1) {
    const [table, encounters] = await readWhole(databaseName)
    const created = await guardedRoomCreate({
      name: 'Dungeon master',
      table: withoutSessions(table),
      live,
      ...(encounters.length > 0 && { encounters: [...encounters] }),
      ...(campaignName && { campaignName }),
    })
    expectOwn(campaignId)
    if (sameCanonical([table, encounters], await readWhole(databaseName)))
      return enterRoom(created, expectOwn(campaignId))
    // What was done on this device meanwhile would be lost with the room's first answer. Nobody knows of this room yet.
    const { code, token } = created
    await guardedRoomClose({ code, token })
    await accountRequest('remove', { kind: 'membership', id: code }, AbortSignal.timeout(15_000))
  }
  refuse('The campaign kept changing while its room was being made. Pause for a moment, then try again.')
}

const readWhole = (databaseName: string) =>
  Promise.all([readCampaignIn(databaseName), readOpenEncounters(databaseName)])

/**
 * Ended sessions are nearly all of a campaign that was played for years, too much for one request: they stay here, and
 * follow one by one (share-sessions.ts).
 */
function withoutSessions(table: CampaignTable): CampaignTable {
  const { reports, ...journal } = table.journal
  if (!reports) return table
  const named = reports.map(({ awaited: _, ...report }): CampaignReport =>
    report.snapshot.startsWith('{') || recordOfText(report) !== undefined
      ? { ...report, snapshot: '', awaited: true }
      : report,
  )
  return { ...table, journal: { ...journal, reports: named } }
}

async function enterRoom(created: CreatedRoom, { id, name }: CampaignEntry): Promise<void> {
  const own = { role: 'dm', purseIds: [], since: Date.now() } as const
  const seat = { ...created, ...own, revision: 0, pending: [], batchId: randomId() }
  saveRoomSeat(seat, id)
  must(id === getActiveCampaignId(), `The room is ready. Open “${name}” again to play there.`)
  await takeDraftsAlong(seat.code)
  publishSeat(seat)
  startRoomPolling()
  // Other windows that show the campaign go there as well.
  broadcastWorkspaceEvent()
  await refreshRoomState()
  void shareMaps()
  void shareSessions()
}

/** Somebody may have removed the campaign, or signed out. */
function expectOwn(campaignId: string): CampaignEntry {
  const campaign = getCampaignRegistry().campaigns.find(({ id }) => id === campaignId)
  const isOwn = campaign && !isGuestSession() && !isShut(campaignId)
  return isOwn ? campaign : refuse(leftToAccount)
}

const leftToAccount =
  'The campaign that this room was made of is no longer open to you on this device. The room is in My account → Campaigns.'

/** As the room does with its own: whatever the DM prepares until the next evening is no part of this one. */
async function endSessionHere(): Promise<void> {
  const isOver = ({ journal }: CampaignTable) => journal.sessions.every(({ endedAt }) => endedAt !== undefined)
  await runDeviceCommand({ kind: 'session', name: 'Play session', end: true }, { skip: isOver })
}

/** How often the DM's device catches up with players who go on while the room is being closed. */
const mostReadings = 5

async function closeRoom(): Promise<void> {
  for (let reading = 1; reading <= mostReadings; reading += 1) {
    const { viewOnly: hasEnded } = getRoomState()
    await ensureFullHistory(hasEnded ? 'the room was not closed' : 'the room was not closed and nothing was changed')
    // Closed already, from another device.
    const seat = readRoomSeat()
    if (!seat) return
    const { code, token, revision } = seat
    try {
      // The room archives what was played, and the DM takes that home as well.
      await guardedRoomClose({ code, token, revision, ...(!hasEnded && { keepOnline: true }) })
      if (hasEnded) return await endSessionHere().finally(() => resetToLocal(false, serverNow()))
      await refreshRoomState()
    } catch (error) {
      // What players did since then would be missing from this device's copy.
      const isBehind = error instanceof Error && error.message === 'The table changed.'
      if (!isBehind) throw error
    }
  }
  refuse('Players are still busy in the room, so it was not closed. Ask them to pause, then try again.')
}
