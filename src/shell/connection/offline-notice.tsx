import { CloudOff } from 'lucide-react'
import { useSyncExternalStore } from 'react'
import { getOnlineStatus, subscribeOnlineStatus } from '#platform/online-status.ts'
import { isGuestSession } from '#storage/state/guest-session.ts'

/** What is safe, and what isn't, while there is no connection. */
export function OfflineNotice() {
  const isOnline = useSyncExternalStore(subscribeOnlineStatus, getOnlineStatus)
  if (isOnline) return null
  return (
    <div role="status" className="banner">
      <CloudOff className="ico" aria-hidden />
      <p>
        {isGuestSession()
          ? 'Offline. Your player campaign stays in this document; export unsent work before closing it.'
          : 'Offline. This device keeps its owned local campaign.'}{' '}
        A shared change is not saved until the server accepts it.
      </p>
    </div>
  )
}
