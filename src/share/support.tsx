/*
 * Renders the folding panel with the connection banner, or nothing at all for someone outside a
 * room who has nothing to recover.
 */
import { useRoomState } from '#ledger/use-room-state.ts'
import { SyncStatusBanner } from '#shell/connection/sync-status-banner.tsx'
import { FoldSection } from '#ui/controls/fold-section.tsx'

/** Helps with what got stuck on its way to the room. */
export function Support() {
  const { joined, recoveries, unverifiedRecoveries, error } = useRoomState()
  const hasRecoveries = recoveries.length > 0 || unverifiedRecoveries > 0
  // Outside a room an error doesn't bring the panel up by itself. Once the panel is shown, an
  // error or a recovery asks the fold to reveal its content.
  if (!joined && !hasRecoveries) return null
  return (
    <aside className="hub-support" aria-label="Connection and sharing">
      <FoldSection
        anchorId="connection-recovery"
        title="Connection & recovery"
        hint="Pending changes, retry, and recovery files."
        reveal={hasRecoveries || error !== ''}
      >
        <SyncStatusBanner />
        <p className="small hint">
          Shared changes are saved when the server accepts them. Offline changes stay pending until you reconnect.
        </p>
      </FoldSection>
    </aside>
  )
}
