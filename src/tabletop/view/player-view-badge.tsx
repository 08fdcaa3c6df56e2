import { useEffect, useState } from 'react'
import { useRoomLink } from '#ledger/use-ledger.ts'
import { noticeDelay, playerViewStatus, renderNotice } from '#maps/sight/player-view-status.ts'
import { usePlayersSee } from '#maps/sight/use-players-see.ts'
import { useStored } from '#platform/store.ts'

/** Tells the DM when players wait for their picture of a map longer than usual. What went wrong is told on every screen. */
export function PlayerViewBadge({ mapId }: { mapId: string }) {
  const { joined } = useRoomLink()
  const status = useStored(playerViewStatus)
  const [now, setNow] = useState(() => performance.now())
  const { firstChangeAt } = status
  useEffect(() => {
    if (firstChangeAt === undefined) return
    const timer = setTimeout(() => setNow(performance.now()), firstChangeAt + noticeDelay + 20 - performance.now())
    return () => clearTimeout(timer)
  }, [firstChangeAt])
  const seen = usePlayersSee(mapId)
  const notice = seen && renderNotice(status, seen, now)
  if (!joined || !notice) return null
  return (
    <p role="status" className="map-notice">
      {notice}
    </p>
  )
}
