import { must } from '#model/base/refusal.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { failureText } from '#platform/failure-text.ts'
import { createListeners } from '#platform/listeners.ts'
import { showNotice } from '#platform/notices.ts'
import { whileFollowed } from '#platform/while-followed.ts'
import { recoveryState } from '#storage/device/room/recovery-copies.ts'
import { expectRoomSeat, readRoomSeat, type RoomSeat } from '#storage/device/room/room-seat.ts'
import { readStoredSeat, seatFromRoomSeat, setSeat } from '#storage/device/seat.ts'
import { isGuestSession } from '#storage/state/guest-session.ts'
import { isPreviewing, subscribePlayerPreview } from '#storage/state/preview.ts'
import { setRoomLink } from '#storage/state/room-link.ts'
import { getDefaultRoomState, type RoomState, sameRoomState } from '#storage/state/room-state.ts'
import { accountChangedEvent } from './account-service/account-request.ts'
import { handBackHalfWritten } from './hand-back.ts'

/*
 * What screens know of shared play. It is there from the start, while the rest of the client loads when there is a room.
 */

const { subscribe, notify: tellScreens } = createListeners()
let state = getDefaultRoomState()

/** Takes up what is new, and what the device knows of recovery copies; the very same state as before if that is nothing. */
function update(patch: Partial<RoomState>): RoomState {
  const next = { ...state, ...patch, ...recoveryState() }
  if (!sameRoomState(state, next)) state = next
  return state
}

/** Tells what is new in the room. `notify` makes those who show the campaign read it again. */
export function publishRoomState(patch: Partial<RoomState>, notify = true): void {
  const before = state
  const isNews = update(patch) !== before
  if (state.code !== before.code) handBackHalfWritten()
  if (isNews) tellNotices(before, state)
  const { joined, mine, live, who, code, seatId, pending } = state
  const viewOnly = state.viewOnly && state.role === 'player'
  const isTroubled = state.error !== ''
  setRoomLink(joined ? { joined, mine, live, who, code, seatId, viewOnly, pending, isTroubled } : undefined, notify)
  if (isNews) tellScreens()
}

/** Makes everything in this window go by a seat whose room hasn't answered yet. */
export function publishSeat(seat: RoomSeat): void {
  const { code, sessionId = '', role, seatId, live = false, pending } = seat
  const ownSeat = seatFromRoomSeat(readStoredSeat(), seat)
  if (ownSeat) setSeat(ownSeat)
  const status = pending.length > 0 ? 'pending' : 'saving'
  publishRoomState({ joined: true, code, sessionId, role, seatId, live, pending: pending.length, status, lastSync: 0 })
}

/**
 * Whether this device has the campaign of its room. One that it never had, or a guest's after the page was loaded anew, is
 * empty until the room answers, as if all of it were gone.
 */
export function hasRoomCampaign({ purses }: CampaignTable): boolean {
  const isKept = !isGuestSession() && (readRoomSeat()?.revision ?? 0) > 0
  return state.lastSync > 0 || purses.length > 0 || isKept
}

/** The way out of a room. */
export function publishNoRoom(): void {
  publishRoomState(getDefaultRoomState())
}

/** Looks at the recovery copies anew. */
export function republishRoomState(): void {
  publishRoomState({}, false)
}

function tellNotices(before: RoomState, after: RoomState): void {
  // What the first answer tells isn't news.
  if (!before.joined || !after.joined || before.seats.length === 0 || before.code !== after.code) return
  if (before.live !== after.live) showNotice('Mode changed', after.live ? 'Live Mode' : 'Turn-based Mode', 'mode')
  if (!before.mine && after.mine && !after.live) showNotice('Your turn', 'You can make transactions now.', 'turn')
  if (after.seats.length > before.seats.length)
    showNotice('Player joined', 'A participant joined the campaign.', 'joined')
}

/** What went wrong stays on the screen until it is mended. */
export function markAttention(error: unknown): string {
  const message = failureText(error, 'Connection failed. Your pending changes are saved on this device.')
  publishRoomState({ status: 'attention', error: message })
  return message
}

export const subscribeRoomState = whileFollowed((listener) => {
  const leave = [subscribe(listener), subscribePlayerPreview(listener)]
  return () => {
    for (const stop of leave) stop()
  }
}, followRecoveries)

function followRecoveries(): () => void {
  window.addEventListener(accountChangedEvent, republishRoomState)
  window.addEventListener('storage', republishRoomState)
  return () => {
    window.removeEventListener(accountChangedEvent, republishRoomState)
    window.removeEventListener('storage', republishRoomState)
  }
}

let previewed: { of: RoomState; state: RoomState } | undefined

/** The room as this window may show it: as a player sees it while the DM tries to be one. */
export function getRoomState(): RoomState {
  const current = update({})
  if (!isPreviewing()) return current
  if (previewed?.of !== current) previewed = { of: current, state: asPlayer(current) }
  return previewed.state
}

function asPlayer(shown: RoomState): RoomState {
  return {
    ...shown,
    role: 'player',
    seatId: '',
    departed: [],
    storageWarning: null,
    nearlyFull: null,
    waitingImports: 0,
    recoveries: [],
    unverifiedRecoveries: 0,
  }
}

/** Whether something that this seat did still waits for the room. */
export function hasPendingCommands(): boolean {
  return (readRoomSeat()?.pending.length ?? 0) > 0
}

export function listPendingCommands(): { id: string; kind: string }[] {
  return readRoomSeat()?.pending.map(({ id, kind }) => ({ id, kind })) ?? []
}

export function roomCredentials(): { code: string; token: string } {
  const { code, token } = expectRoomSeat()
  return { code, token }
}

export function assertNotInRoom(): void {
  must(!state.joined, 'Leave the shared campaign before changing roles.')
}
