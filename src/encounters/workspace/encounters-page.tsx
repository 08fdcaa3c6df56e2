import { useLocation } from '@tanstack/react-router'
import { useState } from 'react'
import { useIsLent } from '#ledger/use-is-lent.ts'
import { useRoomLink, useSeat } from '#ledger/use-ledger.ts'
import { AppShell } from '#shell/frame/app-shell.tsx'
import { FeatureHeader } from '#shell/frame/feature-header.tsx'
import { TextLink } from '#shell/links/text-link.tsx'
import { LentScreen } from '#shell/role/lent-notice.tsx'
import { getActiveCampaign } from '#storage/state/active-campaign.ts'
import { EncounterWorkspace } from './encounter-workspace.tsx'
import type { EncountersAddress } from './use-shown-encounter.ts'

declare module '@tanstack/react-router' {
  interface HistoryState {
    /** Whose token on a map led to the encounter. */
    combatantId?: string
    /** When. The same one may be asked for twice. */
    soughtAt?: number
  }
}

/** Where the DM prepares fights and runs them. */
export function EncountersPage({ address }: { address: EncountersAddress }) {
  const { role } = useSeat()
  const { code = '' } = useRoomLink()
  const sought = useSought()
  if (useIsLent()) return <LentScreen />
  return (
    <AppShell>
      {role === 'dm' || address.storage === 'personal' ? (
        <EncounterWorkspace
          key={[getActiveCampaign().db, role === 'dm' ? '' : code, role, sought.soughtAt].join(':')}
          allowsDevice={role === 'dm'}
          address={address}
          soughtId={sought.combatantId}
        />
      ) : (
        <>
          <FeatureHeader title="Encounters" />
          <div className="content grid justify-items-start gap-4">
            <p>Only the DM can manage this campaign’s encounters.</p>
            <TextLink href="/">Return to Home</TextLink>
          </div>
        </>
      )}
    </AppShell>
  )
}

/** Whom a map led to last. One that stands beside this screen does so again and again: the tracker begins anew each time. */
function useSought() {
  const { combatantId, soughtAt } = useLocation({ select: ({ state }) => state })
  const [sought, setSought] = useState({ combatantId, soughtAt })
  if (soughtAt !== undefined && soughtAt !== sought.soughtAt) setSought({ combatantId, soughtAt })
  return sought
}
