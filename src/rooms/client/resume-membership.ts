import type { ResumedSeat } from '#contract/accounts/account-operations.ts'
import { randomId } from '#contract/cryptography.ts'
import { must, refuse } from '#model/base/refusal.ts'
import type { Command } from '#model/engine/vocabulary.ts'
import { keepValue } from '#platform/device-values.ts'
import { continueLargeLoad } from '#platform/large-load.ts'
import { reloadHomeWithResume } from '#platform/navigation-resume.ts'
import { closeCampaignDb } from '#storage/db/campaign-db.ts'
import { selectAccountCampaign } from '#storage/device/campaign-registry.ts'
import { accountRecoveryPrefix } from '#storage/device/room/recovery-copies.ts'
import { readRoomSeat, readRoomSeatOf, type RoomSeat, saveRoomSeat } from '#storage/device/room/room-seat.ts'
import { sameRoomCommand } from '#storage/device/room/same-room-command.ts'
import { defaultSeat } from '#storage/device/seat.ts'
import { getActiveCampaignId } from '#storage/state/active-campaign.ts'
import { ownerKey } from '#storage/state/campaign-owner.ts'
import { setGuestSession } from '#storage/state/guest-session.ts'
import { verifiedAccountId } from '#storage/state/verified-account.ts'
import { sectionedRoomRead } from './ask-room.ts'
import { stopRoomPolling } from './poll-loop.ts'
import { type RoomAnswer, validateRoomResponse } from './validate-answer.ts'
import { withRoomWriteLock } from './write-lock.ts'

type SavedTurn = Pick<RoomSeat, 'pending' | 'batchId' | 'revision'>

/** Takes up a seat that the account has in a room, on whatever device; the page loads anew with its campaign. */
export async function resumeAccountCampaign(membership: ResumedSeat): Promise<void> {
  await withRoomWriteLock(() => takeUpSeat(membership))
  reloadHomeWithResume()
}

async function takeUpSeat({ userId, code, token, seatId, name }: ResumedSeat): Promise<void> {
  must(userId === verifiedAccountId(), 'Sign in to the account that owns this saved campaign.')
  const current = readRoomSeat()
  assertMayLeave(current, { code, token, seatId })
  // Whoever stopped loading this campaign wants it now.
  continueLargeLoad()
  const answer = validateRoomResponse(await sectionedRoomRead({ code, token }))
  const { remote } = answer
  const role = remote.seats.find(({ id }) => id === remote.seatId)?.role ?? refuse(changedText)
  const isOwn = remote.code === code && remote.seatId === seatId && (remote.userId ?? userId) === userId
  must(isOwn && (role === 'dm' || remote.purseIds.length > 0), changedText)

  const campaignId = `account-${userId}-${code}`
  const stored = readRoomSeatOf(campaignId)
  const isCurrentFirst = current && (current.pending.length > 0 || role === 'player')
  const local = isCurrentFirst ? current : stored
  const { needsRecovery, ...turn } = mergeSavedTurn(local, answer, { token, role })
  must(
    role === 'dm' || !needsRecovery,
    'Your unsynced player changes are still in this session. Export them in Multiplayer before changing seats.',
  )
  if (local && needsRecovery) archiveTurn(local, { campaignId, userId })
  if (role === 'dm' && stored && stored !== local && campaignId !== getActiveCampaignId())
    archiveTurn(stored, { campaignId, userId })

  stopRoomPolling()
  setGuestSession(role === 'player')
  await closeCampaignDb()
  const { purseIds, shopIds, sessionId } = remote
  if (role === 'dm') {
    keepValue(ownerKey(campaignId), userId)
    selectAccountCampaign(campaignId, name, { ...defaultSeat, purseIds, shopIds, openedAt: Date.now() })
  }
  saveRoomSeat({ code, token, seatId, userId, role, purseIds, sessionId: remote.playSession ?? sessionId, ...turn })
}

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
export function mergeSavedTurn(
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

/** Keeps what a seat did and its room never took, before this device goes over to another state of it. */
function archiveTurn(
  { code, seatId, batchId, pending: commands }: RoomSeat,
  { campaignId, userId }: { campaignId: string; userId: string },
): void {
  if (commands.length === 0) return
  const copy = { userId, code, seatId, batchId, commands, exportedAt: Date.now(), separateSeat: true }
  must(
    keepValue(`${accountRecoveryPrefix}${campaignId}.${batchId}.${randomId()}`, JSON.stringify(copy)),
    'This browser has no room left to keep your unsent actions, so nothing was changed.',
  )
}
