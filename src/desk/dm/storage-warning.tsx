/*
 * Tells the DM of a joined room how much the campaign keeps online and links to the download of a
 * copy. It reads nothing but the room's state and stays until that state no longer carries a
 * storageWarning.
 */
import { Download } from 'lucide-react'
import { useRoomState } from '#ledger/use-room-state.ts'
import { AppLink } from '#shell/links/app-link.tsx'

/**
 * Decimal megabytes with one digit after the point: 12_340_000 bytes read "12.3".
 */
const megabytes = (bytes: number) => (bytes / 1_000_000).toFixed(1)

/** For the DM of a room that has grown large. */
export function StorageWarning() {
  const { joined, role, storageWarning } = useRoomState()
  // Players and campaigns outside a room get nothing.
  if (!joined || role !== 'dm' || !storageWarning) return null
  const { totalBytes, limit } = storageWarning
  return (
    <div role="status" className="banner">
      <Download className="ico" aria-hidden />
      <p>
        This campaign now keeps {megabytes(totalBytes)} MB online with its archived sessions (more than{' '}
        {megabytes(limit)} MB). Everything still works and sessions still end as usual, but very large campaigns can
        become too big to open in older versions of the Android app, or to delete and restore online. Download a copy to
        keep the whole campaign safe.{' '}
        <AppLink href="/account#account-campaigns" className="link">
          Download a copy
        </AppLink>
      </p>
    </div>
  )
}
