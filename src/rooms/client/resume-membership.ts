import type { ResumedSeat } from '#contract/accounts/account-operations.ts'
import { randomId } from '#contract/cryptography.ts'
import { must, refuse } from '#model/base/refusal.ts'
import { joinNames } from '#model/base/text.ts'
import type { Command } from '#model/engine/vocabulary.ts'
import { keepValue, type KeptKey, parseValue, readValue } from '#platform/device-values.ts'
import { continueLargeLoad } from '#platform/large-load.ts'
import { reloadHomeWithResume } from '#platform/navigation-resume.ts'
import { tellAfterLoad } from '#platform/tell-after-load.ts'
import { closeCampaignDb, deleteCampaignDb, isCampaignStored } from '#storage/db/campaign-db.ts'
import { copyDatabase, forgetRoomCopy, stateSinceRoom } from '#storage/db/room-copy.ts'
import { getCampaignRegistry, selectAccountCampaign, setCampaignApart } from '#storage/device/campaign-registry.ts'
import { archivedTurn } from '#storage/device/room/device-copies.ts'
import { shareSeat } from '#storage/device/room/last-seats.ts'
import {
  forgetRoomSeat,
  readRoomSeat,
  readRoomSeatOf,
  roomSeatKey,
  type RoomSeat,
  saveRoomSeat,
} from '#storage/device/room/room-seat.ts'
import { sameRoomCommand } from '#storage/device/room/same-room-command.ts'
import { defaultSeat } from '#storage/device/seat.ts'
import { broadcastWorkspaceEvent } from '#storage/device/workspace-events.ts'
import { getActiveCampaignId } from '#storage/state/active-campaign.ts'
import { isShut, ownerKey, verifiedAccountId } from '#storage/device/whose.ts'
import { isGuestSession, setGuestSession } from '#storage/state/guest-session.ts'
import { libraryCampaignName } from '../campaign-names.ts'
import { opening } from '../resume-member.ts'
import { sectionedRoomRead } from './ask-room.ts'
import { stopRoomPolling } from './poll-loop.ts'
import { sendLeftMessages } from './submit.ts'
import { type RoomAnswer, readRoomResponse } from './validate-answer.ts'
import { actAlone, withRoomWriteLock } from './write-lock.ts'

type SavedTurn = Pick<RoomSeat, 'pending' | 'batchId' | 'revision'>

/** Takes up a seat that the account has in a room, on whatever device; the page loads anew with its campaign. */
export async function resumeAccountCampaign(membership: ResumedSeat, reload = reloadHomeWithResume): Promise<void> {
  await withRoomWriteLock(() => takeUpSeat(membership))
  reload()
}

async function takeUpSeat({ userId, code, token, seatId, name }: ResumedSeat): Promise<void> {
  actAlone()
  must(userId === verifiedAccountId(), 'Sign in to the account that owns this saved campaign.')
  const current = readRoomSeat()
  assertMayLeave(current, { code, token, seatId })
  await sendLeftMessages()
  // Whoever stopped loading this campaign wants it now.
  continueLargeLoad()
  const room = await sectionedRoomRead({ code, token })
  must(Array.isArray(parseValue(room.draft)), 'The saved turn could not be read. Retry account resume.')
  const answer = await readRoomResponse(room)
  const { remote } = answer
  const role = remote.seats.find(({ id }) => id === remote.seatId)?.role ?? refuse(changedText)
  const isOwn = remote.code === code && remote.seatId === seatId && (remote.userId ?? userId) === userId
  must(isOwn && (role === 'dm' || remote.purseIds.length > 0), changedText)

  const campaignId = await findRoomCampaign(code, `account-${userId}-${code}`)
  const stored = readRoomSeatOf(campaignId)
  const isCurrentFirst = current && (current.pending.length > 0 || role === 'player')
  const local = isCurrentFirst ? current : stored
  const { needsRecovery, ...turn } = mergeSavedTurn(local, answer, { token, role })
  must(
    role === 'dm' || !needsRecovery,
    'Your unsynced player changes are still in this session. Export them in Multiplayer before changing seats.',
  )
  const { purseIds, shopIds, sessionId } = remote
  const seat = { code, token, seatId, userId, role, purseIds, sessionId: remote.playSession ?? sessionId, ...turn }
  if (role === 'dm') {
    const isApart = stored !== local && campaignId !== getActiveCampaignId()
    const texts = [needsRecovery ? local : null, isApart ? stored : null].flatMap((left) =>
      left && left.pending.length > 0 ? [archivedTurn(left, { campaignId, userId })] : [],
    )
    // Without its seat, the campaign would be an empty one.
    texts.push([roomSeatKey(campaignId), JSON.stringify(seat)], [ownerKey(campaignId), userId])
    const ownSeat = { ...defaultSeat, purseIds, shopIds, openedAt: Date.now() }
    const ownName = libraryCampaignName({ name, code })
    const database = await keepOwnChanges(campaignId, code, ownName)
    try {
      withKeptTexts(texts, () => selectAccountCampaign(campaignId, ownName, ownSeat, database))
    } catch (error) {
      if (database !== undefined) await deleteCampaignDb(database)
      throw error
    }
    // Other windows that show the campaign go there as well.
    broadcastWorkspaceEvent('data', campaignId)
    // A player's seat in this window would take the page back to its room.
    if (isGuestSession()) forgetRoomSeat()
  } else saveRoomSeat(shareSeat(seat))
  stopRoomPolling()
  setGuestSession(role === 'player')
  await closeCampaignDb()
}

