/*
 * Renders the connection and recovery help, the link to device backups and the manual sharing
 * tools. Support reads the room, the seat and the invitation and decides from them whether all of
 * this stands open on the page or is tucked into one more fold. The panel inside is the same
 * either way and receives only whether something is stuck.
 */
import { useSeat } from '#ledger/use-ledger.ts'
import { useRoomState } from '#ledger/use-room-state.ts'
import { SyncStatusBanner } from '#shell/connection/sync-status-banner.tsx'
import { ArrowLink } from '#shell/links/arrow-link.tsx'
import { FoldSection } from '#ui/controls/fold-section.tsx'
import { useAddressed } from '#ui/use-addressed.ts'
import { useInvitation } from '../invitation.ts'
import { ManualSharing } from './manual-sharing.tsx'

/** What stands beside the room: help with what got stuck on its way there, and the ways to play without one. */
export function Support() {
  const { joined, recoveries, unverifiedRecoveries, error } = useRoomState()
  const isDm = useSeat().role === 'dm'
  const hasInvitation = useInvitation().code !== ''
  // Any one of the three is enough, and the same value reveals both the outer fold and the inner
  // one.
  const isStuck = recoveries.length > 0 || unverifiedRecoveries > 0 || error !== ''
  // The addressed section lies inside the outer fold, so that fold has to be revealed as well, or
  // a link to the section would lead to hidden content.
  const isAddressed = useAddressed('connection-recovery')
  // Applies outside a room to players and to anyone holding an invitation, a DM included. A DM
  // without an invitation sees the panel directly, as does everyone who has joined.
  const isAside = !joined && (!isDm || hasInvitation)
  return (
    <aside className="hub-support" aria-label="Connection and sharing">
      {isAside ? (
        <FoldSection
          title="Recovery, backups & manual sharing"
          hint="Connection recovery, device backups and file sharing. Most players need these only after joining."
          reveal={isAddressed !== false || isStuck}
        >
          <ConnectionRecoveryPanel isStuck={isStuck} />
        </FoldSection>
      ) : (
        <ConnectionRecoveryPanel isStuck={isStuck} />
      )}
    </aside>
  )
}

function ConnectionRecoveryPanel({ isStuck }: { isStuck: boolean }) {
  return (
    <>
      <FoldSection
        anchorId="connection-recovery"
        title="Connection & recovery"
        hint="Pending changes, retry, and recovery files."
        reveal={isStuck}
      >
        <SyncStatusBanner />
        <p className="small hint">
          Shared changes are saved when the server accepts them. Offline changes stay pending until you reconnect.
        </p>
      </FoldSection>
      <ArrowLink href="/settings#backups" className="hub-backups">
        Device backups — view, export & restore
      </ArrowLink>
      <ManualSharing />
    </>
  )
}
