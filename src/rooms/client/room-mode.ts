import { randomId } from '#contract/cryptography.ts'
import { sameCanonical } from '#model/base/canonical-json.ts'
import { deepFreeze } from '#model/base/frozen.ts'
import { must, Refusal, refuse } from '#model/base/refusal.ts'
import { applyCommand } from '#model/engine/apply-command.ts'
import type { Command } from '#model/engine/vocabulary.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { diffToPatch, type PatchChange } from '#model/rules/patch/diff-to-patch.ts'
import { readCampaignIn } from '#storage/db/change-table.ts'
import { getCampaignRegistry } from '#storage/device/campaign-registry.ts'
import { readRoomSeat, saveRoomSeat } from '#storage/device/room/room-seat.ts'
import { defaultSeat, localActor } from '#storage/device/seat.ts'
import { broadcastWorkspaceEvent } from '#storage/device/workspace-events.ts'
import { withId } from '#storage/ops/run-command.ts'
import { type ActionContext, captureActionContext } from '#storage/state/action-context.ts'
import { getActiveCampaignId } from '#storage/state/active-campaign.ts'
import type { CampaignEntry } from '#storage/state/campaign-entries.ts'
import { belongsToSomebodyElse } from '#storage/state/campaign-owner.ts'
import { isGuestSession } from '#storage/state/guest-session.ts'
import { accountRequest } from '../account-service/account-request.ts'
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
    else await createRoom({ ...captureActionContext(), campaignName: sharedDeviceName() })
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

/** The campaign that a room is made of: it takes a while, and another one may be open by then. */
type Origin = Pick<ActionContext, 'campaignId' | 'databaseName'> & { campaignName: string | undefined }

async function createRoom(origin: Origin): Promise<void> {
  const { campaignId, databaseName, campaignName } = origin
  const table = await readCampaignIn(databaseName)
  const created = await guardedRoomCreate({ name: 'Dungeon master', table, ...(campaignName && { campaignName }) })
  expectOwn(campaignId)
  // What was done on this device while the room was being made would be lost with its first answer.
  const now = await readCampaignIn(databaseName)
  const { name } = expectOwn(campaignId)
  const pending = now === table ? [] : patchTo(now, table)
  if (!pending) {
    const { code, token } = created
    await guardedRoomClose({ code, token })
    // Nobody knows of it yet.
    await accountRequest('remove', { kind: 'membership', id: code })
    return createRoom(origin)
  }
  const seat = { ...created, role: 'dm', purseIds: [], revision: 0, pending, batchId: randomId() } as const
  saveRoomSeat(seat, campaignId)
  must(campaignId === getActiveCampaignId(), `The room is ready. Open “${name}” again to play there.`)
  publishSeat(seat)
  startRoomPolling()
  // Other windows that show the campaign go there as well.
  broadcastWorkspaceEvent()
  await refreshRoomState()
  if (hasPendingCommands()) await submitBatch()
  void shareMaps()
}

/** Somebody may have removed the campaign, or signed out. */
function expectOwn(campaignId: string): CampaignEntry {
  const campaign = getCampaignRegistry().campaigns.find(({ id }) => id === campaignId)
  const isOwn = campaign && !isGuestSession() && !belongsToSomebodyElse(campaignId)
  return isOwn ? campaign : refuse(leftToAccount)
}

const leftToAccount =
  'The campaign that this room was made of is no longer open to you on this device. The room is in My account → Campaigns.'

/** A room keeps the rolls beside its campaign. */
const asOnline = ({ purses, ...table }: CampaignTable): CampaignTable =>
  deepFreeze({ ...table, purses: purses.map(({ rolls: _, ...purse }) => purse) })

/** What no patch brings. */
const ownWaysOnly = ({ notes, purses }: CampaignTable) => [notes, purses.flatMap(({ rolls = [] }) => rolls)]

/** Pictures make a change large, and browsers keep little of what waits for a room. */
const longestPatch = 500_000

/** Brings a room's campaign to where the device's is; undefined where that takes more than a patch. */
function patchTo(now: CampaignTable, table: CampaignTable): Command[] | undefined {
  if (!sameCanonical(ownWaysOnly(table), ownWaysOnly(now))) return undefined
  const [before, after] = [asOnline(table), asOnline(now)]
  const difference = diffToPatch(before, after)
  if (difference.changes.length === 0) return []
  if (JSON.stringify(difference).length > longestPatch) return undefined
  try {
    const patch = withId(difference)
    const there = applyCommand(before, localActor(defaultSeat), patch, { preview: true })
    // The patch itself may leave an event.
    const isLeft = ({ id }: PatchChange) => !id.startsWith('journal:["events"')
    return diffToPatch(there, after).changes.some(isLeft) ? undefined : [patch]
  } catch (error) {
    if (error instanceof Refusal) return undefined
    throw error
  }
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