/**
 * The campaign of this device that the room goes on in, with its books, its backups and whatever other windows show of it:
 * the one that is played there, or that has left it and wasn't changed since. Only without one, the room gets its own.
 */
async function findRoomCampaign(code: string, ownId: string): Promise<string> {
  const campaigns = getCampaignRegistry().campaigns.filter(({ id }) => !isShut(id))
  if (campaigns.some(({ id }) => id === ownId)) return ownId
  for (const { id, db } of campaigns) {
    const seat = readRoomSeatOf(id)
    const isThere = seat
      ? seat.code === code && seat.role === 'dm'
      : (await isCampaignStored(db)) && (await stateSinceRoom(db, code)) === 'same'
    if (isThere) return id
  }
  return ownId
}

/**
 * What was done on this device after the campaign had left its room is nowhere else, and the room's first answer would
 * replace it: it stays in a campaign of its own. So does what went on in another room since, and a namesake, which may have
 * come from a backup. Gives the database that the room's copy has to go on in.
 */
async function keepOwnChanges(campaignId: string, code: string, roomName: string): Promise<string | undefined> {
  const names: string[] = []
  let database: string | undefined
  const { campaigns } = getCampaignRegistry()
  const isNew = campaigns.every(({ id }) => id !== campaignId)
  for (const campaign of campaigns) {
    const { id, db } = campaign
    const isCopy = id === campaignId
    if (isShut(id) || readRoomSeatOf(id) || !(await isCampaignStored(db))) continue
    const left = await stateSinceRoom(db, code)
    if (isCopy && left === 'same') continue
    const state = left ?? (isCopy || campaign.name === roomName ? await stateSinceRoom(db) : undefined)
    if (!state) continue
    if (isCopy || (left && isNew && database === undefined)) {
      database = `velto-${randomId()}`
      opening.write({ code, step: 'Keeping what you changed on this device…' })
      // With the books and all else that no room has.
      await copyDatabase(db, database)
    }
    // Two of one name couldn't be told apart, even where nothing was changed.
    const ownName = setCampaignApart(campaign, isCopy ? randomId() : id)
    if (state === 'changed') names.push(ownName)
    await forgetRoomCopy(db)
  }
  if (names.length > 0)
    tellAfterLoad(
      `What you changed on this device without the room is in ${joinNames(names.map((name) => `“${name}”`))}. To play on with that, leave this room online, open that campaign and start a new room.`,
    )
  return database
}

/** Keeps texts on this device and goes on; where there is no room for all of it, everything stays as it was. */
function withKeptTexts(texts: readonly (readonly [key: KeptKey, text: string])[], goOn: () => void): void {
  const before = texts.map(([key]) => [key, readValue(key)] as const)
  try {
    for (const [key, text] of texts) must(keepValue(key, text), noRoom)
    goOn()
  } catch (error) {
    for (const [key, text] of before) keepValue(key, text)
    throw error
  }
}

const noRoom =
  'This browser has no space left for this campaign, so nothing was changed. Free some storage, then try again.'
const changedText = 'This membership has changed. Refresh your account library.'

function assertMayLeave(current: RoomSeat | null, next: Pick<RoomSeat, 'code' | 'token' | 'seatId'>): void {
  if (!current || current.pending.length === 0) return
  must(current.code === next.code, 'Submit or resolve your pending actions before switching campaigns.')
  must(
    current.role === 'dm' || (current.seatId === next.seatId && current.token === next.token),
    'Export your unsynced player changes in Multiplayer before changing seats.',
  )
}

/**
 * Puts what the room holds for the end of the turn together with what this device has of the same seat. What can't go
 * together is left out, and needs a recovery copy.
 */
function mergeSavedTurn(
  local: RoomSeat | null,
  { remote, draft }: RoomAnswer,
  { token, role }: Pick<RoomSeat, 'token' | 'role'>,
): SavedTurn & { needsRecovery: boolean } {
  const { code, seatId, revision } = remote
  const isSameSeat = local?.code === code && local.seatId === seatId && local.token === token && local.role === role
  const done = new Set(remote.acknowledged)
  const isOpen = ({ id }: Command) => !done.has(id)
  const saved = draft.filter(isOpen)
  const kept = isSameSeat ? local.pending.filter(isOpen) : []
  const twin = (command: Command) => saved.find(({ id }) => id === command.id)
  const isConflict = kept.some((command) => {
    const other = twin(command)
    return other && !sameRoomCommand(other, command)
  })
  const hasWork = local !== null && local.pending.length > 0
  const needsRecovery = hasWork && (!isSameSeat || local.revision > revision || isConflict)
  const pending = needsRecovery ? saved : [...saved, ...kept.filter((command) => !twin(command))]
  const isUnchanged =
    isSameSeat &&
    !needsRecovery &&
    pending.length > 0 &&
    pending.length === local.pending.length &&
    pending.every((command, index) => local.pending[index]?.id === command.id)
  return {
    pending,
    batchId: isUnchanged ? local.batchId : randomId(),
    // The device's copy has to be written anew with these actions on top.
    revision: pending.length > 0 ? -1 : 0,
    needsRecovery,
  }
}
