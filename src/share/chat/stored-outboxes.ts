import { useEffect, useMemo, useSyncExternalStore } from 'react'
import { toast } from '#platform/toasts.ts'
import { useRoomState } from '#ledger/use-room-state.ts'
import { useIsOnline } from '#platform/online-status.ts'
import {
  type ChatScope,
  followKeptOutbox,
  loadStoredOutbox,
  migrateChatScopes,
  restoreAccountOutboxes,
} from '#rooms/chat/chat-outbox.ts'
import { readRoomSeat } from '#storage/device/room/room-seat.ts'
import { subscribeVerifiedAccount, verifiedAccountId } from '#storage/device/whose.ts'
import { isGuestSession } from '#storage/state/guest-session.ts'
import { confirmShown, resumeSending } from './send-message.ts'

export function useChatScope(): ChatScope {
  const { code, seatId, sessionId } = useRoomState()
  const accountId = useSyncExternalStore(subscribeVerifiedAccount, writingAccountId)
  return useMemo(() => ({ accountId, code, seatId, sessionId }), [accountId, code, seatId, sessionId])
}

/** A guest's seat stays a guest's while somebody signs in or out in another tab: what is being written there does, too. */
function writingAccountId(): string {
  const isGuest = isGuestSession() && readRoomSeat()?.userId === undefined
  return (!isGuest && verifiedAccountId()) || ''
}

/**
 * Brings back what was written here before the page was loaded, and has the device keep what follows. Each time the line is
 * back, it looks again: a tab may have been closed meanwhile that had something to send.
 */
export function useStoredOutboxes(scope: ChatScope): void {
  const { joined, lastSync, error } = useRoomState()
  const isOnline = useIsOnline()
  const isReached = lastSync > 0 && error === '' && isOnline
  const { accountId } = scope
  useEffect(() => {
    if (restoreAccountOutboxes(accountId) > 0)
      toast.error('Some saved message copies could not be read. Their device files are preserved.')
  }, [accountId])
  useEffect(() => {
    const follow = ({ key }: StorageEvent) => followKeptOutbox(key, scope)
    window.addEventListener('storage', follow)
    return () => window.removeEventListener('storage', follow)
  }, [scope])
  useEffect(() => {
    if (!joined) return
    migrateChatScopes(scope)
    // A guest's seat is this window's own. An account's is known before the room answers, unless it has only just joined.
    if ((readRoomSeat()?.userId ?? '') !== accountId) return
    try {
      loadStoredOutbox(scope)
    } catch {
      // Told with all others. What is written now ends with the window, which asks before it closes.
    }
    confirmShown()
    resumeSending()
  }, [scope, accountId, joined, isReached])
}

/** Sends what waited when the page was left, whatever screen is open now. */
export function ChatCourier(): null {
  useStoredOutboxes(useChatScope())
  return null
}
