import {
  startTransition,
  useCallback,
  useEffect,
  useLayoutEffect,
  useReducer,
  useState,
  useSyncExternalStore,
} from 'react'
import { accountChangedEvent, clearAccountSessionCache } from '#rooms/account-service/account-request.ts'
import { accountTokenKey } from '#rooms/account-service/account-markers.ts'
import { tellsOfHandOver } from '#storage/device/seat.ts'
import { subscribeWorkspaceEvents } from '#storage/device/workspace-events.ts'
import { isGuestSession } from '#storage/state/guest-session.ts'
import { subscribeRoomLink } from '#storage/state/room-link.ts'
import { keepVerifiedAccount, noteProof, tellsOfSessionEnd } from '#storage/device/whose.ts'
import { type CampaignAccess, checkCampaignAccess, isReconnecting } from './check-campaign-access.ts'

/** Between two checks that nothing but a return to the window, or the time, asked for. */
const pause = 15_000

interface CurrentAccess {
  /** Undefined until the first check ends. */
  access: CampaignAccess | undefined
  /** Whether this window may show a campaign. */
  mayProceed: boolean
  /** Whether it has a player's seat in a shared room. */
  isSeated: boolean
  /** Another window gave the device to a player, or back to the DM: what is here is the other one's. */
  hasChangedHands: boolean
  recheck: () => void
  /** The open campaign has just become this account's own. */
  own: () => void
}

/** Who may see the open campaign, checked again whenever that may have changed. */
export function useCampaignAccess(): CurrentAccess {
  const [round, recheck] = useReducer((count: number) => count + 1, 0)
  const [access, setAccess] = useState<CampaignAccess>()
  const [hasChangedHands, setChangedHands] = useState(false)
  const isSeated = useSyncExternalStore(subscribeRoomLink, isReconnecting, () => false)
  const unchecked = access?.unchecked ?? false
  // Without a connection, a campaign that its session's age has shut opens again.
  const isShut = !isSeated && (access?.hasEnded ?? false)

  useEffect(() => {
    let isCurrent = true
    const checkAgain = () => isCurrent && recheck()
    void checkCampaignAccess(() => isCurrent, checkAgain).then((found) => {
      if (!found || !isCurrent) return
      if (found.owned && round === 0) void import('#ledger/snapshot.ts').then(({ readAhead }) => readAhead())
      // The gate stays in sight until what comes after it is there.
      startTransition(() => setAccess(found))
    })
    return () => {
      isCurrent = false
    }
    // Whoever leaves a room goes back to the own campaign.
  }, [round, isSeated])

  useEffect(() => {
    const startOver = () => {
      clearAccountSessionCache()
      keepVerifiedAccount(null)
      recheck()
    }
    const unsubscribe = subscribeWorkspaceEvents(({ kind }) => kind === 'account' && startOver())
    // Another window's message can be here before what it stored: the check that follows it still used the old token.
    const onStorage = (event: StorageEvent) => {
      if (event.key === accountTokenKey || tellsOfSessionEnd(event)) startOver()
      if (!tellsOfHandOver(event)) return
      noteProof(false)
      // A guest's window has nothing of the DM's but perhaps a seat, and something that its room doesn't have yet.
      if (isGuestSession()) recheck()
      else setChangedHands(true)
    }
    window.addEventListener('storage', onStorage)
    window.addEventListener(accountChangedEvent, recheck)
    return () => {
      unsubscribe()
      window.removeEventListener('storage', onStorage)
      window.removeEventListener(accountChangedEvent, recheck)
    }
  }, [])

  // Before anybody reads that it is checked again once they reconnect: later, the moment could be missed.
  useLayoutEffect(() => {
    if (!unchecked && !isShut) return undefined
    let last = performance.now()
    const onFocus = () => {
      if (performance.now() - last < pause) return
      last = performance.now()
      recheck()
    }
    window.addEventListener('online', recheck)
    window.addEventListener('focus', onFocus)
    // Just after a device reconnects, what it asks first may still fail.
    const timer = setInterval(() => unchecked && window.navigator.onLine && recheck(), pause)
    return () => {
      clearInterval(timer)
      window.removeEventListener('online', recheck)
      window.removeEventListener('focus', onFocus)
    }
  }, [unchecked, isShut])

  const own = useCallback(() => setAccess((known) => known && { ...known, owned: true }), [])
  return { access, mayProceed: isSeated || (access?.owned ?? false), isSeated, hasChangedHands, recheck, own }
}
